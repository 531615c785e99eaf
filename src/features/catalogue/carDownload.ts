import { latest } from '@/base/latest'
import { showLoading, showToast } from '@/kit'
import { BAD_DATA, errorMessage } from '@/net/apiResult'
import { ask } from '@/app'
import { useFiles } from '@/app/cdnFiles'

const CAR_FILES = 5

interface ModelPaths {
  model_path?: string
  json_file_path?: string
}

/**
 * Downloads a car's model and its material file before an exterior editor opens. Only the car that was tapped last
 * opens; the files of an earlier one still reach the file cache. `end` gives up the current car.
 */
export function useCarDownload() {
  const getFile = useFiles(CAR_FILES)
  const choice = latest()
  let opening: { id: number; signal: AbortSignal } | undefined

  /** The page stays free below it: a large model takes its time, and staff may want to go back. */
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
    launch: (paths: { model_path: string; json_path: string }) => unknown,
    { lookup = false } = {},
  ) {
    if (opening?.id === product.id && !opening.signal.aborted) return
    const { signal } = choice.next()
    const own = (opening = { id: product.id, signal })
    try {
      const paths = lookup ? await lookupPaths(product.id, signal) : product
      if (!paths || signal.aborted) return
      if (!paths.model_path || !paths.json_file_path) return showToast({ title: BAD_DATA })
      const model_path = await download('预下载模型中', paths.model_path, signal)
      if (!model_path || signal.aborted) return
      const json_path = await download('预下载模型配置', paths.json_file_path, signal)
      if (json_path && !signal.aborted) await launch({ model_path, json_path })
    } finally {
      if (opening === own) opening = undefined
    }
  }
  return { openCar, end: choice.end }
}

async function lookupPaths(product_id: number, signal: AbortSignal): Promise<ModelPaths | undefined> {
  const close = showLoading({ title: '加载中' })
  const answer = await ask('getVrPartsAndOthers', { product_id }, { signal }).finally(close)
  if (answer.ok) return (answer.data as { product?: ModelPaths } | null)?.product ?? {}
  const title = errorMessage(answer)
  if (title) showToast({ title })
}
