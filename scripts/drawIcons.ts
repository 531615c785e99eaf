/** Renders the app icon in the sizes that tablets need: `npx tsx scripts/drawIcons.ts`. */
import sharp from 'sharp'

for (const size of [192, 512])
  await sharp('public/icon.svg', { density: 144 })
    .resize(size)
    .png({ compressionLevel: 9 })
    .toFile(`public/icon-${size}.png`)
