/**
 * What the shop's tables of plans share. A plan fits several cars and comes in colour schemes; ids tell what belongs
 * together: a plan is `car * 100 + n`, a scheme `plan * 100 + n`.
 */

/** "planned" is announced, but not photographed yet; "fixed" can't be changed part by part; "still" has no panorama. */
type State = 'planned' | 'fixed' | 'still'
/** `made` tells what a scheme is made in, as each table writes it. */
type Scheme<Spec> = [title: string, made: Spec, state?: State]

export interface Offer<Spec> {
  n: number
  named: string
  title: string
  price: number
  schemes: Scheme<Spec>[]
}

/** A row of a table. Kinds of plans with more to tell begin their rows with that. */
export type Row<Spec> = [n: number, named: string, title: string, price: number, schemes: Scheme<Spec>[]]
export const offer = <Spec>(...[n, named, title, price, schemes]: Row<Spec>): Offer<Spec> => ({
  n,
  named,
  title,
  price,
  schemes,
})

interface Car {
  id: number
}
export interface Plan {
  id: number
  named: string
  title: string
  price: number
}
export const planFor = (car: Car, { n, named, title, price }: Offer<unknown>): Plan => ({
  id: car.id * 100 + n,
  named,
  title,
  price,
})

/** What a plan's id tells. */
export function findOffer<Of extends Car, Sold extends Offer<unknown>>(
  planId: unknown,
  carOf: (id: number) => Of | undefined,
  offersFor: (car: Of) => Sold[],
) {
  const car = carOf(Math.floor(Number(planId) / 100))
  const offer = car && offersFor(car).find(({ n }) => n === Number(planId) % 100)
  return offer && { car, offer, plan: planFor(car, offer) }
}

export const schemesFor = <Spec>({ id }: Plan, { schemes }: Offer<Spec>) =>
  schemes.map(([title, spec, state], i) => ({ id: id * 100 + i + 1, title, spec, state }))

/** Finds a scheme among those of its plan. */
export const schemeFinder =
  <Found extends { id: number }>(schemesOf: (planId: number) => Found[]) =>
  (id: unknown) =>
    schemesOf(Math.floor(Number(id) / 100)).find((scheme) => scheme.id === Number(id))
