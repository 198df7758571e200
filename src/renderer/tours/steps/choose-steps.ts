import type { TourFact } from './tour-facts.ts'
import type { AnchorRef, StepWords, TourStep } from './tour-step.ts'

/* Which steps of a tour a person gets, and in what order, by what the page has at the moment. */

type IsPresent = (anchor: AnchorRef) => boolean

/** A step of a tour that runs, with what it pointed at when the tour began. */
export interface KeptStep extends TourStep {
  anchor?: AnchorRef
}

/** Whether a step, or a link in it, has its place where these do not hold. */
const isFor = ({ needs, without }: Pick<TourStep, 'needs' | 'without'>, missing: ReadonlySet<TourFact>) =>
  !(needs && missing.has(needs)) && !(without && !missing.has(without))

const firstPresentAnchor = ({ anchors }: TourStep, isPresent: IsPresent): AnchorRef | undefined =>
  anchors.find(isPresent)

/**
 * Leaves out the steps whose anchors are not there, unless the tour itself will bring them up, or the person will, in a
 * step before that waits for them.
 */
export function filterTourSteps(
  isPresent: IsPresent,
  steps: TourStep[],
  missing: ReadonlySet<TourFact> = new Set(),
): KeptStep[] {
  const kept: KeptStep[] = []
  for (const step of steps) {
    if (step.requires && !isPresent(step.requires)) continue
    if (!isFor(step, missing)) continue
    const anchor = firstPresentAnchor(step, isPresent)
    const comes = step.anchors.length === 0 || step.route || step.waitFor || step.backWhenGone
    const mayCome = kept.some(({ waitFor }) => waitFor && !isPresent(waitFor))
    if (anchor || comes || mayCome)
      kept.push({ ...step, anchor, features: step.features?.filter((tile) => isFor(tile, missing)) })
  }
  return kept
}

/** Nobody is led by the hand only to hear what cannot be had here. */
export const hasMoreThanRefusals = (steps: TourStep[]) => steps.some(({ without, waitFor }) => !without && !waitFor)

const dependsOnWhatIsGone = ({ backWhenGone, anchors }: TourStep) =>
  backWhenGone !== undefined || anchors.includes('practice-node')

/** Where to go on with a tour that stopped: before steps whose dialog or practice data has gone. */
export function resumeStartIndex(steps: TourStep[], stepId: string | undefined): number {
  if (stepId === undefined) return 0
  const found = steps.findIndex(({ id }) => id === stepId)
  let index = found < 0 ? Math.min(1, steps.length - 1) : found
  while (index > 0 && dependsOnWhatIsGone(steps[index]!)) index--
  return Math.max(0, index)
}

/** A tour that opens beside its subject passes over the steps that lead there. */
export function surfaceStartIndex(steps: TourStep[], isPresent: IsPresent): number {
  const index = steps.findIndex(({ waitFor }) => !waitFor || !isPresent(waitFor))
  return index < 0 ? Math.max(0, steps.length - 1) : index
}

/** Beyond the practice part, or beyond the end. */
export function nextNonPracticeStep(steps: TourStep[], index: number): number {
  const next = steps.findIndex(({ practice }, at) => at > index && !practice)
  return next < 0 ? steps.length : next
}

/** The next step that is about something else than making `goal` appear. */
export function nextStepPastGoal(steps: TourStep[], index: number, goal: AnchorRef): number {
  const next = steps.findIndex((step, at) => at > index && step.doneWhen !== goal && step.waitFor !== goal)
  return next < 0 ? steps.length : next
}

/** "Step `index` of `count`", in which steps that were passed over do not count. */
export function tourStepCount(steps: TourStep[], index: number, skipped: ReadonlySet<number>) {
  const counts = steps.map(({ subStep }, at) => !subStep && !skipped.has(at))
  const total = Math.max(1, counts.filter(Boolean).length)
  const shown = counts.slice(0, index + 1).filter(Boolean).length
  return { index: Math.min(total, Math.max(1, shown)), count: total }
}

/** A step's words follow what it points at. */
export const tourStepWords = (step: KeptStep, found: AnchorRef | undefined): StepWords =>
  step.wordsBy?.[found ?? step.anchor ?? ''] ?? step
