import { type ComponentType, type ReactNode, use } from 'react'

/** A part whose code is not there yet. */
class Fetched<Part> {
  readonly load: () => Promise<Part>

  constructor(load: () => Promise<Part>) {
    this.load = load
  }
}

/**
 * An export of a module that is loaded when its place is wanted, so that naming it costs the first screen nothing. A
 * component that can wait until it is drawn, such as a panel that few chats have, is given with React's `lazy` instead.
 */
export const fetched = <Module, Name extends keyof Module>(load: () => Promise<Module>, name: Name) =>
  new Fetched(async () => (await load())[name])

/** Where a room shows something of rooms that it must not know. Only `app/fill-places.ts` fills places. */
export interface PlaceOf<Part> {
  readonly about: string
  /** Puts parts behind those that it has. */
  fill(...parts: (Part | Fetched<Part>)[]): void
  /** Fetches what it lacks. Who calls this before the frame is drawn has it whole from the start. */
  load(): Promise<readonly Part[]>
  /** Nothing while some are yet to be fetched. */
  parts(): readonly Part[] | undefined
}

/** Of a place whose parts stand around something, as a context's provider does. */
export type Wrapper = ComponentType<{ children: ReactNode }>

/** Its parts are components without props, unless it names another type. */
export function createPlace<Part = ComponentType>(about: string): PlaceOf<Part> {
  const given: (Part | Fetched<Part>)[] = []
  let parts: readonly Part[] | undefined
  let loading: Promise<readonly Part[]> | undefined
  const loadAll = async () => {
    const all: Part[] = await Promise.all(given.map((part) => (part instanceof Fetched ? part.load() : part)))
    parts = all
    return all
  }
  return {
    about,
    fill: (...more) => {
      if (parts || loading) throw new Error(`The place "${about}" was filled when it was already in use.`)
      given.push(...more)
    },
    load: () => (loading ??= loadAll()),
    parts: () => (parts ??= given.some((part) => part instanceof Fetched) ? undefined : (given as Part[])),
  }
}

/** The same list for as long as the page lives. The component waits while parts are fetched. */
export const usePlace = <Part>(place: PlaceOf<Part>): readonly Part[] => place.parts() ?? use(place.load())
