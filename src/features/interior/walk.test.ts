import { expect, test } from 'vitest'
import { walkByChance } from '../../../tests/chance'
import { testDesk } from '../../../tests/editorDesk'

type Desk = ReturnType<typeof testDesk>
/** The folder of the panorama on screen: plan, scheme, viewpoint. */
const picture = ({ onScreen }: Desk) => /(\d+\/\d+\/\d+)\/cube_$/.exec(onScreen.view?.img_path ?? '')?.[1]

test('whatever staff tap, mark, picture, name, list and price tell the same look', () =>
  walkByChance({
    async open(chance) {
      const desk = testDesk({ chance })
      await desk.editor.start()
      return desk
    },
    leave: ({ ui }) => ui.end(),
    taps: {
      plan: ({ editor: { tree } }, pick) => tree.choosePlan(pick(tree.plans.length)),
      series: ({ editor: { tree } }, pick) => tree.chooseSeries(pick(tree.series.length)),
      scheme: ({ editor: { tree } }, pick) => tree.chooseScheme(pick(tree.schemes.length)),
      viewpoint: ({ editor: { tree } }, pick) => tree.chooseViewpoint(pick(tree.viewpoints.length)),
    },
    look: (desk) => [desk.editor.tree.place, desk.editor.tree.schemeIndex, picture(desk)],
    truths(desk) {
      const { tree, panorama } = desk.editor
      if (panorama.shown === 'nothing') return
      const { current, scheme, viewpoint } = tree
      expect(picture(desk)).toBe(`${current!.plan.id}/${scheme!.id}/${viewpoint}`)
    },
  }))
