import { Zip, ZipPassThrough } from 'fflate'

/** Writes a zip archive file by file. Files are stored uncompressed, because pictures are compressed already. */
export class Archive {
  private readonly parts: Uint8Array<ArrayBuffer>[] = []
  private readonly zip = new Zip((error, part) => {
    if (error) throw error
    this.parts.push(part as Uint8Array<ArrayBuffer>)
  })

  /** Adds an entry for each folder of the path: "15/", then "15/96/" and so on. */
  folder(path: string) {
    let entry = ''
    for (const name of path.split('/').filter(Boolean)) {
      entry += `${name}/`
      this.write(entry, new Uint8Array())
    }
  }

  async file(path: string, content: Blob) {
    this.write(path, new Uint8Array(await content.arrayBuffer()))
  }

  finish(): Blob {
    this.zip.end()
    return new Blob(this.parts, { type: 'application/zip' })
  }

  private write(path: string, bytes: Uint8Array) {
    const entry = new ZipPassThrough(path)
    this.zip.add(entry)
    entry.push(bytes, true)
  }
}
