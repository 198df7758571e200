import { defineMessages } from '../../../i18n/define-messages.ts'

export const supervisorTabsMessages = defineMessages({
  aria: { id: 'supervisor.tabs.aria', defaultMessage: 'Supervisor views' },
  jobs: { id: 'supervisor.tabs.jobs', defaultMessage: 'Jobs' },
  rules: { id: 'supervisor.tabs.rules', defaultMessage: 'Rules' },
  audit: { id: 'supervisor.tabs.audit', defaultMessage: 'Audit' },
})

export const jobStateMessages = defineMessages({
  doneUnproven: { id: 'supervisor.state.doneUnproven', defaultMessage: 'Done, not every check proven' },
  draft: { id: 'supervisor.state.draft', defaultMessage: 'Draft' },
  running: { id: 'supervisor.state.running', defaultMessage: 'Running' },
  waiting: { id: 'supervisor.state.waiting', defaultMessage: 'Waiting' },
  stalled: { id: 'supervisor.state.stalled', defaultMessage: 'Stalled' },
  claimed: { id: 'supervisor.state.claimed', defaultMessage: 'Claimed' },
  checking: { id: 'supervisor.state.checking', defaultMessage: 'Checking' },
  pending: { id: 'supervisor.state.pending', defaultMessage: 'Pending' },
  takeover: { id: 'supervisor.state.takeover', defaultMessage: 'Take-over' },
  done: { id: 'supervisor.state.done', defaultMessage: 'Done' },
  failed: { id: 'supervisor.state.failed', defaultMessage: 'Failed' },
  stopped: { id: 'supervisor.state.stopped', defaultMessage: 'Stopped' },
})

export const auditActorMessages = {
  ...defineMessages({
    engine: { id: 'supervisor.actor.engine', defaultMessage: 'the engine' },
    person: { id: 'supervisor.actor.person', defaultMessage: 'you' },
    overseer: { id: 'supervisor.actor.overseer', defaultMessage: 'the Dovuziva' },
    cli: { id: 'supervisor.actor.cli', defaultMessage: 'a client' },
    takeover: { id: 'supervisor.actor.takeover', defaultMessage: 'a take-over' },
    model: { id: 'supervisor.actor.model', defaultMessage: 'the model' },
  }),
  ...defineMessages({
    cliNamed: { id: 'supervisor.actor.cliNamed', defaultMessage: 'a client ({client})' },
    unknown: { id: 'supervisor.actor.unknown', defaultMessage: 'an unknown actor ({name})' },
  }),
}
