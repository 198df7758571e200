import { isDeepStrictEqual } from 'node:util'
import { app, BrowserWindow, type WebContents } from 'electron'
import type { CloseRunPrompt, RunningWork } from '../../shared/channels.ts'
import { backends } from '../backend/backends.ts'
import { isBenchmarkAtWork } from '../benchmark/run-state.ts'
import { handle } from '../channels.ts'
import { floatingGlance } from '../glance/floating-glance.ts'
import { mainLog } from '../log/main-log.ts'
import { bringForward } from '../reach.ts'
import { setPageReady } from '../windows/page-start.ts'
import { forgetRelaunch, relaunchRequested, requestRelaunch } from '../windows/relaunch.ts'
import { askInDialog } from './ask-in-dialog.ts'
import { askInPage, canAsk, takeQuestionBack } from './leave-question.ts'
import { QuitCoordinator, type QuitEvent } from './quit-coordinator.ts'
import { isAnyOf, type Leaving, windowsLeft, workEnding, workEndingUnseen } from './running-work.ts'
import { lookAtFormsAgain, readUnsavedForms } from './unsaved-forms.ts'

/** A quit that was agreed to comes at once, unless an update cannot be installed after all. */
const QUITS_WITHIN_MS = 10_000

/** The windows of chats, which can ask. */
const windows = new Set<BrowserWindow>()
/** Those whose close the person has agreed to. */
const agreedCloses = new WeakSet<BrowserWindow>()
let isQuitAgreed = false

export const quitCoordinator = new QuitCoordinator({ backends, log: mainLog, quit: () => app.quit() })

/** The person's answer to the question that holds a quit, for whoever sent a signal and sees the terminal. */
export const quitQuestion = { onAsked: () => {}, onKept: () => {} }

/** Whether the person lets go of what would end; null when nothing would, or when nobody can be asked. */
function ask(leaving: Leaving): Promise<boolean> | null {
  const read = readUnsavedForms(windowsLeft(leaving))
  return read ? read.then(() => askAboutAll(leaving) ?? true) : askAboutAll(leaving)
}

function askAboutAll(leaving: Leaving): Promise<boolean> | null {
  const candidates = leaving.way === 'quit' ? [BrowserWindow.getFocusedWindow(), ...windows] : [leaving.window]
  const window = candidates.find((each) => each && windows.has(each) && canAsk(each))
  if (!window) return leaving.way === 'quit' ? askWithoutPage() : null
  const work = workEnding(leaving)
  if (!isAnyOf(work)) return null

  const { runs, turns, engineSessions, benchmarks, publications, unsaved } = work
  const what = leaving.way === 'quit' ? 'Quit' : `Window ${window.id} ${leaving.way}`
  mainLog.info(
    `${what} held for the person's answer: ${runs.length} live run(s), ${turns.length + engineSessions.length} chat turn(s) in flight, ${publications.length} publication(s), ${unsaved.length} unsaved form(s)`,
    ...benchmarks.map(({ progress }) => progress),
  )
  bringForward(window)
  if (leaving.way === 'quit') quitQuestion.onAsked()
  const promptNow = () => {
    lookAtFormsAgain(windowsLeft(leaving))
    const left = workEnding(leaving)
    return isAnyOf(left) ? promptIn(window, leaving, left) : null
  }
  return askInPage(window, promptIn(window, leaving, work), promptNow).then((answer) =>
    answer === 'again' ? (ask(leaving) ?? true) : answer === 'stop',
  )
}

/** To the person, quitting is no more than closing the window where only its own answers and runs end. */
function promptIn(window: BrowserWindow, { way }: Leaving, work: RunningWork): CloseRunPrompt {
  const own = workEnding({ way: 'close', window })
  const isOwn = isDeepStrictEqual({ ...own, engineSessions: [], benchmarks: [], publications: [] }, work)
  return { way: way === 'quit' && isOwn ? 'close' : way, ...work }
}

/** Whether Vesk has a reason to go on that needs no window. */
const isAtWorkUnseen = () => backends.liveLocal() !== null || isBenchmarkAtWork()

function askWithoutPage(): Promise<boolean> | null {
  if (!isAtWorkUnseen()) return null
  return workEndingUnseen().then(async (work) => {
    if (!isAnyOf(work)) return true
    quitQuestion.onAsked()
    // What it asks about may be over by then.
    return (await askInDialog(work, isOverUnseen)) || (windows.size === 0 && !isAtWorkUnseen())
  })
}

/** An engine that does not answer may still be at work, and so may somebody who has opened a window meanwhile. */
const isOverUnseen = () =>
  workEndingUnseen((found) => found).then(
    (work) => !isAnyOf(work) && ![...windows].some(canAsk),
    () => false,
  )

function agreeToQuit(): void {
  isQuitAgreed = true
  setTimeout(() => {
    if (quitCoordinator.isQuitting) return
    isQuitAgreed = false
    for (const window of windows) takeQuestionBack(window)
  }, QUITS_WITHIN_MS).unref()
}

/** Goes on once nothing keeps Vesk from quitting, for what has to begin before the quit itself. */
export async function whenMayQuit(go: () => void): Promise<void> {
  if (!((await ask({ way: 'quit' })) ?? true)) return
  agreeToQuit()
  go()
}

/** A quit that nobody is asked about: the system goes down. */
export function quitUnasked(): void {
  agreeToQuit()
  app.quit()
}

let newest: Promise<boolean> | null = null

/** Holds a quit over which the person has yet to be asked. */
export function holdQuitToAsk(event: QuitEvent): boolean {
  if (isQuitAgreed || quitCoordinator.isQuitting) return false
  const answer = ask({ way: 'quit' })
  if (!answer) return false
  event.preventDefault()
  // An earlier attempt may have come further.
  floatingGlance.controller?.resumeAfterRefusedQuit()
  const quitAgain = relaunchRequested() ? requestRelaunch : () => app.quit()
  forgetRelaunch()
  newest = answer
  void answer.then((isAgreed) => {
    if (!isAgreed) {
      if (newest === answer) quitQuestion.onKept()
      return
    }
    agreeToQuit()
    quitAgain()
  })
  return true
}

export function guardWindowClose(window: BrowserWindow): void {
  const { id } = window
  windows.add(window)
  window.on('close', (event) => {
    const isFree = agreedCloses.delete(window) || isQuitAgreed || quitCoordinator.isQuitting
    const answer = isFree ? null : ask({ way: 'close', window })
    if (!answer) {
      mainLog.info(`Window ${id} closing`)
      return
    }
    event.preventDefault()
    void answer.then((isAgreed) => {
      if (!isAgreed || window.isDestroyed()) return
      agreedCloses.add(window)
      const { benchmarks, publications } = workEnding({ way: 'close', window })
      // Vesk ends with this window, and has asked for both, unless its page could not.
      if (benchmarks.length + publications.length > 0 && canAsk(window)) agreeToQuit()
      window.close()
    })
  })
  // A page may not keep its window open by itself, nor may one that it embeds: that would end a quit unnoticed.
  window.webContents.on('will-prevent-unload', (event) => event.preventDefault())
  window.once('closed', () => windows.delete(window))
}

/** Loads a page anew, unless the person keeps what runs there. */
export async function reloadPage(page: WebContents, { ignoreCache = false } = {}): Promise<boolean> {
  const window = BrowserWindow.fromWebContents(page)
  if (window && !((await ask({ way: 'reload', window })) ?? true)) return false
  if (page.isDestroyed()) return false
  if (window) setPageReady(window.id, false)
  if (ignoreCache) page.reloadIgnoringCache()
  else page.reload()
  return true
}

export const registerReloadChannel = (): void => handle('reload-app', ({ sender }) => reloadPage(sender))
