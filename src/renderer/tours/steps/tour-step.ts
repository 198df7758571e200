import type { MessageDescriptor } from '../../../i18n/define-messages.ts'
import type { TourId } from '../../../shared/tour-catalog.ts'
import type { TourFact } from './tour-facts.ts'

/**
 * Names an element of a page: by a word of its `data-tour`, or, behind "testid:", by its `data-testid`. An element that
 * is not displayed does not count.
 */
export type AnchorRef = string

export interface StepWords {
  title: MessageDescriptor
  text: MessageDescriptor
}

/** A link in the bubble to a page about one feature. */
export interface FeatureTile {
  /** The page's name on the maker's website. */
  slug: string
  label: MessageDescriptor
  line: MessageDescriptor
  /** It says nothing by itself. */
  isOnlyLink?: true
  /** It is left out where this does not hold. */
  needs?: TourFact
  /** It is there only where this does not hold. */
  without?: TourFact
}

/** A way out of a step that waits for what cannot come here. */
interface TourStuckExit {
  /** It is offered while the step stands at one of these. */
  when: AnchorRef[]
  /** The tour that follows, and where it begins. */
  then?: TourId
  thenStep?: string
  /** "Done", unless a tour follows. */
  label?: MessageDescriptor
}

export interface TourStep extends StepWords {
  /** Unique within its tour. It is stored as the place to go on from. */
  id: string
  /** The first that is in the page is what the step points at. None: the bubble stands in the middle of the window. */
  anchors: AnchorRef[]
  /** The words while it points at one of these instead. */
  wordsBy?: Record<AnchorRef, StepWords>
  /** The tour goes to this address for the step: a path, and the options that it must have. */
  route?: string
  /** The step is left out of a tour that begins without it. */
  requires?: AnchorRef
  /** The step is left out where this does not hold. */
  needs?: TourFact
  /** The step is there only where this does not hold. */
  without?: TourFact
  /** The person acts, and the tour goes on by itself when this appears. */
  waitFor?: AnchorRef
  /** When this is there, the tour skips to the first step that is about something else. */
  doneWhen?: AnchorRef
  /** The tour goes back a step when this has gone. */
  backWhenGone?: AnchorRef
  /** Offers to do the step for the person, by which this appears. */
  doItForMe?: AnchorRef
  stuck?: TourStuckExit
  features?: FeatureTile[]
  wide?: true
  /** Not counted in "Step 2 of 7". */
  subStep?: true
  /** On what is taller than this, in pixels, only its head is ringed. */
  headPx?: number
  /** Needs the provider that is made up for practice. */
  practice?: true
  /** Needs the made-up row in the list of models. */
  practiceModel?: true
  /** The last of the first steps: what was made up for practice goes. A real provider is offered, or a chat comes next. */
  final?: 'provider' | 'chat'
}

export type TourSteps = Partial<Record<TourId, TourStep[]>>
