import type { VrShareContent } from '../content'
import { layOutList } from './listPicture'
import { drawListPicture } from './drawCommands'
import { loadPicture } from './pictures'

/** The configuration list of a look as one picture: what was chosen for each part, the price and the scan code. */
export async function drawList(
  content: VrShareContent,
  plan_title: string,
  code: Promise<string>,
): Promise<Blob> {
  // A scheme that nobody has drawn yet can be listed, too.
  const picture = content.merge_img ? loadPicture(content.merge_img) : undefined
  const [look, scanCode] = await Promise.all([picture, code.then(loadPicture)])
  return drawListPicture(layOutList({ ...content, plan_title }, look), { look, scanCode })
}
