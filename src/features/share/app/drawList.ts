import type { VrShareContent } from '../content'
import { layOutList } from './listPicture'
import { drawListPicture } from './drawCommands'
import { loadImage } from './pictures'

/** Draws the configuration list of a look: its picture, the options of each part, the price and the scan code. */
export async function drawList(
  content: VrShareContent,
  plan_title: string,
  code: Promise<string>,
): Promise<Blob> {
  // A scheme that has no picture yet can be listed, too.
  const picture = content.merge_img ? loadImage(content.merge_img) : undefined
  const [look, scanCode] = await Promise.all([picture, code.then(loadImage)])
  return drawListPicture(layOutList({ ...content, plan_title }, look), { look, scanCode })
}
