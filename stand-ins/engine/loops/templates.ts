import { listStepSlots } from '../../../src/shared/loops/loop-steps.ts'
import type { LoopTemplate } from '../../../src/shared/protocol/loops.ts'

const QUALITY = `1. Read {state_file}; {last_next_step}.
2. Look at how {working_dir} really is: run the tests, the build and the linter, and use what you can. Do not trust notes that are older than the code.
3. Write down what is broken, missing or awkward. Pick the one thing that matters most to whoever uses this, and that fits into one tick.
4. Fix its cause, not its sign. Leave everything else as it is.
5. Prove it: {check}. If the proof fails, mend that before anything else, or take the change back.
6. Rewrite {state_file}: what is done and how it was proved, what you found and left, and the one next step.`

const UNTIL_CHECK = `1. Read {state_file}; {last_next_step}.
2. Run {check} and read its first failure to the end.
3. Find the cause of that failure. Change as little as removes it. Never weaken, skip or delete the check, or what it checks.
4. Run the check again. If another failure comes up, go on with that one while it is small; otherwise leave it to the next tick.
5. Rewrite {state_file}: what failed and why, what you changed, what you tried in vain, and the next step.
Report the goal as done only when the check has passed in this tick.`

const WATCH = `1. Read {state_file}: it says what you saw last time.
2. Look again at what the goal names, and compare.
3. If nothing has changed, say so in one sentence, touch nothing, and end the tick.
4. If something has changed, do what the goal asks for, and no more.
5. Rewrite {state_file} when there is something new: the time, what you saw, and what you did about it.`

const template = (
  id: LoopTemplate['id'],
  name: string,
  description: string,
  steps: string,
  suggestedCadence: LoopTemplate['suggestedCadence'],
): LoopTemplate => ({
  id,
  name,
  description,
  steps,
  slots: listStepSlots(steps),
  suggestedCadence,
  needsCheck: id === 'until_check',
})

export const loopTemplates: LoopTemplate[] = [
  template(
    'quality',
    'Software quality loop',
    'Discover what’s broken, pick the one thing that matters most, fix it, prove it with a check. Repeat.',
    QUALITY,
    { kind: 'every', every: '10m' },
  ),
  template(
    'until_check',
    'Until a check passes',
    'Keep working until a command you name succeeds — tests, a build, a lint.',
    UNTIL_CHECK,
    { kind: 'back_to_back' },
  ),
  template(
    'watch',
    'Watch and act',
    'Look at something on a schedule and act when it changes — a build, a deploy, a folder.',
    WATCH,
    { kind: 'every', every: '10m' },
  ),
  template('blank', 'Blank', 'Your goal, your steps.', '', { kind: 'self_paced' }),
]
