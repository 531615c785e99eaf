// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import Interface from './Interface.vue'

/**
 * Replaces the whole body, so that the document-wide queries below find this prompt. Mounting is
 * synchronous, so the template ref is already filled on return.
 */
function mount() {
  document.body.innerHTML = '<div></div>'
  const prompt = ref<InstanceType<typeof Interface>>()
  createApp({ render: () => h(Interface, { ref: prompt }) }).mount(document.body.firstElementChild!)
  return prompt.value!
}
const input = () => document.querySelector('input')
/**
 * The first tick lets a preceding `showModal` render its buttons, the second one lets the effect
 * of the click render. A label that no button has makes the test fail with an error.
 */
async function tap(label: string) {
  await nextTick()
  const button = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === label)
  button!.click()
  await nextTick()
}

test('the price prompt passes on the typed text and stays open until the page hides it', async () => {
  const prompt = mount()
  const enter = vi.fn()
  prompt.showModal({
    title: '修改价格',
    input: { show: true, value: '18800', placeholder: '请输入价格', type: 'number' },
    enter,
    enter_text: '保存',
  })
  await tap('保存')
  expect(enter).toHaveBeenCalledExactlyOnceWith('18800')
  expect(input()!.placeholder).toBe('请输入价格')

  // The second call passes neither `enter` nor `enter_text`, and the test expects both to remain
  // from the first call. It has no input either, so the handler receives an empty text instead of
  // 18800.
  prompt.hideModal()
  prompt.showModal({ title: '再问一次' })
  await tap('保存')
  expect(enter).toHaveBeenLastCalledWith('')
  expect(input()).toBeNull()
})
