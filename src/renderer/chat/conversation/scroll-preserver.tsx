import { Component, createRef, type ReactNode } from 'react'

interface Props {
  /** The index of the first rendered element. Decreases when elements are added before it. */
  first: number
  children: ReactNode
}

type Place = { element: Element; top: number } | null

/**
 * Keeps what the user is reading in place while elements are added above it. The browser does this automatically,
 * except at the very top, where it would show the new elements instead. This is a class because no hook runs right
 * before an update.
 */
export class ScrollPreserver extends Component<Props> {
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
