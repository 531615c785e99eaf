// A worker thread starts without the loader that reads TypeScript, whichever program started it.
import { register } from 'tsx/esm/api'

register()
await import('./worker.ts')
