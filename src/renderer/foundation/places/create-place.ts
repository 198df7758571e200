import { type ComponentType, type ReactNode, use } from 'react'
import { loadOnce } from './load-once.ts'

/** A part whose code is loaded once, when it is first wanted. */
class Fetched<Part> {
  readonly load: () => Promise<Part>

  constructor(read: () => Promise<Part>) {
    this.load = loadOnce(read)
  }
}

export type Given<Part> = Part | Fetched<Part>

/**
 * An export of a module that is loaded when its place is wanted, so that naming it costs the first screen nothing. A
 * component that can wait until it is drawn, such as a panel that few chats have, is given with React's `lazy` instead.
 */
export const fetched = <Module, Name extends keyof Module>(load: () => Promise<Module>, name: Name) =>
  new Fetched(async () => (await load())[name])

/** Where a room shows something of rooms that it must not know. Only `app/fill-places.ts` fills places. */
export interface PlaceOf<Part> {
  /** Puts parts behind those that it has. */
  fill(...parts: Given<Part>[]): void
  /** Fetches what it lacks. Who waits for this before the frame is drawn has it whole from the start. */
  load(): Promise<unknown>
  /** The same list for as long as the page lives. */
  given(): readonly Given<Part>[]
}

/** Of a place whose parts stand around something, as a context's provider does. */
export type Wrapper = ComponentType<{ children: ReactNode }>

/** Its parts are components without props, unless it names another type. */
export function createPlace<Part = ComponentType>(about: string): PlaceOf<Part> {
  const all: Given<Part>[] = []
  let isInUse = false
  const given = () => {
    isInUse = true
    return all
  }
  return {
    fill: (...more) => {
      if (isInUse) throw new Error(`The place "${about}" was filled when it was already in use.`)
      all.push(...more)
    },
    load: () => Promise.all(given().map((part) => part instanceof Fetched && part.load())),
    given,
  }
}

/** While a component is drawn: the part itself, for which the component waits if it is not there yet. */
export const partOf = <Part>(given: Given<Part>): Part => (given instanceof Fetched ? use(given.load()) : given)

/** For a frame that does more with its parts than draw them in a row. It waits for them, unless they were loaded before. */
export const usePlace = <Part>(place: PlaceOf<Part>): Part[] => place.given().map(partOf)
