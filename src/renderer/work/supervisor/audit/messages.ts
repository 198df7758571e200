import { defineMessages } from 'react-intl'

export const auditMessages = {
  ...defineMessages({
    title: { id: 'supervisor.audit.title', defaultMessage: 'Audit' },
    subtitle: {
      id: 'supervisor.audit.subtitle',
      defaultMessage:
        'Denials, overrides, guard errors, steers, take-overs and your own acts, from the append-only chain.',
    },
    refresh: { id: 'supervisor.audit.refresh', defaultMessage: 'Refresh' },
    aria: { id: 'supervisor.audit.aria', defaultMessage: 'Which entries' },
    'class.all': { id: 'supervisor.audit.class.all', defaultMessage: 'All' },
    empty: { id: 'supervisor.audit.empty', defaultMessage: 'Nothing in this class yet' },
    wake: { id: 'supervisor.audit.wake', defaultMessage: 'woke the Dovuziva' },
    details: { id: 'supervisor.audit.details', defaultMessage: 'Details' },
    'value.aCall': { id: 'supervisor.audit.value.aCall', defaultMessage: 'a call' },
    'value.aRule': { id: 'supervisor.audit.value.aRule', defaultMessage: 'a rule' },
    'value.aModel': { id: 'supervisor.audit.value.aModel', defaultMessage: 'a model' },
    'value.something': { id: 'supervisor.audit.value.something', defaultMessage: 'something' },
    'value.default': { id: 'supervisor.audit.value.default', defaultMessage: 'the default' },
    'value.on': { id: 'supervisor.audit.value.on', defaultMessage: 'on' },
    'value.off': { id: 'supervisor.audit.value.off', defaultMessage: 'off' },
    'scope.permanent': { id: 'supervisor.audit.scope.permanent', defaultMessage: 'permanent' },
    'line.barrierFailed': { id: 'supervisor.audit.line.barrierFailed', defaultMessage: 'The write barrier failed' },
    'line.stopSent': { id: 'supervisor.audit.line.stopSent', defaultMessage: 'Stopped the session' },
    'line.takeoverRequested': {
      id: 'supervisor.audit.line.takeoverRequested',
      defaultMessage: 'Asked for a take-over',
    },
    'line.takeoverGranted': { id: 'supervisor.audit.line.takeoverGranted', defaultMessage: 'Granted a take-over' },
    'line.takeoverRefused': { id: 'supervisor.audit.line.takeoverRefused', defaultMessage: 'Refused a take-over' },
    'line.takeoverEnded': { id: 'supervisor.audit.line.takeoverEnded', defaultMessage: 'The take-over ended' },
    'class.denial': { id: 'supervisor.audit.class.denial', defaultMessage: 'Denials' },
    'class.override': { id: 'supervisor.audit.class.override', defaultMessage: 'Overrides' },
    'class.guard': { id: 'supervisor.audit.class.guard', defaultMessage: 'Guard errors' },
    'class.steer': { id: 'supervisor.audit.class.steer', defaultMessage: 'Steers' },
    'class.takeover': { id: 'supervisor.audit.class.takeover', defaultMessage: 'Take-overs' },
    'class.person': { id: 'supervisor.audit.class.person', defaultMessage: 'Your acts' },
  }),
  ...defineMessages<{
    chainOk: { n: number }
    chainBroken: { seq: number | string; problem: string }
    loadFailed: { error: string }
    byActor: { who: string }
    'scope.until': { when: string }
    'scope.while': { condition: string }
    'line.leverSet': { lever: string; old: string; value: string }
    'line.leverRefused': { lever: string }
    'line.ruleSaved': { id: string; scope: string }
    'line.ruleProposed': { id: string }
    'line.ruleRefused': { id: string; verb: string }
    'line.policyDenied': { tool: string; rule: string }
    'line.startRefused': { model: string }
    'line.jobRefused': { what: string }
    'line.extensionRefused': { extension: string }
    'line.ridedStopRefused': { detector: string }
    'line.overrideUsed': { what: string }
    'line.guardError': { tools: number }
    'line.tamperDetected': { what: string }
    'line.compactionStalled': { why: string; seconds: number }
    'line.steerSent': { text: string }
    'line.nudgeSent': { text: string }
    'line.promptSent': { chars: number }
    'line.unknown': { kind: string }
  }>({
    chainOk: { id: 'supervisor.audit.chainOk', defaultMessage: 'Chain verified: {n} entries, none changed' },
    chainBroken: { id: 'supervisor.audit.chainBroken', defaultMessage: 'Chain broken at entry {seq}: {problem}' },
    loadFailed: { id: 'supervisor.audit.loadFailed', defaultMessage: 'The engine did not answer: {error}' },
    byActor: { id: 'supervisor.audit.byActor', defaultMessage: 'by {who}' },
    'scope.until': { id: 'supervisor.audit.scope.until', defaultMessage: 'until {when}' },
    'scope.while': { id: 'supervisor.audit.scope.while', defaultMessage: 'while {condition}' },
    'line.leverSet': {
      id: 'supervisor.audit.line.leverSet',
      defaultMessage: 'Set {lever} from {old} to {value}, applies from the next launch',
    },
    'line.leverRefused': { id: 'supervisor.audit.line.leverRefused', defaultMessage: 'Refused a value for {lever}' },
    'line.ruleSaved': { id: 'supervisor.audit.line.ruleSaved', defaultMessage: 'Saved rule {id}, {scope}' },
    'line.ruleProposed': { id: 'supervisor.audit.line.ruleProposed', defaultMessage: 'Proposed rule {id}' },
    'line.ruleRefused': { id: 'supervisor.audit.line.ruleRefused', defaultMessage: 'Refused rule {id} ({verb})' },
    'line.policyDenied': { id: 'supervisor.audit.line.policyDenied', defaultMessage: 'Denied {tool} under {rule}' },
    'line.startRefused': { id: 'supervisor.audit.line.startRefused', defaultMessage: 'Refused to start {model}' },
    'line.jobRefused': { id: 'supervisor.audit.line.jobRefused', defaultMessage: 'Refused the job ({what})' },
    'line.extensionRefused': {
      id: 'supervisor.audit.line.extensionRefused',
      defaultMessage: 'Refused the extension {extension}',
    },
    'line.ridedStopRefused': {
      id: 'supervisor.audit.line.ridedStopRefused',
      defaultMessage: 'The vigil tripped on {detector} but had no session to stop',
    },
    'line.overrideUsed': { id: 'supervisor.audit.line.overrideUsed', defaultMessage: 'Used the override on {what}' },
    'line.guardError': {
      id: 'supervisor.audit.line.guardError',
      defaultMessage: 'A guard failed while checking {tools, plural, one {# tool call} other {# tool calls}}',
    },
    'line.tamperDetected': { id: 'supervisor.audit.line.tamperDetected', defaultMessage: 'Tampering found in {what}' },
    'line.compactionStalled': {
      id: 'supervisor.audit.line.compactionStalled',
      defaultMessage: 'Compaction cut ({why}) after {seconds} s with no sign of life',
    },
    'line.steerSent': { id: 'supervisor.audit.line.steerSent', defaultMessage: 'Steered the session: “{text}”' },
    'line.nudgeSent': { id: 'supervisor.audit.line.nudgeSent', defaultMessage: 'Nudged the session: “{text}”' },
    'line.promptSent': {
      id: 'supervisor.audit.line.promptSent',
      defaultMessage: 'Sent a prompt of {chars, plural, one {# character} other {# characters}}',
    },
    'line.unknown': { id: 'supervisor.audit.line.unknown', defaultMessage: 'Recorded {kind}' },
  }),
}
