import { showLoading, showToast } from '@/kit'
import { BAD_DATA, wordOf } from '@/net/reply'
import { ask } from '@/app'
import { useFiles } from '@/app/cdnFiles'

const CAR_FILES = 5

interface ModelPaths {
  model_path?: string
  json_file_path?: string
}

/**
 * Downloads a car's model and its material file before an exterior editor opens. One car at a time: further
 * taps are ignored until this one has launched or failed, so a launch never mixes two cars. An ended signal lets go of
 * the car at once, together with its overlay; what was under way still reaches the file cache.
 */
export function useOpenCar() {
  const getFile = useFiles(CAR_FILES)
  let underWay = false

  /** The page stays free below it: a large model takes its time, and staff may want to go back. */
  async function download(title: string, path: string, signal?: AbortSignal): Promise<string | false> {
    const close = showLoading({ title })
    const ended = new Promise<false>((resolve) => signal?.addEventListener('abort', () => resolve(false)))
    try {
      return await Promise.race([getFile(path), ended])
    } finally {
      close()
    }
  }

  return async function openCar(
    product: { id: number } & ModelPaths,
    launch: (paths: { model_path: string; json_path: string }) => unknown,
    options: { lookup?: boolean; signal?: AbortSignal } = {},
  ) {
    if (underWay) return
    underWay = true
    try {
      const { signal } = options
      const paths = options.lookup ? await lookupPaths(product.id, signal) : product
      if (!paths || signal?.aborted) return
      if (!paths.model_path || !paths.json_file_path) return showToast({ title: BAD_DATA })
      const model_path = await download('预下载模型中', paths.model_path, signal)
      if (!model_path) return
      const json_path = await download('预下载模型配置', paths.json_file_path, signal)
      if (json_path) await launch({ model_path, json_path })
    } finally {
      underWay = false
    }
  }
}

async function lookupPaths(product_id: number, signal?: AbortSignal): Promise<ModelPaths | undefined> {
  const close = showLoading({ title: '加载中' })
  const answer = await ask('getVrPartsAndOthers', { product_id }, { signal }).finally(close)
  if (answer.ok) return (answer.data as { product?: ModelPaths } | null)?.product ?? {}
  const title = wordOf(answer)
  if (title) showToast({ title })
}
