/*
 * Runs `useUpdate` with a fake kit and server, and checks which messages a full update causes and
 * whether it is offered again afterwards. `storage` carries the mark of an unusable file from one
 * `useUpdate` instance to the next, as it would across a restart. `toasts` collects the messages
 * of the app and the page in one list.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { useUpdate } from './useUpdate'

const { kit, storage, toasts, found } = vi.hoisted(() => {
  const storage = new Map<string, unknown>()
  const toasts: string[] = []
  const showToast = ({ title }: { title: string }) => void toasts.push(title)
  const kit = {
    appOverlays: { showToast },
    pageOverlays: () => ({ showToast }),
    getStorage: (key: string) => storage.get(key),
    setStorage: (key: string, value: unknown) => void storage.set(key, value),
    getSystemInfo: async () => ({ platform: 'android' }),
    hasInstaller: vi.fn(() => true),
    downloadFile: vi.fn(),
    openInstaller: vi.fn(),
    restart: () => {},
  }
  // Code 0 makes it a full update, and `is_force` 1 lets the `home` check offer it too. `ask`
  // returns this same object, so a test can change the offer by writing to it.
  const found = { update_code: 0, is_force: 1, file_url: 'app.apk' }
  return { kit, storage, toasts, found }
})
vi.mock('@/kit', () => kit)
vi.mock('@/app', () => ({ ask: async () => ({ ok: true, data: found }) }))

beforeEach(() => {
  storage.clear()
  toasts.length = 0
})

/** Returns true if the next check offers the update again. */
async function isOffered(page: 'launch' | 'home') {
  const update = useUpdate(page)
  // Not awaited, because an offer keeps the promise pending until the user decides.
  void update.check()
  await new Promise((resolve) => setTimeout(resolve))
  return update.stage.value === 'offer'
}

const STARTED = '程序已启动自动更新,新版本下载完成后将自动弹出安装程序,请稍等'

// A file is withheld afterwards if it is missing (404) or can't be opened. A 503 may be temporary,
// so it leaves no mark and the update is offered again.
test.each([
  { page: 'launch', statusCode: 200, opens: true, told: [STARTED], isOfferedAgain: true },
  { page: 'launch', statusCode: 200, opens: false, told: [STARTED, '安装失败'], isOfferedAgain: false },
  { page: 'launch', statusCode: 503, opens: true, told: [STARTED, '更新失败'], isOfferedAgain: true },
  { page: 'home', statusCode: 200, opens: true, told: [], isOfferedAgain: true },
  { page: 'home', statusCode: 200, opens: false, told: ['安装失败'], isOfferedAgain: false },
  { page: 'home', statusCode: 404, opens: true, told: ['安装包下载失败'], isOfferedAgain: false },
] as const)(
  '$page: an installer file that arrives with $statusCode and can be opened ($opens) is reported as $told',
  async ({ page, statusCode, opens, told, isOfferedAgain }) => {
    kit.downloadFile.mockResolvedValue({ statusCode, tempFilePath: 'temp/1' })
    kit.openInstaller.mockResolvedValue(opens)
    const update = useUpdate(page)
    const settled = update.check()
    await vi.waitFor(() => expect(update.stage.value).toBe('offer'))
    update.now()
    // For `launch` this resolves before the download has finished, so the messages are awaited
    // separately. For `home` it resolves after the installer was tried.
    await settled
    await vi.waitFor(() => expect(toasts).toEqual(told))

    expect(await isOffered(page)).toBe(isOfferedAgain)
  },
)

test.each(['app.apk', ''])(
  'without an installer the start continues, and the update "%s" is not offered again on the same day',
  async (file_url) => {
    // Applies to one call, the one in `now`.
    kit.hasInstaller.mockReturnValueOnce(false)
    // `beforeEach` doesn't clear this mock, so calls from earlier tests would still count.
    kit.downloadFile.mockClear()
    found.file_url = file_url
    const update = useUpdate('launch')
    const settled = update.check()
    await vi.waitFor(() => expect(update.stage.value).toBe('offer'))
    update.now()
    await settled
    expect(toasts).toEqual(['安装失败'])
    expect(kit.downloadFile).not.toHaveBeenCalled()
    expect(await isOffered('launch')).toBe(false)
  },
)
