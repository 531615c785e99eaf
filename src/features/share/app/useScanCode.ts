import { ref } from 'vue'
import { shares } from './appShares'
import { take } from '../service'

/** The scan code of a share, asked for once; after a failure the next use asks again. */
export function useScanCode(shareId: string) {
  const scanCode = ref('')
  return {
    scanCode,
    async getQrcode() {
      return (scanCode.value ||= take(await shares.scanCode(shareId)))
    },
  }
}
