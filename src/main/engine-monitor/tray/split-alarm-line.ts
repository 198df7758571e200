import { redactRelayTokens } from '../../../shared/engine-status/redact-relay-tokens.ts'
import type { SplitAlarm } from '../../../shared/engine-status/split-report.ts'

const SPLIT_ALARM_TITLES: Record<string, string> = {
  startFailed: 'The split did not start',
  localNetworkBlocked: 'macOS blocked the local network',
  rankDied: 'A Mac in the split stopped',
  rankFrozen: 'A Mac in the split stopped answering',
  hang: 'The split stopped answering',
  streamWithoutDone: 'An answer ended before it finished',
  breakerOpen: 'The split kept failing, so Vesk stopped restarting it',
  watchdogCritical: 'Memory ran too low',
  runnerUpdateFailed: 'Updating the split’s software failed',
  restart: 'The split restarted',
  linkRepaired: 'Vesk repaired the Thunderbolt link',
  watchdogWarn: 'Memory is getting low',
  watchdogBlind: 'Vesk could not read a Mac’s memory',
  admissionClosed: 'New requests wait: a Mac’s memory is low',
  orphanReclaimed: 'Vesk cleared a split left from before',
  compactionSkipped: 'Vesk could not make room',
}

const CHECK_NAMES =
  '(?:reachable|foreignEngines|memory|modelManifest|model|python|tbIpv4|ping|rdmaGid|portRange|ports|runnerEnv|runner|plan|localNetworkPermission|linkRepair|loadLock)'

/**
 * Removes the names of the supervisor's steps and checks from a message, because a row of the tray's menu has no room
 * for them.
 */
const stripCheckNames = (message: string) =>
  message
    .replace(/^(?:restart )?(?:refused by )?preflight(?: refused the start)?: /, '')
    .replace(new RegExp(`(^|; )${CHECK_NAMES}: `, 'g'), '$1')
    .replace(new RegExp(`(^|; )([^:;]+) ${CHECK_NAMES}: `, 'g'), '$1$2: ')

export const splitAlarmLine = ({ kind, node, message }: SplitAlarm) =>
  `Last: ${SPLIT_ALARM_TITLES[kind] ?? kind}${node ? ` on ${node}` : ''} — ${stripCheckNames(redactRelayTokens(message))}`
