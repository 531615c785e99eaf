import { createApp } from 'vue'

let isOpen = false

/** Opens the scanner and returns the text of the QR code. Returns false if the user went back or the scanner is open already. */
export async function scanCode(): Promise<string | false> {
  if (isOpen) return false
  isOpen = true
  return openScanner().finally(() => (isOpen = false))
}

async function openScanner(): Promise<string | false> {
  const { default: Scanner } = await import('./Scanner.vue')
  const place = document.createElement('div')
  document.body.append(place)
  return new Promise((resolve) => {
    const app = createApp(Scanner, {
      onDone(text: string | false) {
        app.unmount()
        place.remove()
        resolve(text)
      },
    })
    app.mount(place)
  })
}
