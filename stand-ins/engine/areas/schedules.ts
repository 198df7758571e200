import type { ScheduleJob } from '../../../src/shared/protocol/schedules.ts'
import type { Area } from '../area.ts'
import type { Engine } from '../engine.ts'
import { refused } from '../failures.ts'
import type { Asker } from '../turns/turn.ts'
import { isDue, parseCron } from '../world/cron.ts'
import { newChatExtensions } from '../world/extensions.ts'
import { fullPath } from '../world/folders.ts'
import { parseRecipe } from '../world/recipes.ts'
import { readWhole } from '../world/saved-file.ts'
import {
  checkCron,
  findSchedule,
  removeSchedule,
  type Schedule,
  saveSchedule,
  schedulesOf,
} from '../world/schedules.ts'
import type { Session } from '../world/sessions.ts'
import { PRACTICE } from '../world/world.ts'

/** Nobody sits before a scheduled run, so its questions are put away. */
export const nobody: Asker = {
  closed: new AbortController().signal,
  ask: async (method) =>
    (method === 'session/request_permission' ? { outcome: { outcome: 'cancelled' } } : { action: 'cancel' }) as never,
}

export function scheduleMethods({ world, turns }: Engine): Area {
  const running = new Map<string, { session: Session; startedAt: Date }>()
  const schedules = schedulesOf(world)

  const toJob = (job: Schedule): ScheduleJob => {
    const run = running.get(job.id)
    return {
      ...job,
      currentlyRunning: run !== undefined,
      currentSessionId: run?.session.facts.id ?? null,
      jobStartTime: run?.startedAt.toISOString() ?? null,
    }
  }
  const change = (id: string, facts: Partial<Schedule>) => {
    Object.assign(findSchedule(world, id), facts)
    schedules.changed()
  }

  async function run(job: Schedule) {
    if (running.has(job.id)) throw refused(`“${job.id}” is running already.`)
    if (!job.workingDir) throw refused(`“${job.id}” has no folder to run in. Choose one first.`)
    const recipe = parseRecipe(readWhole(job.source) ?? '')
    const { provider, model } = world.defaults
    const session = world.sessions.create({
      cwd: job.workingDir,
      title: recipe.title,
      type: 'scheduled',
      provider: recipe.settings?.marlo_provider ?? provider ?? PRACTICE,
      model: recipe.settings?.marlo_model ?? model,
      extensions: newChatExtensions(world),
      recipe,
      scheduleId: job.id,
    })
    running.set(job.id, { session, startedAt: new Date() })
    try {
      const text = recipe.prompt || recipe.instructions || recipe.title
      const { stopReason } = await turns.run(session, [{ type: 'text', text }], nobody)
      return {
        status: stopReason === 'cancelled' ? ('cancelled' as const) : ('completed' as const),
        sessionId: session.facts.id,
      }
    } finally {
      running.delete(job.id)
      job.lastRun = new Date().toISOString()
      schedules.changed()
    }
  }

  /** Looks at the clock at each full second. */
  function watchClock() {
    const now = new Date()
    for (const job of schedules.value.jobs) {
      const cron = !job.paused && job.workingDir && !running.has(job.id) && parseCron(job.cron)
      if (cron && isDue(cron, now)) run(job).catch(() => {})
    }
    setTimeout(watchClock, 1000 - (Date.now() % 1000)).unref()
  }
  setTimeout(watchClock, 1000 - (Date.now() % 1000)).unref()

  return {
    '_marlo/unstable/schedules/list': () => ({ jobs: schedules.value.jobs.map(toJob) }),
    '_marlo/unstable/schedules/create': ({ id, recipe, cron, working_dir }) => {
      if (!id.trim()) throw refused('A schedule needs a name.')
      if (schedules.value.jobs.some((job) => job.id === id)) throw refused(`There is a schedule “${id}” already.`)
      return { job: toJob(saveSchedule(world, { id, recipe, cron, workingDir: fullPath(working_dir) })) }
    },
    '_marlo/unstable/schedules/update': ({ scheduleId, cron, workingDir }) => {
      change(scheduleId, { cron: checkCron(cron), ...(workingDir && { workingDir: fullPath(workingDir) }) })
      return { job: toJob(findSchedule(world, scheduleId)) }
    },
    '_marlo/unstable/schedules/delete': ({ scheduleId }) => removeSchedule(world, scheduleId),
    '_marlo/unstable/schedules/pause': ({ scheduleId }) => change(scheduleId, { paused: true }),
    '_marlo/unstable/schedules/unpause': ({ scheduleId }) => change(scheduleId, { paused: false }),
    '_marlo/unstable/schedules/run-now': ({ scheduleId }) => run(findSchedule(world, scheduleId)),
    '_marlo/unstable/schedules/sessions/list': ({ scheduleId, limit }) => ({
      sessions: world.sessions
        .list()
        .filter(({ facts }) => facts.scheduleId === scheduleId)
        .slice(0, limit)
        .map((session) => session.info()),
    }),
    '_marlo/unstable/schedules/running-job/kill': async ({ jobId }) => {
      const run = running.get(findSchedule(world, jobId).id)
      if (!run) throw refused(`“${jobId}” is not running.`)
      await turns.settle(run.session.facts.id)
      return { message: `“${jobId}” was stopped.` }
    },
    '_marlo/unstable/schedules/running-job/inspect': ({ jobId }) => {
      const run = running.get(findSchedule(world, jobId).id)
      if (!run) return { running: false }
      return {
        running: true,
        sessionId: run.session.facts.id,
        jobStartTime: run.startedAt.toISOString(),
        runningDurationSeconds: Math.floor((Date.now() - run.startedAt.getTime()) / 1000),
      }
    },
  }
}
