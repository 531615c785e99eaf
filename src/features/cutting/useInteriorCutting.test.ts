/*
 * Runs the batch cutting of interior panoramas on a harnessed editor, with the cutter and the
 * archive upload replaced by mocks. open() ties both sides together: the editor asks isCutting
 * before it shows a view, and cutting reads the selected plan, scheme and viewpoint from the
 * editor's tree. The tests then compare the order of the cutter calls, the messages and the
 * selection that is left. The last tests build a harness without open() and check how the cutting
 * editions keep the viewpoint and open a part.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { settle, createInteriorHarness } from '../../../tests/editorHarness'
import type { BestColor, VrPlanTop } from '@/features/interior/types'
import { noResponse, refusedResult, toApiResult } from '@/net/apiResult'
import { cuttingEditions } from './editions'
import { useInteriorCutting } from './useInteriorCutting'

/**
 * vi.mock factories are moved above the imports, so what they use must come from vi.hoisted; an
 * ordinary const would not be initialized yet.
 */
const { cutColor, postArchive, toasts } = vi.hoisted(() => ({
  cutColor: vi.fn(),
  postArchive: vi.fn(),
  toasts: [] as string[],
}))
vi.mock('@/engine/cutter', () => ({ createCutter: () => ({ cutColor }) }))
vi.mock('@/web/api', () => ({ postArchive }))
vi.mock('@/web/editorUi', () => ({
  editorUi: { showLoading: () => () => {}, toast: (text: string) => void toasts.push(text) },
}))

/** A car with an empty series, an empty tab and a plan without schemes between other entries. */
const plan = (id: number) => ({ id, title: `${id}`, named: `p${id}`, is_hue: 0, is_diy: 0 })
const tree = [
  {
    id: 1,
    title: '一',
    child: [{ plans: [plan(1), plan(2)] }, { plans: [] }, { plans: [plan(3), plan(4)] }],
  },
  { id: 2, title: '二', show: true, child: [] },
  { id: 3, title: '三', child: [{ plans: [plan(5)] }] },
] as unknown as VrPlanTop[]
/**
 * Ids and paths show where a view belongs: plan 2 has the schemes 21 and 22, and the second
 * viewpoint of scheme 22 has the path "22/1". Plan 4 has no schemes, so a batch has to step over
 * it.
 */
const schemesOf = (id: number): BestColor[] =>
  id === 4
    ? []
    : [1, 2].map((n) => ({
        id: id * 10 + n,
        title: '',
        cover_path: '',
        hue: [],
        productColor: [
          {
            product_id: 7,
            cube_zip: 1,
            is_cube: 1,
            productColorImage: ['主驾', '后排'].map((view_title, v) => ({
              view_title,
              image_path: `${id * 10 + n}/${v}`,
            })),
          },
        ],
      }))

const answer = (data: unknown) => ({ code: 1, msg: '', data })
async function open() {
  // The two constants refer to each other. The getter is only valid once the next statement has
  // set harness, and the written type keeps TypeScript from inferring each type from the other.
  const cutting: ReturnType<typeof useInteriorCutting> = useInteriorCutting('101', () => harness.editor)
  const harness = createInteriorHarness({
    edition: cuttingEditions.interior.editor,
    interceptView: () => cutting.isCutting.value,
  })
  // Puts itself back as the handler on each call, so that later plans are also answered from
  // schemesOf. A test that assigns another handler after open() changes the answer for the next
  // plan that is loaded.
  const answerSchemes = (real: unknown, { plan_id }: Record<string, unknown>) => {
    harness.next.getVrColors = answerSchemes
    return answer(schemesOf(Number(plan_id)))
  }
  harness.next.getVrPlan = () => answer(tree)
  harness.next.getVrColors = answerSchemes
  await harness.editor.start()
  return { cutting, harness }
}
/**
 * Lists the cutter's calls in order as "scheme/viewpoint", also those that failed or whose archive
 * was refused. The last two segments are enough, because cdnAddress only changes what stands
 * before them.
 */
const uploaded = () => cutColor.mock.calls.map(([url]) => String(url).split('/').slice(-2).join('/'))

beforeEach(() => {
  vi.useFakeTimers()
  // Emptied in place, because the mocked toast keeps pushing to this same array.
  toasts.length = 0
  // mockReset also drops one-time answers that an earlier test left unused; after that, cutting
  // and uploading succeed by default.
  cutColor.mockReset().mockResolvedValue({ ok: true, archive: new Blob() })
  postArchive.mockReset().mockResolvedValue(toApiResult(answer(null)))
})

// The start is plan 2, scheme 22, viewpoint 1, so "22/0" and scheme 21 are left out. After that
// each plan starts at its first scheme and viewpoint: plan 3, then plan 5, because plan 4, the
// second series and the second tab have nothing to cut.
test('a batch cuts all views from the selected one on, and skips empty plans, series and tabs', async () => {
  const { cutting, harness } = await open()
  await harness.editor.tree.choosePlan(1)
  harness.editor.tree.chooseScheme(1)
  await settle()
  harness.editor.tree.chooseViewpoint(1)
  await settle()
  await cutting.cutAll()
  expect(uploaded()).toEqual(['22/1', '31/0', '31/1', '32/0', '32/1', '51/0', '51/1', '52/0', '52/1'])
  expect(cutColor.mock.calls[1]![1]).toEqual({ product_id: '101', plan_id: 3, color_id: 31, views_index: 0 })
  // The archive is filed under product 7, which the scheme's color names, while the cutter got the
  // car's id 101. Comparing JSON text also fixes the order of the keys.
  const [name, , query] = postArchive.mock.calls[1] as [string, Blob, object]
  expect([name, JSON.stringify(query)]).toEqual([
    'receiveColorZip',
    expect.stringMatching(/^{"product_id":7,"color_id":31,"title":"\d+\.zip"}$/),
  ])
  expect([cutting.isDone.value, cutting.isCutting.value]).toEqual([true, false])
})

test('after a batch, the next scheme keeps the viewpoint that was cut last', async () => {
  const { cutting, harness } = await open()
  // The second cut fails, which stops the batch while viewpoint 1 of the first scheme is marked.
  cutColor.mockResolvedValueOnce({ ok: true, archive: new Blob() }).mockResolvedValueOnce({ ok: false })
  await cutting.cutAll()
  expect(uploaded()).toEqual(['11/0', '11/1'])
  harness.editor.tree.chooseScheme(1)
  await settle()
  expect(harness.editor.tree).toMatchObject({ schemeIndex: 1, viewpoint: 1 })
})

// The second column holds functions, because beforeEach would reset mocks that were prepared while
// the table is built. A refusal shows the server's text, a lost answer a fixed one, and a failed
// cut adds no message here because nothing is uploaded.
test.each([
  [
    'an archive is refused',
    () => postArchive.mockResolvedValueOnce(refusedResult('仅工厂账号')),
    ['仅工厂账号'],
  ],
  ['an upload gets no response', () => postArchive.mockResolvedValueOnce(noResponse()), ['上传失败，请重试']],
  ['a panorama can’t be cut', () => cutColor.mockResolvedValueOnce({ ok: false }), []],
])('a batch ends if %s, and the page can be used as before', async (_, fail, messages) => {
  const { cutting, harness } = await open()
  fail()
  await cutting.cutAll()
  expect([uploaded(), toasts, cutting.status.value, cutting.isDone.value]).toEqual([
    ['11/0'],
    messages,
    '未开始',
    false,
  ])
  // Views that staff choose now are shown, also the viewpoint that the batch had selected.
  harness.drawn.length = 0
  // Chooses the viewpoint that is already selected. It must still be drawn, because the batch took
  // that view without showing it.
  harness.editor.tree.chooseViewpoint(harness.editor.tree.viewpoint)
  await settle()
  expect(harness.drawn.map(({ step }) => step)).toEqual(['swap'])
  harness.editor.tree.chooseScheme(1)
  await settle()
  expect(harness.drawn.at(-1)?.step).toBe('swap')
})

// The schemes of plan 1 were loaded by open(), so its four views are cut before the refusal. The
// selection then stays on plan index 0. The message arrives in the harness's own list, not in the
// mocked toasts.
test('a batch ends if the server refuses the next plan’s schemes', async () => {
  const { cutting, harness } = await open()
  harness.next.getVrColors = () => ({ code: 0, msg: '暂不可用', data: null })
  await cutting.cutAll()
  expect(uploaded()).toEqual(['11/0', '11/1', '12/0', '12/1'])
  expect([harness.toasts, cutting.isDone.value, harness.editor.tree.position.plan]).toEqual([
    ['暂不可用'],
    false,
    0,
  ])
})

test.each(['interior', 'panorama'] as const)(
  'on the page "%s", the next scheme and plan of a car without tiles are cut from the selected viewpoint',
  async (name) => {
    const { editor } = cuttingEditions[name]
    // Takes over the views that staff choose and leaves alone those that the page opens by itself,
    // so chosen views are never drawn here.
    const harness = createInteriorHarness({ edition: editor, interceptView: (isChosen) => isChosen })
    const { tree } = harness.editor
    // Takes the harness's own answer and only marks the first color of each scheme as having no
    // tiles.
    harness.next.getVrColors = async (real) => {
      const { data } = (await real()) as { data: BestColor[] }
      for (const { productColor } of data) Object.assign(productColor![0]!, { cube_zip: 0, is_cube: 0 })
      return answer(data)
    }
    await harness.editor.start()
    expect(harness.editor.panorama.shown).toBe('nothing')
    tree.chooseViewpoint(1)
    await settle()
    tree.chooseScheme(1)
    await settle()
    expect([tree.schemeIndex, tree.viewpoint]).toEqual([1, 1])
    // A new plan starts again at its first scheme, but the viewpoint is kept.
    await tree.choosePlan(1)
    expect([tree.schemeIndex, tree.viewpoint]).toEqual([0, 1])
  },
)

// Opening the parts menu preselects the first material and loads its colors, yet layers are only
// swapped after chooseColor.
test('a part opens with a material and its colors, but no color is applied', async () => {
  const harness = createInteriorHarness({ edition: cuttingEditions.interior.editor })
  await harness.editor.start()
  await harness.editor.openMenu('parts')
  const { parts, panorama } = harness.editor
  expect([panorama.shown, parts.materials.index, parts.systems.length]).toEqual(['parts', 0, 0])
  expect(parts.colors.length).toBeGreaterThan(3)
  expect(harness.drawn.some(({ step }) => step === 'swapLayers')).toBe(false)
  expect(JSON.stringify(harness.drawn.at(-1)?.with)).not.toContain('pngImgs_2k')
  parts.chooseColor(1)
  await settle()
  expect([harness.toasts, harness.drawn.at(-1)?.step]).toEqual([[], 'swapLayers'])
  await harness.editor.back()
  expect([harness.dialogs, panorama.shown]).toEqual([['返回DIY定制效果将消失，是否返回'], 'tiles'])
})
