import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { sceneFiles } from './scripts/vite/sceneFiles.ts'
import { serviceWorker } from './scripts/vite/serviceWorker.ts'
import { sizeReport } from './scripts/vite/sizeReport.ts'
import { upxUnit } from './scripts/vite/upxUnit.ts'
import { webPageImportCheck } from './scripts/vite/webPageImportCheck.ts'
import { webPageNames, webPages } from './scripts/vite/webPages.ts'

const root = import.meta.dirname
// The app shows version "2517.0.0" as "2517".
const { version } = JSON.parse(readFileSync(resolve(root, 'package.json'), 'utf8')) as { version: string }

export default defineConfig({
  define: {
    'import.meta.env.VITE_VERSION': JSON.stringify(version.replace(/(\.0)+$/, '')),
    'import.meta.env.VITE_WEB_PAGES': JSON.stringify(webPageNames().join(' ')),
  },
  resolve: { alias: { '@': resolve(root, 'src') } },
  plugins: [vue(), webPages(), webPageImportCheck(), sceneFiles(), serviceWorker(), sizeReport()],
  // Pre-bundles the libraries of the web pages at the start, too. Otherwise Vite finds them when the first web page opens, and
  // reloads the whole app.
  optimizeDeps: { entries: ['index.html', 'src/static/*.vue'] },
  css: { postcss: { plugins: [upxUnit()] } },
  build: {
    // Old iPads can't be updated beyond iPadOS 15. Its Safari lacks newer JavaScript syntax, as does that of early iPadOS 16.
    target: ['es2022', 'safari15.6'],
    sourcemap: true,
    reportCompressedSize: false,
    chunkSizeWarningLimit: 1500,
    rolldownOptions: {
      input: {
        index: resolve(root, 'index.html'),
        ...Object.fromEntries(webPageNames().map((name) => [name, resolve(root, `static/${name}.html`)])),
      },
      output: {
        codeSplitting: {
          // Joins small modules that many pages use, because each file costs a request.
          groups: [
            {
              name: 'vue',
              priority: 2,
              test: /rolldown\/runtime|node_modules\/@?vue\/|vite\/.*preload|export-helper|src\/(?:base|net|settings)\//,
            },
            { name: 'icons', test: /@lucide/ },
            { name: 'web', test: /src\/web\/(?!editor)/ },
            {
              name: 'editor',
              test: /src\/(?:web\/editor|editor\/|components\/(?:Retry|Service|service|Tabs|ServerMarkup)|features\/share\/(?:content|routes|service|listRows)\.)|dompurify/,
            },
            // Modules that load and cut pictures. The engines need them before three.js.
            {
              name: 'pictures',
              priority: 1,
              test: /fflate|src\/engine\/(?:core\/(?:archive|canvas|pictures)|panorama\/(?:cutInWorker|faces|firstFrame|interiorEngine|lowResFaces|tileSet)|cutter\/(?!faceWorker))/,
            },
            {
              name: 'three',
              test: /node_modules\/three\/build\/|src\/engine\/(?:core|panorama|compare)\/(?!.*[wW]orker)/,
            },
          ],
        },
      },
    },
  },
  worker: { format: 'es' },
  // Importing the modules of a test can take long on a busy machine.
  test: { include: ['{src,server,scripts}/**/*.test.ts'], environment: 'node', testTimeout: 30_000 },
})
