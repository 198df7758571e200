import { isByTheClock, nextDue, parseCron } from '../world/cron.ts'
import type { Schedule } from '../world/schedules.ts'
import { followZone } from '../world/time-zone.ts'

const NEVER = Number.POSITIVE_INFINITY
/** A clock that is put back by more was wrong, and what it had planned with it. */
const WRONG_CLOCK_MS = 3 * 3_600_000

interface Plan {
  /** The expression that it follows; none while the job does not run by itself. */
  cron: string | undefined
  due: number
}

/**
 * Knows when each job is due next. A job whose moment has passed since the last look is due once, however many of its
 * moments that time held. Plans begin when the clock does, so nothing is made up for the time before.
 */
export class Clock {
  #plans = new Map<Schedule, Plan>()
  #earliest = NEVER
  #latestLook = 0
  #zone = followZone()
  /** The latest that a clock on the wall has shown, as if that were UTC. */
  #latestShown = 0

  /** Takes the jobs as they are now. One whose times are as before keeps its moment. */
  plan(jobs: readonly Schedule[], now: number) {
    this.#plans = new Map(
      jobs.map((job) => {
        const cron = job.paused || !job.workingDir ? undefined : job.cron
        const known = this.#plans.get(job)
        return [job, known && known.cron === cron ? known : { cron, due: dueAfter(cron, now) }]
      }),
    )
    this.#findEarliest()
  }

  /** The jobs that have come due, each with its moment. While none has, a look costs the same for any number of jobs. */
  look(now: number): Map<Schedule, number> {
    if (this.#latestLook && this.#zone !== followZone()) this.#planAnew()
    if (now < this.#latestLook - WRONG_CLOCK_MS) {
      for (const plan of this.#plans.values()) plan.due = dueAfter(plan.cron, now)
      this.#findEarliest()
      this.#latestShown = 0
    }
    this.#latestLook = now
    this.#latestShown = Math.max(this.#latestShown, now - offsetMs(now))
    const due = new Map<Schedule, number>()
    if (now < this.#earliest) return due
    for (const [job, plan] of this.#plans) if (plan.due <= now) due.set(job, plan.due)
    this.pass([...due.keys()], now)
    return due
  }

  /** Lets the moments of these jobs go by that lie behind. */
  pass(jobs: readonly Schedule[], now: number) {
    for (const job of jobs) {
      const plan = this.#plans.get(job)
      if (plan && plan.due <= now) plan.due = dueAfter(plan.cron, now)
    }
    this.#findEarliest()
  }

  /** What has its time of day is neither left out where a journey jumps over it nor runs again where it comes twice. */
  #planAnew() {
    this.#zone = followZone()
    const latest = this.#latestLook
    const shown = this.#latestShown + offsetMs(latest)
    // What was jumped over is due now. By its own moment, it could seem to have had its run.
    for (const plan of this.#plans.values()) plan.due = Math.max(latest, dueAfter(plan.cron, latest, shown))
    this.#findEarliest()
  }

  #findEarliest() {
    this.#earliest = Math.min(...Array.from(this.#plans.values(), ({ due }) => due))
  }
}

/** Whether a moment has had its run: in another engine, or before a restart for which the clock was put back. */
export function hasRunFor({ lastRun }: Schedule, moment: number, now: number): boolean {
  const began = Date.parse(lastRun ?? '')
  return began >= moment && began <= now + WRONG_CLOCK_MS
}

function dueAfter(expression: string | undefined, now: number, shown = now): number {
  const cron = expression === undefined ? '' : parseCron(expression)
  if (typeof cron === 'string') return NEVER
  return nextDue(cron, isByTheClock(cron) ? shown : now)
}

const offsetMs = (moment: number) => new Date(moment).getTimezoneOffset() * 60_000
