/** An event whose listeners can hold what is about to happen. */
export class FrameEvent {
  defaultPrevented = false
  preventDefault = () => {
    this.defaultPrevented = true
  }
}
