import sharp from 'sharp'

type Element = [id: number, content: Buffer | Element[]]

const number = (value: number, size: number) => {
  const bytes = Buffer.alloc(size)
  bytes.writeUIntBE(value, 0, size)
  return bytes
}
const fraction = (value: number) => {
  const bytes = Buffer.alloc(8)
  bytes.writeDoubleBE(value)
  return bytes
}

function write([id, content]: Element): Buffer {
  const body = Array.isArray(content) ? Buffer.concat(content.map(write)) : content
  const name = number(id, id > 0xffffff ? 4 : id > 0xffff ? 3 : id > 0xff ? 2 : 1)
  const length = number(body.length, 6)
  return Buffer.concat([name, Buffer.from([0x01, 0x00]), length, body])
}

/**
 * A short silent film from still pictures. A still in WebP's lossy form is one complete VP8 frame, so a WebM file of
 * key frames needs no video encoder.
 */
export async function film(
  frames: readonly Buffer[],
  { width, height, fps }: { width: number; height: number; fps: number },
) {
  const frameMs = Math.round(1000 / fps)
  const blocks = await Promise.all(
    frames.map(async (rgb, i): Promise<Element> => {
      const still = await sharp(rgb, { raw: { width, height, channels: 3 } })
        .webp({ quality: 74 })
        .toBuffer()
      const at = still.indexOf('VP8 ', 12, 'latin1')
      if (at < 0) throw new Error('Not a lossy still')
      const picture = still.subarray(at + 8, at + 8 + still.readUInt32LE(at + 4))
      return [
        0xa3,
        Buffer.concat([Buffer.from([0x81]), number(i * frameMs, 2), Buffer.from([0x80]), picture]),
      ]
    }),
  )
  const text = (value: string) => Buffer.from(value, 'latin1')
  return Buffer.concat(
    (
      [
        [
          0x1a45dfa3,
          [
            [0x4286, number(1, 1)],
            [0x42f7, number(1, 1)],
            [0x42f2, number(4, 1)],
            [0x42f3, number(8, 1)],
            [0x4282, text('webm')],
            [0x4287, number(2, 1)],
            [0x4285, number(2, 1)],
          ],
        ],
        [
          0x18538067,
          [
            [
              0x1549a966,
              [
                [0x2ad7b1, number(1000000, 4)],
                [0x4489, fraction(frames.length * frameMs)],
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
                    [0xd7, number(1, 1)],
                    [0x73c5, number(1, 1)],
                    [0x83, number(1, 1)],
                    [0x86, text('V_VP8')],
                    [
                      0xe0,
                      [
                        [0xb0, number(width, 2)],
                        [0xba, number(height, 2)],
                      ],
                    ],
                  ],
                ],
              ],
            ],
            [0x1f43b675, [[0xe7, number(0, 1)], ...blocks]],
          ],
        ],
      ] satisfies Element[]
    ).map(write),
  )
}
