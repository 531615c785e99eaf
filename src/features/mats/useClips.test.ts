/*
 * Holds the decoding of a picture back for 40 seconds with fake timers, and checks that the clips'
 * address stays undefined until then and appears without another change of the look.
 */
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { useClips } from './useClips'

test('clips that arrive late on a slow line appear by themselves', async () => {
  vi.useFakeTimers()
  const decode = () => new Promise((resolve) => setTimeout(resolve, 40_000))
  vi.stubGlobal(
    'Image',
    class {
      decode = decode
    },
  )
  const look = ref(1)
  const clips = useClips(
    () => ({ buckle_image_path: 'clips.png' }),
    () => look.value,
  )
  look.value = 2
  await vi.advanceTimersByTimeAsync(39_000)
  expect(clips.value).toBeUndefined()
  await vi.advanceTimersByTimeAsync(1000)
  expect(clips.value).toContain('clips.png')
})
