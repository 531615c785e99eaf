import { zipSync } from 'fflate'

/** Length of the record at the end of an archive, and where it contains the position of the directory. */
const END_BYTES = 22
const DIRECTORY_FIELD = 16

/**
 * Writes a zip archive file by file. Files are stored uncompressed, because pictures are compressed already. The header of
 * each entry contains size and checksum, because some servers unpack archives while they receive them.
 */
export class Archive {
  /** Blobs, because browsers join these without copying them. */
  private readonly entries: Blob[] = []
  /** The directory at the end of the archive, which has a record for each entry. */
  private readonly directory: Uint8Array<ArrayBuffer>[] = []
  private size = 0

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
    const count = this.directory.length
    const directory = new Blob(this.directory)
    const end = new DataView(new ArrayBuffer(END_BYTES))
    end.setUint32(0, 0x06054b50, true)
    end.setUint16(8, count, true)
    end.setUint16(10, count, true)
    end.setUint32(12, directory.size, true)
    end.setUint32(DIRECTORY_FIELD, this.size, true)
    return new Blob([...this.entries, directory, end], { type: 'application/zip' })
  }

  /**
   * Packs an archive with this file alone, and takes its entry and its record. The stream of fflate can't be used, because
   * it writes sizes after the content.
   */
  private write(path: string, bytes: Uint8Array) {
    const single = zipSync({ [path]: bytes }, { level: 0 })
    const entryBytes = new DataView(single.buffer).getUint32(
      single.length - END_BYTES + DIRECTORY_FIELD,
      true,
    )
    const record = single.slice(entryBytes, -END_BYTES)
    // The record contains the position of its entry.
    new DataView(record.buffer).setUint32(42, this.size, true)
    this.entries.push(new Blob([single.subarray(0, entryBytes)]))
    this.directory.push(record)
    this.size += entryBytes
  }
}
