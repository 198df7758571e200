import type { TourMark, TourMarks } from '../../../shared/settings.ts'
import { settingRefusal } from '../../../shared/settings-rules.ts'
import type { TourId } from '../../../shared/tour-catalog.ts'
import { onAppEvent } from '../../engine/app-event.ts'
import type { NavigationContextValue } from '../../foundation/kit/navigation-frame.ts'
import { isWriting } from '../../foundation/navigation/gone-on.ts'
import { shownTourSurfaces } from '../../foundation/tours/tour-surface.ts'
import { createStore } from '../../stores/create-store.ts'
import { detectBuildSurface, isDialogOpen, isMenuOpen } from '../anchors.ts'
import { changeTourMarks, type ReadMarks, readTourMarks, UNREADABLE } from '../marks/marks-store.ts'
import { isTourLockedElsewhere, tourLockedElsewhereFor } from '../marks/tour-lock.ts'
import { interruptOpenTours, markTourOffered, tourMarkOf, withTourMark } from '../marks/tour-marks.ts'
import { dialogTours, tourNudgeHomes } from '../openings.ts'
import type { BeginOptions, TourPlayer } from '../player/tour-player.ts'
import { decideTourStart, nextTourToStart, type TourCandidate } from './decide-tour-start.ts'
import { matchTourRoute, nextTourNudge, type Place, placeOf, type TourOffer, tourRouteKey } from './tour-routes.ts'

/** The window that the tours lead through. */
export interface TourWindow {
  place: Place
  navigate: (path: string) => void
  navigation: NavigationContextValue | null
  /** A turn runs, something waits for the person, or nobody knows yet. */
  isBusy: () => boolean
  /** How many questions wait for the person. */
  questions: () => number
}

/** Why a tour stopped before its end: Vesk closed, or the person started another. */
type Interruption = 'closed' | TourId

export interface TourInvitation extends TourOffer {
  reason?: Interruption
}

const SURFACE_DELAY_MS = 500
const PAGE_DELAY_MS = 1_200
const LOOK_FOR_BUILD_MS = 1_000
const LONGEST_CHECK_MS = 10_000

/** A tour would take the letters of somebody who writes, and the menu that they opened. */
const isAtWork = () => isWriting() || isMenuOpen()

/** These wait for the next launch of Vesk. */
const pausedInThisLaunch = new Set<TourId>()

/**
 * Decides which tour begins when. It is there from the start of a window, and does nothing once the person has seen
 * all tours. What shows them, the player, is loaded with the first that begins.
 */
export class TourStarts {
  readonly player = createStore<TourPlayer | undefined>(undefined)
  /** A stopped tour that the person may go on with. */
  readonly invitation = createStore<TourInvitation | undefined>(undefined)
  readonly interruptions = new Map<TourId, Interruption>()

  private marks: ReadMarks | 'loading' = 'loading'
  private isChecked = false
  private whenChecked = () => {}
  private readonly checked = new Promise<void>((done) => {
    this.whenChecked = done
  })
  /** The start that is under way, if any: the newest wins. */
  private starting?: object
  private isGone = false
  /** Regions with a tour of their own that came into the page, the oldest first. */
  private surfaces: TourId[] = []
  /** No tour of a page begins by itself while the window is at the place with this key. */
  private quietRoute?: string
  /** The window is being led there, and has not arrived. */
  private isUnderWay = false
  /** No tour at all begins by itself while the window is at this path. */
  private quietPath?: string
  private startTimer?: ReturnType<typeof setTimeout>
  private checkTimer?: ReturnType<typeof setTimeout>

  constructor(public window: TourWindow) {}

  /** Answers the function that ends it. */
  open(): () => void {
    this.isGone = false
    this.surfaces = shownTourSurfaces()
    const leave = () => this.player.get()?.leave()
    window.addEventListener('pagehide', leave)
    const endings = [
      onAppEvent('vesk-tour-start', ({ tour, resumeStep, handover }) =>
        this.startByHand(tour, { resumeStep, isHandover: handover }),
      ),
      onAppEvent('vesk-tour-surface', ({ tour, mounted }) => this.hearOfSurface(tour, mounted)),
      onAppEvent('vesk-tours-changed', (marks) => this.takeMarks(marks)),
    ]
    void readTourMarks().then((marks) => this.marks === 'loading' && this.takeMarks(marks))
    void this.checkLaunch()
    return () => {
      this.isGone = true
      for (const end of endings) end()
      clearTimeout(this.startTimer)
      clearTimeout(this.checkTimer)
      window.removeEventListener('pagehide', leave)
      leave()
    }
  }

  /** The window has moved, or can be moved in another way. */
  follow(window: TourWindow) {
    const before = this.window.place
    this.window = window
    const { path, query } = window.place
    if (before.path === path && before.query === query) return
    this.isUnderWay = false
    if (path !== this.quietPath) this.quietPath = undefined
    const key = tourRouteKey(window.place)
    if (key !== this.quietRoute) this.quietRoute = this.quietPath === undefined ? undefined : key
    const offered = this.invitation.get()
    if (offered && !matchTourRoute(window.place, tourNudgeHomes[offered.tour]!)) this.invitation.set(undefined)
    if (before.path !== path) this.player.get()?.followPath()
    this.reconsider()
  }

  private takeMarks(marks: ReadMarks) {
    if (this.isGone) return
    this.marks = marks
    this.reconsider()
  }

  markOf = (tour: TourId): TourMark | undefined => tourMarkOf(this.knownMarks(), tour)

  private knownMarks = (): TourMarks | undefined =>
    this.marks === 'loading' || this.marks === UNREADABLE ? undefined : this.marks

  setMark(tour: TourId, mark: TourMark | undefined) {
    if (this.marks !== UNREADABLE) this.marks = withTourMark(this.knownMarks(), tour, mark)
    void changeTourMarks((stored) => withTourMark(stored, tour, mark)).catch(() => {})
  }

  // What the last launch left

  private async checkLaunch() {
    const heldFor = tourLockedElsewhereFor()
    const isShowingHere = this.starting || this.player.get()?.isOpen
    // The other window may be one that has ended: then its claim lapses, and what it left can be put away.
    if (heldFor > 0 || isShowingHere)
      this.checkTimer = setTimeout(() => void this.checkLaunch(), heldFor || LONGEST_CHECK_MS)
    else await this.tidyUp().catch(() => {})
    if (this.isGone || this.isChecked) return
    this.isChecked = true
    this.whenChecked()
    this.reconsider()
  }

  private async tidyUp() {
    const ledger = await window.desktopBridge.getSetting('veskTourPractice')
    if (ledger && !settingRefusal('veskTourPractice', ledger)) {
      const { practiceSetup } = await import('../practice/practice-setup.ts')
      await practiceSetup.clean()
    }
    await changeTourMarks((stored) => {
      for (const [tour, { status }] of Object.entries(stored?.tours ?? {}))
        if (status === 'open') this.interruptions.set(tour as TourId, 'closed')
      return interruptOpenTours(stored)
    })
  }

  // Tours that begin by themselves

  /** Nothing shows or is about to, and the window is not on its way home. */
  private isFree = () =>
    !this.isGone &&
    !this.starting &&
    !this.player.get()?.isOpen &&
    !this.invitation.get() &&
    (this.quietPath === undefined || this.quietPath === this.window.place.path)

  /** Looks anew whether a tour is due. Whatever may have changed that calls it. */
  reconsider = () => {
    clearTimeout(this.startTimer)
    if (this.marks === 'loading' || !this.isChecked || !this.isFree()) return
    if (nextTourNudge(this.knownMarks(), this.window.place)) this.invite()
    const due = this.tourDue(this.marks)
    if (due && due.decision.kind !== 'wait' && !pausedInThisLaunch.has(due.tour))
      this.startTimer = setTimeout(
        () => void this.startByItself(due.tour),
        due.isSurface ? SURFACE_DELAY_MS : PAGE_DELAY_MS,
      )
    else if (!due && this.mayBuildTourCome(this.marks)) this.startTimer = setTimeout(this.reconsider, LOOK_FOR_BUILD_MS)
  }

  /** A chat tells in its composer whether it builds software, and that is drawn some time after the address. */
  private mayBuildTourCome = (marks: ReadMarks) =>
    this.window.place.path === '/pair' && decideTourStart('build', marks, () => false).kind !== 'never'

  private tourDue(marks: ReadMarks): TourCandidate | undefined {
    const { place, isBusy } = this.window
    const { quietRoute, surfaces } = this
    return nextTourToStart(marks, { place, isBusy, quietRoute, surfaces, detectBuildSurface })
  }

  /** The tour that can begin at this moment. A dialog is answered first, unless the tour is its own. */
  private tourReady(marks: ReadMarks): TourCandidate | undefined {
    const due = isAtWork() ? undefined : this.tourDue(marks)
    if (due && due.decision.kind !== 'wait' && (dialogTours.has(due.tour) || !isDialogOpen())) return due
  }

  private async startByItself(tour: TourId) {
    if (isAtWork()) return this.reconsider()
    const marks = await readTourMarks()
    if (marks === UNREADABLE || !this.isFree() || isTourLockedElsewhere()) return
    const ready = this.tourReady(marks)
    if (ready?.tour !== tour) return this.takeMarks(marks)
    this.marks = marks
    const { decision, isSurface } = ready
    await this.begin(tour, {
      isStillDue: () => this.tourReady(marks)?.tour === tour,
      ...(decision.kind === 'resume' ? { resumeStep: decision.step, isQuiet: true } : { isSurface }),
    })
  }

  private hearOfSurface(tour: TourId, isThere: boolean) {
    this.surfaces = this.surfaces.filter((known) => known !== tour)
    if (isThere && !this.player.get()?.isOpen && this.window.place.path !== this.quietPath) this.surfaces.push(tour)
    this.reconsider()
  }

  // Tours that the person starts

  startByHand(tour: TourId, options: BeginOptions = {}) {
    const mine = {}
    this.starting = mine
    this.player.get()?.giveWayTo(tour)
    this.invitation.set(undefined)
    const checked = Promise.race([this.checked, new Promise((done) => setTimeout(done, LONGEST_CHECK_MS))])
    void checked.then(() => {
      if (this.starting === mine) void this.begin(tour, { ...options, isByHand: true })
    })
  }

  acceptInvitation() {
    const invitation = this.invitation.get()
    if (!invitation) return
    this.invitation.set(undefined)
    void this.begin(invitation.tour, { resumeStep: invitation.step })
  }

  declineInvitation() {
    this.invitation.set(undefined)
    this.reconsider()
  }

  /** Offers a stopped tour on the page where it can go on: once, in whichever window that is. */
  private invite() {
    if (isTourLockedElsewhere()) return
    const offered = changeTourMarks((stored) => {
      const { place } = this.window
      const offer = this.isFree() && nextTourNudge(stored, place)
      if (!offer) return
      this.quietRoute = tourRouteKey(place)
      this.invitation.set({ ...offer, reason: this.interruptions.get(offer.tour) })
      const next = markTourOffered(stored, offer.tour)
      this.marks = next
      return next
    })
    void offered.catch(() => {})
  }

  // What the player tells

  private async begin(tour: TourId, options: BeginOptions) {
    const mine = {}
    this.starting = mine
    try {
      if (!this.player.get()) {
        const { TourPlayer } = await import('../player/tour-player.ts')
        if (!this.player.get()) this.player.set(new TourPlayer(this))
      }
      if (this.starting === mine) await this.player.get()!.begin(tour, options)
    } finally {
      if (this.starting === mine) this.starting = undefined
      this.reconsider()
    }
  }

  /** No tour of a page begins where this window is about to be. */
  keepQuietAt(routeKey: string) {
    this.quietRoute = routeKey
    this.isUnderWay = true
  }

  /** A tour shows: what came into the page before it does not count any more. */
  hasBegun() {
    this.surfaces = []
    this.invitation.set(undefined)
  }

  hasClosed() {
    if (!this.isUnderWay) this.quietRoute = tourRouteKey(this.window.place)
    this.reconsider()
  }

  waitForNextLaunch = (tour: TourId) => void pausedInThisLaunch.add(tour)

  /** The person has had enough for now. */
  leaveInPeaceAt(route: string) {
    this.quietPath = placeOf(route).path
    this.surfaces = []
    this.window.navigate(route)
  }
}
