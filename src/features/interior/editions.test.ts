import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { VrShareContent } from '@/features/share/content'
import { editions } from './editions'
import { DiyMenu, HueMenu, MyPlanMenu } from './frame'
import { settle, testDesk } from './testDesk'

beforeEach(() => void vi.useFakeTimers())

type Desk = ReturnType<typeof testDesk>
async function opened(edition: keyof typeof editions, accountId = 131) {
  const desk = testDesk({ edition: editions[edition], accountId })
  await desk.editor.start()
  await settle()
  return desk
}
const tap = async (act: () => unknown) => {
  void act()
  await settle()
}
const handedOver = (desk: Desk) => {
  const { query } = desk.handedOver.at(-1)!
  return { query, content: JSON.parse(query.content!) as VrShareContent }
}

describe("a shop's own prices", () => {
  const price = { zd: 12800, jd: 0, bt: 980 }

  test('a plan costs what its parts cost, in the panel and in what is shared', async () => {
    const desk = await opened('ownPrices')
    const { prices } = desk.editor
    expect(prices.totalOf(10101)).toBe(0)
    prices.plans.edit(10101)
    expect(await prices.savePlan(10101, price)).toBe(true)
    expect([prices.plans.editing, prices.totalOf(10101)]).toEqual([undefined, 13780])

    await desk.editor.goShareList(0)
    const plan = handedOver(desk)
    expect([plan.content.price, plan.query.factory_price]).toEqual([13780, '13780'])
    expect(plan.query).not.toHaveProperty('price')

    // Another series and back: the price comes from the server now.
    await tap(() => desk.editor.tree.setPlanMtls(1))
    await tap(() => desk.editor.tree.setPlanMtls(0))
    expect(prices.partsOf(10101)).toEqual(price)
  })

  test('a refused price changes nothing and stays open', async () => {
    const desk = await opened('ownPrices', 101)
    desk.next.setPlanPrice = () => ({ code: 0, msg: '仅工厂账号可以修改价格', data: null })
    const { prices } = desk.editor
    prices.plans.edit(10101)
    expect(await prices.savePlan(10101, price)).toBe(false)
    expect(desk.toasts).toEqual(['仅工厂账号可以修改价格'])
    expect([prices.plans.editing, prices.totalOf(10101)]).toEqual([10101, 0])
  })

  test('what a material costs goes with its colour, and is gone with the next one', async () => {
    const desk = await opened('ownPrices')
    await desk.editor.setMenuIndex(DiyMenu)
    const { diy, look, prices } = desk.editor
    const paint = async (material: number) => {
      await tap(() => diy.setPartThird(material))
      await tap(() => diy.setPartColor(0))
      return look.items.find(({ type_named, attr_name3 }) => type_named === 'zd' && attr_name3 === 'qz')
    }
    await tap(() => diy.setPartChild(diy.current!.child.findIndex(({ named }) => named === 'qz')))
    await prices.materials.save(diy.third[1]!.id, '3600')
    expect(await paint(1)).toMatchObject({ factory_price: '3600' })
    expect(JSON.stringify(await paint(0))).not.toContain('price')
  })

  test('prices that never come hold nothing back', async () => {
    const desk = testDesk({ edition: editions.ownPrices })
    desk.next.getPlansPrice = () => new Promise(() => {})
    await desk.editor.start()
    expect(desk.editor.panorama.shown).toBe('tiles')
  })
})

describe('the page with colours zone by zone', () => {
  test('zones lead with the first two types, each with the colours of all its systems', async () => {
    const desk = await opened('zoneByZone')
    expect(desk.editor.tree.visual).toEqual(['主驾', '二排', '后排'])
    await desk.editor.setMenuIndex(HueMenu)
    const { zones } = desk.editor
    expect(zones.planHue.map(({ hue_type_id }) => hue_type_id).slice(0, 2)).toEqual([1, 2])
    expect(zones.tiles).toHaveLength(zones.planHue.length)
    expect([zones.planHueSystem, zones.second_seat_show]).toEqual([[], false])
    expect(zones.planHueColor.length).toBeGreaterThan(8)
  })

  test('a scheme may name a zone that the plan lacks', async () => {
    const desk = await opened('zoneByZone')
    Object.assign(desk.editor.tree.scheme!, {
      hue: [{ hue_type_id: 77, hue_id: 1 }, ...desk.editor.tree.scheme!.hue],
    })
    await desk.editor.setMenuIndex(HueMenu)
    expect([desk.editor.panorama.shown, desk.toasts]).toEqual(['zones', []])
  })

  test('parts open with their first sub-part, its material and colours', async () => {
    const desk = await opened('zoneByZone')
    await desk.editor.setMenuIndex(DiyMenu)
    const { diy } = desk.editor
    expect(desk.editor.panorama.shown).toBe('parts')
    expect(diy.current).toMatchObject({ child_index: 0 })
    expect([diy.third_index, diy.diyColors_index].every((index) => index >= 0)).toBe(true)
    // Another material is on the seat at once, in its first colour.
    const other = diy.third_index === 0 ? 1 : 0
    await tap(() => diy.setPartThird(other))
    expect(diy.diyColors_index).toBe(0)
    expect(desk.drawn.at(-1)?.step).toBe('swapLayer')
    expect(desk.covers).toEqual([])
  })
})

test('the showroom has neither parts nor saved looks, and goes back without a question', async () => {
  const desk = await opened('showroom')
  expect(desk.editor.menus.filter(({ show }) => show)).toHaveLength(2)
  expect(desk.editor.menus.find(({ state }) => state === MyPlanMenu)?.show).toBe(false)
  expect(desk.editor.hasExterior).toBe(true)
  await desk.editor.back()
  expect([desk.questions, desk.leave.mock.calls.length]).toEqual([[], 1])
})
