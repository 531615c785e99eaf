import { createApp } from 'vue'

/** Shows the camera until a code is read; false when the user turns back. */
export async function scanCode(): Promise<string | false> {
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
