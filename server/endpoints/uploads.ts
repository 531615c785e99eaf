import { createHash } from 'node:crypto'
import { MULAN } from '../account'
import { unpack } from '../archives'
import { defineEndpoints, ApiError, type ShopRequest, withMessage } from '../endpoint'
import { requireSignedIn } from '../sessions'
import { findMatScheme } from '../shop/mats'
import { findScheme } from '../shop/plans'

/** A color scheme whose panorama tiles were uploaded by staff. */
interface CutScheme {
  id: number
  scheme: number
}

const cuts = ({ collection }: Pick<ShopRequest, 'collection'>) => collection<CutScheme>('cutSchemes')
export const cutSchemes = (request: Pick<ShopRequest, 'collection'>): number[] =>
  cuts(request)
    .all()
    .map(({ scheme }) => scheme)

/** An uploaded picture. Other records refer to it by id. */
export interface Picture {
  id: number
  user_id: number
  path: string
}

export const pictures = (request: Pick<ShopRequest, 'collection'>) => request.collection<Picture>('pictures')

/** Picture formats with a check of the file's first bytes. */
const formats: [extension: string, isFormat: (head: Buffer) => boolean][] = [
  ['jpg', (head) => head.readUInt16BE(0) === 0xffd8],
  ['png', (head) => head.toString('latin1', 1, 4) === 'PNG'],
  ['webp', (head) => head.toString('latin1', 8, 12) === 'WEBP'],
  ['gif', (head) => head.toString('latin1', 0, 3) === 'GIF'],
]

/** Stores a picture and returns its path. The file name is a hash of the content, so equal pictures are stored once. */
function storePicture({ storeFile }: ShopRequest, folder: string, picture: Buffer): Promise<string> {
  const format = picture.length > 16 && formats.find(([, isFormat]) => isFormat(picture))
  if (!format) throw new ApiError(0, '请上传图片文件')
  const name = createHash('sha256').update(picture).digest('hex').slice(0, 32)
  return storeFile(`uploads/images/${folder}/${name}.${format[0]}`, picture)
}

/** Returns the value as text. Throws unless it consists of digits, so that it is safe in a path. */
function digits(value: unknown, name: string): string {
  if (!/^\d{1,18}$/.test(String(value))) throw new ApiError(0, `${name}无效`)
  return String(value)
}

async function storeAll({ storeFile }: ShopRequest, folder: string, files: Record<string, Uint8Array>) {
  await Promise.all(
    Object.entries(files).map(([name, content]) => storeFile(`${folder}/${name}`, Buffer.from(content))),
  )
}

const TILE = /^(\d+\/){0,3}(vague_[0-5]|cube_[0-5]_[0-7]_[0-7])\.jpg$/
const TILE_OR_FACE = /^\d+\/((vague_[0-5]|cube_[0-5]_[0-7]_[0-7])\.jpg|cube[0-5]\.png)$/

export default defineEndpoints<'upload' | 'base64ToImage' | 'receiveShareZip' | 'receiveColorZip'>({
  async upload(request) {
    // Shops upload documents before their profile is approved, so signing in is enough.
    const { id: user_id } = requireSignedIn(request)
    const form = await new Response(new Uint8Array(request.raw), {
      headers: { 'content-type': request.contentType },
    })
      .formData()
      .catch(() => null)
    const file = form?.get('file')
    if (!(file instanceof Blob)) throw new ApiError(0, '请选择要上传的文件')
    const path = await storePicture(request, 'upload', Buffer.from(await file.arrayBuffer()))
    return { id: pictures(request).insert({ user_id, path }).id, src: path }
  },

  async base64ToImage(request) {
    const { id: user_id } = request.requireAccount()
    const image = String(request.body.image ?? '').replace(/^data:image\/\w+;base64,/, '')
    const path = `/${await storePicture(request, 'snapshot', Buffer.from(image, 'base64'))}`
    return Number(request.body.database) === 1 ? pictures(request).insert({ user_id, path }) : path
  },

  /** Stores the panorama tiles of a saved look. The archive's folders are account / share / view. */
  async receiveShareZip(request) {
    const account = request.requireAccount()
    const share = digits(request.query.get('share_id'), '分享编号')
    const title = digits(request.query.get('title')?.replace(/\.zip$/, ''), '文件名')
    const { files } = await unpack(request.raw, TILE)
    const shareFolder = `${account.id}/${share}/`
    if (!Object.keys(files).every((name) => name.startsWith(shareFolder)))
      throw new ApiError(0, '压缩包不属于该分享')
    await storeAll(request, 'uploads/images/share', files)
    return {
      file_path: await request.storeFile(`uploads/zip/share/${shareFolder}${title}.zip`, request.raw),
      unzip_path: `uploads/images/share/${account.id}/${share}`,
    }
  },

  /**
   * Stores the panorama tiles of a color scheme. The archive has a folder for each view, and empty folders
   * product / plan / scheme.
   */
  async receiveColorZip(request) {
    // Only the factory may upload these, because every shop sees them.
    if (request.requireAccount().id !== MULAN) throw new ApiError(0, '仅工厂账号可以上传配色全景图')
    const product = digits(request.query.get('product_id'), '产品编号')
    const color = digits(request.query.get('color_id'), '配色编号')
    const { files, folders } = await unpack(request.raw, TILE_OR_FACE)
    const schemeFolders = folders.map((folder) => folder.split('/')).find((names) => names.length === 4)
    const mat = findMatScheme(color)
    const plan =
      findScheme(color)?.plan ??
      mat?.plan.id ??
      (schemeFolders?.[0] === product && schemeFolders[2] === color ? schemeFolders[1] : undefined)
    if (!plan) throw new ApiError(0, '未找到该配色所属的方案')
    const folder = `uploads/images/product/${product}/${plan}/${color}`
    await storeAll(request, folder, files)
    cuts(request).insert({ scheme: Number(color) })
    return withMessage({ unzip_path: folder }, '全景图已上传')
  },
})
