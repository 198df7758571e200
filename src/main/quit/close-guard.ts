import { app, BrowserWindow } from 'electron'
import { backends, windowBackendSurvivesClose } from '../backend/backends.ts'
import { receive } from '../channels.ts'
import { floatingGlance } from '../glance/floating-glance.ts'
import { mainLog } from '../log/main-log.ts'
import { isWindowAlive, sendToWindow, windowOf } from '../reach.ts'
import { liveSwarmRunsOfWindow, windowHoldsLiveSwarmRun } from '../swarm/swarm-runs.ts'
import { forgetRelaunch } from '../windows/relaunch.ts'
import { QuitCoordinator } from './quit-coordinator.ts'
import { turnsOfPage } from './turns-in-flight.ts'

interface CloseSituation {
  confirmed: boolean
  ownerSurvivesClose?: boolean
  windowHoldsLiveRun: boolean
  windowHoldsLiveTurn: boolean
  rendererCanAnswer: boolean
}

/** Whether a window closes at once, or its page asks the person first because work would end with it. */
function closeDecision(situation: CloseSituation): 'pass' | 'ask' {
  const {
    confirmed,
    ownerSurvivesClose = false,
    windowHoldsLiveRun,
    windowHoldsLiveTurn,
    rendererCanAnswer,
  } = situation
  const endsWork = (windowHoldsLiveRun || windowHoldsLiveTurn) && !ownerSurvivesClose
  return endsWork && rendererCanAnswer && !confirmed ? 'ask' : 'pass'
}

/** Windows whose close the person confirmed. Each confirmation serves one attempt. */
class CloseConfirmations {
  private readonly ids = new Set<number>()

  confirm(windowId: number): void {
    this.ids.add(windowId)
  }

  take(windowId: number): boolean {
    return this.ids.delete(windowId)
  }

  has(windowId: number): boolean {
    return this.ids.has(windowId)
  }

  forget(windowId: number): void {
    this.ids.delete(windowId)
  }
}

const confirmations = new CloseConfirmations()

export const quitCoordinator = new QuitCoordinator({
  backends,
  log: mainLog,
  quit: () => app.quit(),
  anyCloseWouldAsk: () => anyCloseWouldAsk(),
})

function windowCloseDecision(window: BrowserWindow, confirmed: boolean): 'pass' | 'ask' {
  const rendererCanAnswer = isWindowAlive(window) && !window.webContents.isCrashed()
  return closeDecision({
    confirmed: confirmed || quitCoordinator.isFinal,
    ownerSurvivesClose: !quitCoordinator.isQuitting && windowBackendSurvivesClose(window),
    windowHoldsLiveRun: rendererCanAnswer && windowHoldsLiveSwarmRun(window),
    windowHoldsLiveTurn: rendererCanAnswer && turnsOfPage(window.webContents).length > 0,
    rendererCanAnswer,
  })
}

export const anyCloseWouldAsk = (): boolean =>
  BrowserWindow.getAllWindows().some((window) => windowCloseDecision(window, confirmations.has(window.id)) === 'ask')

export function guardWindowClose(window: BrowserWindow): void {
  const { id } = window
  window.on('close', (event) => {
    if (windowCloseDecision(window, confirmations.take(id)) === 'pass') {
      mainLog.info(`Window ${id} closing`)
      return
    }
    event.preventDefault()
    floatingGlance.controller?.resumeAfterRefusedQuit()
    quitCoordinator.quitRefused()
    forgetRelaunch()
    const prompt = { runs: liveSwarmRunsOfWindow(window), turns: turnsOfPage(window.webContents) }
    mainLog.info(
      `Window ${id} close held for the person's answer: ${prompt.runs.length} live run(s), ${prompt.turns.length} chat turn(s) in flight`,
    )
    sendToWindow(window, 'confirm-close-run', prompt)
  })
  // A page may not keep its window open by itself, nor may one that it embeds: that would end a quit unnoticed.
  window.webContents.on('will-prevent-unload', (event) => event.preventDefault())
  window.once('closed', () => confirmations.forget(id))
}

export function registerCloseReplyChannel(): void {
  receive('confirm-close-run-reply', (event, close) => {
    const window = windowOf(event)
    if (close !== true || !isWindowAlive(window)) return
    confirmations.confirm(window.id)
    window.close()
  })
}
