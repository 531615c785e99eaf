import { latest } from '@/base/latest'
import { showLoading, showToast } from '@/kit'
import { DATA_ERROR, errorMessage } from '@/net/apiResult'
import { ask } from '@/app'
import { useCdnFiles } from '@/app/cdnFiles'

const CAR_FILES = 5

interface ModelPaths {
  model_path?: string
  json_file_path?: string
}

/**
 * Downloads a car's model and its material file before an exterior editor opens. Only the car that was tapped last
 * opens; the files of an earlier one are still saved in the file cache. `cancel` stops opening the current car.
 */
export function useCarDownload() {
  const getFile = useCdnFiles(CAR_FILES)
  const choice = latest()
  let opening: { id: number; signal: AbortSignal } | undefined

  /** Its loading message doesn't block the page, so that staff can go back while a large model is loading. */
  async function download(title: string, path: string, signal: AbortSignal): Promise<string | false> {
    const close = showLoading({ title })
    const ended = new Promise<false>((resolve) => signal.addEventListener('abort', () => resolve(false)))
    try {
      return await Promise.race([getFile(path, { signal }), ended])
    } finally {
      close()
    }
  }

  async function openCar(
    product: { id: number } & ModelPaths,
    openEditor: (paths: { model_path: string; json_path: string }) => unknown,
    { lookup = false } = {},
  ) {
    if (opening?.id === product.id && !opening.signal.aborted) return
    const { signal } = choice.next()
    const current = (opening = { id: product.id, signal })
    try {
      const paths = lookup ? await lookupPaths(product.id, signal) : product
      if (!paths || signal.aborted) return
      if (!paths.model_path || !paths.json_file_path) return showToast({ title: DATA_ERROR })
      const model_path = await download('预下载模型中', paths.model_path, signal)
      if (!model_path || signal.aborted) return
      const json_path = await download('预下载模型配置', paths.json_file_path, signal)
      if (json_path && !signal.aborted) await openEditor({ model_path, json_path })
    } finally {
      if (opening === current) opening = undefined
    }
  }
  return { openCar, cancel: choice.cancel }
}

async function lookupPaths(product_id: number, signal: AbortSignal): Promise<ModelPaths | undefined> {
  const close = showLoading({ title: '加载中' })
  const answer = await ask('getVrPartsAndOthers', { product_id }, { signal }).finally(close)
  if (answer.ok) return (answer.data as { product?: ModelPaths } | null)?.product ?? {}
  const title = errorMessage(answer)
  if (title) showToast({ title })
}
