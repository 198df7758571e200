import { Component, createRef, type ReactNode } from 'react'

interface Props {
  /** Gets smaller when elements come in at the beginning. */
  first: number
  children: ReactNode
}

type Place = { element: Element; top: number } | null

/**
 * What is being read keeps its place while elements come in above it. The browser sees to that by itself, except at the
 * very top, where it would carry the person off to the beginning. A class, since no hook runs just before a change.
 */
export class GrowingUpwards extends Component<Props> {
  readonly #list = createRef<HTMLDivElement>()

  override getSnapshotBeforeUpdate(before: Props): Place {
    const element = this.props.first < before.first && this.#list.current!.firstElementChild
    return element ? { element, top: element.getBoundingClientRect().top } : null
  }

  override componentDidUpdate(_props: Props, _state: unknown, place: Place) {
    if (!place?.element.isConnected) return
    const moved = Math.round(place.element.getBoundingClientRect().top - place.top)
    if (moved !== 0) place.element.closest('[data-radix-scroll-area-viewport]')?.scrollBy(0, moved)
  }

  override render() {
    return <div ref={this.#list}>{this.props.children}</div>
  }
}
