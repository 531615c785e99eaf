import { showLoading, showToast } from '@/kit'
import { cdnAddress } from '@/net/address'
import { BAD_DATA, wordOf } from '@/net/reply'
import { getLocalUrl } from '@/o-tools/common'
import { ask } from '@/plugins'

interface ModelPaths {
  model_path?: string
  json_file_path?: string
}

/**
 * Downloads a car's model and its material file before an exterior editor opens. One car at a time: further
 * taps are ignored until this one has launched or failed, so a launch never mixes two cars.
 */
export function useOpenCar() {
  let underWay = false

  return async function openCar(
    product: { id: number } & ModelPaths,
    launch: (paths: { model_path: string; json_path: string }) => unknown,
    options: { lookup?: boolean } = {},
  ) {
    if (underWay) return
    underWay = true
    try {
      const paths = options.lookup ? await lookupPaths(product.id) : product
      if (!paths) return
      if (!paths.model_path || !paths.json_file_path) return showToast({ title: BAD_DATA })
      const model_path = await download('预下载模型中', paths.model_path)
      if (!model_path) return
      const json_path = await download('预下载模型配置', paths.json_file_path)
      if (json_path) await launch({ model_path, json_path })
    } finally {
      underWay = false
    }
  }
}

async function lookupPaths(product_id: number): Promise<ModelPaths | undefined> {
  const answer = await ask('getVrPartsAndOthers', { product_id })
  if (answer.ok) return (answer.data as { product?: ModelPaths }).product ?? {}
  const title = wordOf(answer)
  if (title) showToast({ title })
}

async function download(title: string, path: string): Promise<string | false> {
  const close = showLoading({ title, mask: true })
  try {
    return await getLocalUrl(cdnAddress(path), 5)
  } finally {
    close()
  }
}
