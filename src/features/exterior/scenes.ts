/*
 * Holds the list of scenes and the index of the current one, and turns a scene record into the
 * config the engine takes. `load` fills the list, `choose` passes a scene to the engine, and
 * `config` is derived from list and index on each read.
 */
import { reactive } from 'vue'
import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { SceneConfig } from '@/engine/model/types'
import { cdnAddress } from '@/net/address'
import { NETWORK_ERROR, errorMessage } from '@/net/apiResult'
import type { ExteriorContext } from './editorContext'
import { defaultScenes } from './editions'
import type { ExteriorScene } from './types'

/** The scenes around the car. */
export function useScenes({ engine, ask, ui, edition }: ExteriorContext) {
  const taskRunner = createTaskRunner(ui)
  const { fixed, limits } = edition.scenes

  const scenes = reactive({
    list: (fixed ?? []) as readonly ExteriorScene[],
    index: 0,
    // Needs a scene at `index`; with an empty list, `configOf` would throw.
    get config(): SceneConfig {
      return configOf(scenes.list[scenes.index]!)
    },
    /** Loads the list of scenes. Returns false if that failed; a message has been shown then. */
    async load(task: Task) {
      if (fixed) return true
      const answer = await ask('getScenes', {}, task)
      if (!task.isCurrent()) return false
      if (!answer.ok) {
        task.stop(errorMessage(answer))
        return false
      }
      // A missing or empty list counts as success and gives the default scenes.
      scenes.list = answer.data?.list?.length ? answer.data.list : defaultScenes
      return true
    },
    choose(index: number) {
      const scene = scenes.list[index]
      // A tap on the current scene does nothing, unless the engine lacks a scene and needs it set
      // again.
      if (!scene || (index === scenes.index && !engine.lacksScene())) return
      return taskRunner.run(async (task) => {
        const result = await engine.setScene(configOf(scene))
        if (result === 'failed') task.stop(NETWORK_ERROR)
        // For results other than 'shown' the index stays at the old scene.
        if (result === 'shown') return () => void (scenes.index = index)
      })
    },
  })

  function configOf(scene: ExteriorScene): SceneConfig {
    const { hdr_path, bg_path, model_path, max_distance, min_distance } = scene
    const { max_polar_angle, min_polar_angle } = scene
    // A polar limit that is null, 0 or not numeric becomes undefined: '2' gives 2, '0' gives
    // undefined.
    return {
      hdr: cdnAddress(hdr_path),
      img: cdnAddress(bg_path),
      plane: cdnAddress(model_path),
      maxDistance: max_distance,
      ...(limits === 'all' && {
        minDistance: min_distance,
        maxPolarAngle: Number(max_polar_angle) || undefined,
        minPolarAngle: Number(min_polar_angle) || undefined,
      }),
    }
  }
  return scenes
}
export type Scenes = ReturnType<typeof useScenes>
