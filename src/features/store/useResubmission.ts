/*
 * Holds the state of the form with which a rejected shop profile is corrected and sent again.
 * `load` fills the form, the agent and the old photos from the stored account; the user's edits
 * then change these copies, and `submit` sends them together with the SMS code in `form.verify`.
 * New photos are kept apart from the old ones until they replace them. The QR code is loaded
 * independently of the form.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import { useSmsCode } from '@/features/session/useSmsCode'
import { reLaunch, showModal } from '@/kit'
import { requireData, errorMessage } from '@/net/apiResult'
import type { UserInfo } from '@/net/types'
import { getUserInfo } from '@/app/account'
import { ask } from '@/app'
import { idsOf, confirmDeletion, photosOf, type StorePhoto, uploadPicture, usePhotoUploads } from './pictures'
import { brandOf, sendProfile, shopFields, toast, useAgentLookup } from './profile'
import { usePlacePicker } from './usePlacePicker'

/** Corrects a profile that failed its review and submits it again. */
export function useResubmission() {
  const account = shallowRef<UserInfo>()
  const hasFailed = ref(false)
  const form = reactive({ ...shopFields(), verify: '' })
  const agent = reactive({ company: '', phone: '', brand: '' })
  /** Photos of the previous submission. The first new photo replaces all of them. */
  const oldPhotos = shallowRef<StorePhoto[]>([])
  // Undefined until the first new photo is uploaded. An empty array is different: the user has
  // deleted the new photos, and the old ones don't come back.
  const newPhotos = shallowRef<StorePhoto[]>()
  const isSending = ref(false)
  const isSent = ref(false)
  const qrcode = ref('')
  const hasNoQrcode = ref(false)

  const sms = useSmsCode({
    // A function, so that the phone number is read from the form when it is called, not when the
    // page is set up.
    request: () => ({ phone: form.phone, type: 'operate', user_type: 2 }),
    countFrom: 'send',
  })

  async function load() {
    hasFailed.value = false
    const loaded = await getUserInfo(() => (hasFailed.value = true))
    account.value = loaded
    Object.assign(form, shopFields(loaded))
    const { parent, factory } = loaded
    Object.assign(agent, {
      company: parent?.company ?? '',
      phone: parent?.phone ?? '',
      brand: brandOf(factory),
    })
    oldPhotos.value = photosOf(loaded)
  }

  const { lookUp, cancelLookup } = useAgentLookup((found) => {
    // The callback also handles a lookup without a result: the company then becomes empty instead
    // of keeping that of the previous number.
    agent.brand = brandOf(found?.factory)
    agent.company = found?.parent?.company ?? ''
  })
  function leaveAgent() {
    if (agent.phone) return void lookUp(agent.phone)
    // A lookup that is still running could otherwise fill in the fields again after they were
    // cleared.
    cancelLookup()
    Object.assign(agent, { brand: '', company: '' })
    toast('请填写代理商号码')
  }

  const { isAdding, add } = usePhotoUploads()
  async function addPhoto() {
    place.close()
    // Asks just before the first replacement. If the upload then yields no photo, `newPhotos`
    // stays undefined and the old photos remain.
    const replaces = !newPhotos.value && oldPhotos.value.length > 0
    if (replaces && !(await showModal({ title: '提示', content: '上传新图片将清空旧图片' }))) return
    const photo = await add(uploadPicture)
    if (photo) newPhotos.value = [...(newPhotos.value ?? []), photo]
  }

  async function deletePhoto(index: number) {
    place.close()
    // The photo is remembered before the dialog, because its index may change while the dialog is
    // open.
    const photo = newPhotos.value?.[index]
    if (await confirmDeletion()) newPhotos.value = newPhotos.value?.filter((other) => other !== photo)
  }

  const place = usePlacePicker((picked) => Object.assign(form, picked))

  async function submit() {
    if (isSending.value) return
    place.close()
    isSending.value = true
    // Without new photos, the stored id string is sent back unchanged.
    const photos = newPhotos.value ? idsOf(newPhotos.value) : (account.value?.photos ?? '')
    const sent = await sendProfile({ ...form, photos, agent_phone: agent.phone })
    isSending.value = false
    isSent.value = sent.ok
  }

  async function loadQrcode() {
    hasNoQrcode.value = false
    const answer = requireData(await ask('userInfoQrcode', { env: 'release' }))
    if (answer.ok) qrcode.value = answer.data.qrcode
    else {
      // A code that was loaded earlier stays usable, so a failed reload counts as missing only if
      // there is none.
      hasNoQrcode.value = !qrcode.value
      toast(errorMessage(answer))
    }
  }

  return {
    account,
    hasFailed,
    form,
    agent,
    photos: computed(() => newPhotos.value ?? oldPhotos.value),
    hasNewPhotos: computed(() => !!newPhotos.value),
    sms,
    isSending,
    isAdding,
    isSent,
    qrcode,
    hasNoQrcode,
    place,
    load,
    leaveAgent,
    addPhoto,
    deletePhoto,
    submit,
    loadQrcode,
    signInAgain: () => void reLaunch('/pages/session/login'),
  }
}
