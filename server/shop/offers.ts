/**
 * Common functions of the tables of plans. Each plan is offered for several cars and has color schemes. The id of a plan is
 * `car * 100 + n`, of a scheme `plan * 100 + n`.
 */

/** 'planned': announced, without pictures yet. 'fixed': single parts can't be changed. 'noPanorama': only 2D pictures. */
type State = 'planned' | 'fixed' | 'noPanorama'
/** `spec` describes materials and colors of a scheme. Each table has its own format for it. */
type Scheme<Spec> = [title: string, made: Spec, state?: State]

export interface Offer<Spec> {
  n: number
  named: string
  title: string
  price: number
  schemes: Scheme<Spec>[]
}

/** A row of a table. Some tables have further columns before these. */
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

/** Finds a plan by its id, with its car and its row in the table. Returns undefined for unknown ids. */
export function findOffer<CarType extends Car, OfferType extends Offer<unknown>>(
  planId: unknown,
  carOf: (id: number) => CarType | undefined,
  offersFor: (car: CarType) => OfferType[],
) {
  const car = carOf(Math.floor(Number(planId) / 100))
  const offer = car && offersFor(car).find(({ n }) => n === Number(planId) % 100)
  return offer && { car, offer, plan: planFor(car, offer) }
}

export const schemesFor = <Spec>({ id }: Plan, { schemes }: Offer<Spec>) =>
  schemes.map(([title, spec, state], i) => ({ id: id * 100 + i + 1, title, spec, state }))

/** Creates a function that finds a scheme by its id. */
export const schemeFinder =
  <Found extends { id: number }>(schemesOf: (planId: number) => Found[]) =>
  (id: unknown) =>
    schemesOf(Math.floor(Number(id) / 100)).find((scheme) => scheme.id === Number(id))
