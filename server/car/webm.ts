/*
 * Builds a WebM file in memory from raw frames. `encodeWebm` has sharp compress each frame as
 * WebP, cuts out the VP8 data and wraps it in a block; a nested tree of ids and contents then
 * describes the header, the track and one cluster with all blocks. `encodeElement` turns that tree
 * into bytes from the inside out, because an element states its length before its content.
 */
import sharp from 'sharp'

type EbmlElement = [id: number, content: Buffer | EbmlElement[]]

const uint = (value: number, size: number) => {
  const bytes = Buffer.alloc(size)
  bytes.writeUIntBE(value, 0, size)
  return bytes
}
const float64 = (value: number) => {
  const bytes = Buffer.alloc(8)
  bytes.writeDoubleBE(value)
  return bytes
}

/**
 * An id contains its own length marker, so its value tells how many bytes it takes. The length
 * takes eight bytes: 0x01 announces that size, then 0x00 and six bytes of number follow.
 */
function encodeElement([id, content]: EbmlElement): Buffer {
  const body = Array.isArray(content) ? Buffer.concat(content.map(encodeElement)) : content
  const name = uint(id, id > 0xffffff ? 4 : id > 0xffff ? 3 : id > 0xff ? 2 : 1)
  const length = uint(body.length, 6)
  return Buffer.concat([name, Buffer.from([0x01, 0x00]), length, body])
}

/**
 * Encodes RGB frames as a silent WebM video. A lossy WebP picture contains one complete VP8 key frame, so no video
 * encoder is needed.
 */
export async function encodeWebm(
  frames: readonly Buffer[],
  { width, height, fps }: { width: number; height: number; fps: number },
) {
  // The duration uses this rounded value too: at 30 fps, 30 frames of 33 ms make 990 ms.
  const frameMs = Math.round(1000 / fps)
  const blocks = await Promise.all(
    frames.map(async (rgb, i): Promise<EbmlElement> => {
      const webp = await sharp(rgb, { raw: { width, height, channels: 3 } })
        .webp({ quality: 74 })
        .toBuffer()
      // The search skips the 12-byte RIFF header, and the trailing space keeps a lossless `VP8L`
      // chunk from matching.
      const at = webp.indexOf('VP8 ', 12, 'latin1')
      if (at < 0) throw new Error('WebP picture without a VP8 frame')
      const picture = webp.subarray(at + 8, at + 8 + webp.readUInt32LE(at + 4))
      // The time is a signed 16-bit offset in milliseconds from the cluster's start at 0, so a
      // clip can last about 32 seconds.
      return [0xa3, Buffer.concat([Buffer.from([0x81]), uint(i * frameMs, 2), Buffer.from([0x80]), picture])]
    }),
  )
  const text = (value: string) => Buffer.from(value, 'latin1')
  return Buffer.concat(
    (
      [
        [
          0x1a45dfa3,
          [
            [0x4286, uint(1, 1)],
            [0x42f7, uint(1, 1)],
            [0x42f2, uint(4, 1)],
            [0x42f3, uint(8, 1)],
            [0x4282, text('webm')],
            [0x4287, uint(2, 1)],
            [0x4285, uint(2, 1)],
          ],
        ],
        [
          0x18538067,
          [
            [
              0x1549a966,
              [
                [0x2ad7b1, uint(1000000, 4)],
                [0x4489, float64(frames.length * frameMs)],
                [0x4d80, text('sample')],
                [0x5741, text('sample')],
              ],
            ],
            [
              0x1654ae6b,
              [
                [
                  0xae,
                  [
                    [0xd7, uint(1, 1)],
                    [0x73c5, uint(1, 1)],
                    [0x83, uint(1, 1)],
                    [0x86, text('V_VP8')],
                    [
                      0xe0,
                      [
                        [0xb0, uint(width, 2)],
                        [0xba, uint(height, 2)],
                      ],
                    ],
                  ],
                ],
              ],
            ],
            [0x1f43b675, [[0xe7, uint(0, 1)], ...blocks]],
          ],
        ],
      ] satisfies EbmlElement[]
    ).map(encodeElement),
  )
}
