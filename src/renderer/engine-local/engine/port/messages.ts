import { defineMessages } from '../../../../i18n/define-messages.ts'

export const strayMessages = defineMessages({
  label: { id: 'strayListener.label', defaultMessage: 'Port {port} is taken' },
  holder: { id: 'strayListener.holder', defaultMessage: 'pid {pid} · {command}' },
  unreadableCommand: { id: 'strayListener.unreadableCommand', defaultMessage: 'command line unreadable' },
  ours: {
    id: 'strayListener.ours',
    defaultMessage: "This Vesk's own engine, left from an earlier run — nothing runs it now",
  },
  liveStarter: {
    id: 'strayListener.liveStarter',
    defaultMessage:
      "Not this Vesk's — pid {pid} ({command}) started it and still runs it: another Vesk on this Mac, or a terminal",
  },
  noMarker: {
    id: 'strayListener.noMarker',
    defaultMessage: "Not this Vesk's — it carries no Vesk engine mark (an older Vesk, or another program, started it)",
  },
  olderMarlo: {
    id: 'strayListener.olderMarlo',
    defaultMessage:
      "Not this Vesk's — an older Vesk, pid {pid} ({command}), started it and still runs it; she marks none of her engines",
  },
  otherEngine: {
    id: 'strayListener.otherEngine',
    defaultMessage: "Not this Vesk's — a Vesk engine started for another engine or port",
  },
  otherUser: { id: 'strayListener.otherUser', defaultMessage: "Not this Vesk's — it runs as another user on this Mac" },
  initOrSelf: { id: 'strayListener.initOrSelf', defaultMessage: "This Vesk's own app listens on the engine port" },
  unreadable: {
    id: 'strayListener.unreadable',
    defaultMessage: "Not proven this Vesk's — who started it could not be read",
  },
  otherRule: { id: 'strayListener.otherRule', defaultMessage: "Not this Vesk's — {reason}" },
  stepMount: {
    id: 'strayListener.stepMount',
    defaultMessage: 'Next: start it again in Run it — the start stops this leftover first.',
  },
  stepQuit: {
    id: 'strayListener.stepQuit',
    defaultMessage: 'Next: quit what started it (pid {pid}), then start again in Run it.',
  },
  stepRestart: {
    id: 'strayListener.stepRestart',
    defaultMessage:
      'Next: restart the Vesk that started it (pid {pid}) — restarted, she mounts her engine again, marked as her own.',
  },
  stepOther: { id: 'strayListener.stepOther', defaultMessage: 'Next: {text}' },
  stepOtherPort: {
    id: 'strayListener.stepOtherPort',
    defaultMessage: 'Next: give the engine another port in its settings.',
  },
  stepKill: {
    id: 'strayListener.stepKill',
    defaultMessage: 'Next: stop it with this command, then start again in Run it.',
  },
  noneNamed: {
    id: 'strayListener.noneNamed',
    defaultMessage: 'Something answers on port {port}, but no process listens there now — it may have just exited.',
  },
  unreadHeld: {
    id: 'strayListener.unreadHeld',
    defaultMessage:
      'Who holds port {port} could not be read ({error}) — this Vesk stops nothing there she cannot prove her own.',
  },
  unnamedHolder: {
    id: 'strayListener.unnamedHolder',
    defaultMessage: 'A process this Vesk does not run listens on port {port}.',
  },
  copy: { id: 'strayListener.copy', defaultMessage: 'Copy' },
  copied: { id: 'strayListener.copied', defaultMessage: 'Copied' },
  copyLabel: { id: 'strayListener.copyLabel', defaultMessage: 'Copy the command {command}' },
})
