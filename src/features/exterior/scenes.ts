import { reactive } from 'vue'
import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { SceneConfig } from '@/engine/model/types'
import { NO_ANSWER, errorMessage } from '@/net/apiResult'
import type { ExteriorContext } from './editorContext'
import { ownScenes } from './editions'
import type { ExteriorScene } from './types'

/** The places in which the car can stand. */
export function useScenes({ engine, ask, ui, edition }: ExteriorContext, cdn: (path: string) => string) {
  const taskRunner = createTaskRunner(ui)
  const { fixed, limits } = edition.scenes

  const scenes = reactive({
    list: (fixed ?? []) as readonly ExteriorScene[],
    index: 0,
    get config(): SceneConfig {
      return configOf(scenes.list[scenes.index]!)
    },
    /** False when there are none, which staff have been told. */
    async load(task: Task) {
      if (fixed) return true
      const answer = await ask('getScenes', {}, task)
      if (!task.isCurrent()) return false
      if (!answer.ok) {
        task.stop(errorMessage(answer))
        return false
      }
      scenes.list = answer.data?.list?.length ? answer.data.list : ownScenes
      return true
    },
    choose(index: number) {
      const scene = scenes.list[index]
      if (!scene || (index === scenes.index && !engine.lacksScene())) return
      return taskRunner.run(async (task) => {
        task.showLoading('加载场景中')
        const end = await engine.setScene(configOf(scene))
        if (end === 'failed') task.stop(NO_ANSWER)
        if (end === 'shown') return () => void (scenes.index = index)
      })
    },
  })

  function configOf(scene: ExteriorScene): SceneConfig {
    const { hdr_path, bg_path, model_path, max_distance, min_distance } = scene
    const { max_polar_angle, min_polar_angle } = scene
    return {
      hdr: cdn(hdr_path),
      img: cdn(bg_path),
      plane: cdn(model_path),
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
