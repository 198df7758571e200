import { defineMessages } from '../../../../i18n/define-messages.ts'

export const presenceMessages = {
  ...defineMessages({
    bannerClaude: { id: 'supervisor.presence.bannerClaude', defaultMessage: 'Supervised by Claude Code' },
    bannerOther: { id: 'supervisor.presence.bannerOther', defaultMessage: 'Supervised by a Dovuziva' },
    bannerNone: { id: 'supervisor.presence.bannerNone', defaultMessage: 'Part of a supervised job' },
    navNone: { id: 'supervisor.presence.navNone', defaultMessage: 'No Dovuziva connected' },
    noneTitle: { id: 'supervisor.presence.noneTitle', defaultMessage: 'No supervisor connected' },
    noneBody: {
      id: 'supervisor.presence.noneBody',
      defaultMessage:
        'Jobs still run and the engine still writes every proof, but nobody is woken when one needs a decision. Start the Dovuziva in a terminal you can see:',
    },
    openOverseer: { id: 'supervisor.presence.openOverseer', defaultMessage: 'Open the Dovuziva in Terminal' },
    openOverseerManual: {
      id: 'supervisor.presence.openOverseerManual',
      defaultMessage: 'Or paste this line into a terminal yourself:',
    },
    noneNoLauncher: {
      id: 'supervisor.presence.noneNoLauncher',
      defaultMessage:
        'This engine is not inside the app bundle, so it cannot name the launcher. In the app it is Resources/plugins/vesk-supervisor/scripts/overseer.sh.',
    },
    section: { id: 'supervisor.presence.section', defaultMessage: 'Supervision' },
    connectedClaude: { id: 'supervisor.presence.connectedClaude', defaultMessage: 'Claude Code connected' },
    connectedOther: { id: 'supervisor.presence.connectedOther', defaultMessage: 'Dovuziva connected' },
    never: { id: 'supervisor.presence.never', defaultMessage: 'none yet' },
    timeline: { id: 'supervisor.presence.timeline', defaultMessage: 'Timeline' },
    timelineEmpty: {
      id: 'supervisor.presence.timelineEmpty',
      defaultMessage: 'No wake, steer, verdict or take-over for this job yet.',
    },
    tookOver: { id: 'supervisor.presence.tookOver', defaultMessage: 'Took over' },
    tookOverLine: {
      id: 'supervisor.presence.tookOverLine',
      defaultMessage: 'A take-over is open: the Dovuziva edits under a grant, and none of it counts as Vesk’s work.',
    },
    disconnected: { id: 'supervisor.presence.disconnected', defaultMessage: 'Dovuziva not connected' },
    reviewing: { id: 'supervisor.presence.reviewing', defaultMessage: 'Reviewing' },
    reviewingLine: {
      id: 'supervisor.presence.reviewingLine',
      defaultMessage: 'The engine just handed the Dovuziva a wake line for this job.',
    },
    steeredLine: {
      id: 'supervisor.presence.steeredLine',
      defaultMessage: 'The Dovuziva sent this session words of its own; they show in its colour below.',
    },
    watching: { id: 'supervisor.presence.watching', defaultMessage: 'Watching' },
    watchingLine: {
      id: 'supervisor.presence.watchingLine',
      defaultMessage: 'The Dovuziva is connected and waits; the engine keeps watch and wakes it.',
    },
    'openOverseer.notMac': {
      id: 'supervisor.presence.openOverseer.notMac',
      defaultMessage: 'Opening a terminal from the app works on macOS only. Paste the line below into a terminal.',
    },
    'openOverseer.missing': {
      id: 'supervisor.presence.openOverseer.missing',
      defaultMessage: 'The launcher is no longer at this path, so nothing was opened.',
    },
    'openOverseer.notOverseer': {
      id: 'supervisor.presence.openOverseer.notOverseer',
      defaultMessage: 'This path is not the Dovuziva launcher, so the app will not run it.',
    },
    'openOverseer.unsafe': {
      id: 'supervisor.presence.openOverseer.unsafe',
      defaultMessage: 'This path cannot be handed to a terminal safely. Paste the line below into a terminal.',
    },
    lastWake: { id: 'supervisor.presence.lastWake', defaultMessage: 'Last wake' },
    nudges: { id: 'supervisor.presence.nudges', defaultMessage: 'Failed nudges' },
    'tl.granted': { id: 'supervisor.presence.tl.granted', defaultMessage: 'Take-over granted' },
    'tl.refused': { id: 'supervisor.presence.tl.refused', defaultMessage: 'Take-over refused' },
    'tl.ended': { id: 'supervisor.presence.tl.ended', defaultMessage: 'Take-over ended' },
    wakes: { id: 'supervisor.presence.wakes', defaultMessage: 'Wakes' },
    steers: { id: 'supervisor.presence.steers', defaultMessage: 'Steers' },
    takeovers: { id: 'supervisor.presence.takeovers', defaultMessage: 'Take-overs' },
    verdicts: { id: 'supervisor.presence.verdicts', defaultMessage: 'Verdicts' },
  }),
  ...defineMessages({
    bannerOpen: { id: 'supervisor.presence.bannerOpen', defaultMessage: 'Open the job card for {jobId}' },
    navConnected: {
      id: 'supervisor.presence.navConnected',
      defaultMessage:
        '{jobs, plural, one {Dovuziva connected, watching # job} other {Dovuziva connected, watching # jobs}}',
    },
    lastPoll: {
      id: 'supervisor.presence.lastPoll',
      defaultMessage: 'last heard {seconds} s ago · counts as gone after {timeout} s',
    },
    ago: {
      id: 'supervisor.presence.ago',
      defaultMessage:
        '{minutes, plural, =0 {{time}, under a minute ago} one {{time}, # min ago} other {{time}, # min ago}}',
    },
    nudgesPast: { id: 'supervisor.presence.nudgesPast', defaultMessage: '{n} (take-over from {cap})' },
    nudgesOf: { id: 'supervisor.presence.nudgesOf', defaultMessage: '{n} of {cap}' },
    timelineMore: {
      id: 'supervisor.presence.timelineMore',
      defaultMessage: 'The newest {shown} of {total}; the Audit tab holds every row.',
    },
    disconnectedLine: {
      id: 'supervisor.presence.disconnectedLine',
      defaultMessage: 'This session belongs to a job, but no Dovuziva has polled the engine in the last {seconds} s.',
    },
    steered: {
      id: 'supervisor.presence.steered',
      defaultMessage: '{minutes, plural, =0 {Steered just now} one {Steered # min ago} other {Steered # min ago}}',
    },
    'openOverseer.failed': {
      id: 'supervisor.presence.openOverseer.failed',
      defaultMessage: 'Terminal did not open: {detail}',
    },
    'tl.wake': { id: 'supervisor.presence.tl.wake', defaultMessage: 'Wake handed to the Dovuziva · job {state}' },
    'tl.trip': { id: 'supervisor.presence.tl.trip', defaultMessage: 'Daviz tripped {detector}: {detail}' },
    'tl.steer': { id: 'supervisor.presence.tl.steer', defaultMessage: 'Steered: “{text}”' },
    'tl.nudge': { id: 'supervisor.presence.tl.nudge', defaultMessage: 'Nudge sent by the engine: “{text}”' },
    'tl.verdict': { id: 'supervisor.presence.tl.verdict', defaultMessage: 'Verdict on {validator}: {verdict}' },
    'tl.proof': { id: 'supervisor.presence.tl.proof', defaultMessage: 'Check {validator} ran: {verdict}' },
  }),
}
