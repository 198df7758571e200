import { setTimeout as wait } from 'node:timers/promises'

/** How a played build goes on. It may change at any moment. */
export interface Pace {
  /** 1 plays a small build in about a minute, 10 in six seconds. */
  speed: number
  /** The step before which it stands still, for as long as this names it. */
  holdAt: string | null
}

const LOOK_AGAIN_MS = 40

/** The time of a played build, which can be hurried, held and paused. */
export class PlayClock {
  constructor(
    private readonly pace: () => Pace,
    private readonly signal: AbortSignal,
    /** Resolves when the build may go on. */
    private readonly pauses: () => Promise<void>,
  ) {}

  async pass(ms: number) {
    for (let left = ms; left > 0; ) {
      await this.pauses()
      const { speed } = this.pace()
      const slice = Math.min(LOOK_AGAIN_MS, left / speed)
      await wait(slice, undefined, { signal: this.signal })
      left -= Math.max(slice, 1) * speed
    }
  }

  async reach(step: string) {
    await this.pauses()
    while (this.pace().holdAt === step) await wait(LOOK_AGAIN_MS, undefined, { signal: this.signal })
  }
}
