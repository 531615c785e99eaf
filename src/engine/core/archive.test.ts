/*
 * Builds an archive with a nested folder and two files, then unpacks it twice: by walking the
 * entry headers from byte 0, and with fflate. Both results have to equal the same entries, folders
 * included.
 */
import { crc32 } from 'node:zlib'
import { unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { Archive } from './archive'

const picture = (length: number) => Uint8Array.from({ length }, (_, i) => (i * 7) % 251)

/** Reads the entries from the start, like a server that unpacks an archive while it is receiving it. */
function readEntries(archive: Buffer) {
  const files: Record<string, Uint8Array> = {}
  let at = 0
  // Ends at the directory, whose records start with another signature.
  while (archive.readUInt32LE(at) === 0x04034b50) {
    const [flags, method] = [archive.readUInt16LE(at + 6), archive.readUInt16LE(at + 8)]
    const [checksum, packedSize, size] = [14, 18, 22].map((field) => archive.readUInt32LE(at + field))
    const nameEnd = at + 30 + archive.readUInt16LE(at + 26)
    const name = archive.toString('utf8', at + 30, nameEnd)
    const start = nameEnd + archive.readUInt16LE(at + 28)
    at = start + packedSize!
    const content = archive.subarray(start, at)
    // With flags of 0 the sizes stand in the header, not after the content. Method 0 means stored,
    // so both sizes are equal.
    expect({ name, flags, method, checksum, size }).toEqual({
      name,
      flags: 0,
      method: 0,
      checksum: crc32(content),
      size: packedSize,
    })
    files[name] = new Uint8Array(content)
  }
  return files
}

test('an archive can be unpacked from its start and from its end', async () => {
  const archive = new Archive()
  archive.folder('15/96/')
  const files = { '15/96/vague_0.jpg': picture(300), '15/96/cube_0_0_0.jpg': picture(5000) }
  for (const [path, content] of Object.entries(files)) await archive.file(path, new Blob([content]))
  const packed = Buffer.from(await archive.finish().arrayBuffer())
  // Adding '15/96/' also adds its parent '15/', each as an entry without content.
  const entries = { '15/': picture(0), '15/96/': picture(0), ...files }
  expect(readEntries(packed)).toEqual(entries)
  expect(unzipSync(packed)).toEqual(entries)
})
