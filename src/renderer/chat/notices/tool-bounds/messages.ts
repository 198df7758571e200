import { defineMessages } from '../../../../i18n/define-messages.ts'

export const toolBoundsMessages = defineMessages({
  title: { id: 'toolBoundsNotice.title', defaultMessage: 'Too many tools for this engine' },
  summary: {
    id: 'toolBoundsNotice.summary',
    defaultMessage:
      'The engine compiles every tool this session sends into a grammar and refuses a set larger than its bounds. Turn off extensions this session does not need, then retry.',
  },
  boundsLabel: { id: 'toolBoundsNotice.boundsLabel', defaultMessage: 'Engine bounds' },
  boundTools: { id: 'toolBoundsNotice.boundTools', defaultMessage: 'max {n, number} tools' },
  boundBytes: { id: 'toolBoundsNotice.boundBytes', defaultMessage: '{n, number} bytes' },
  boundDepth: { id: 'toolBoundsNotice.boundDepth', defaultMessage: 'depth {n, number}' },
  noBounds: {
    id: 'toolBoundsNotice.noBounds',
    defaultMessage: 'The engine did not state its bounds in numbers — its words are below.',
  },
  bytesOver: {
    id: 'toolBoundsNotice.bytesOver',
    defaultMessage: '{total, number} of {limit, number} bytes — {over, number} over',
  },
  bytesWithin: {
    id: 'toolBoundsNotice.bytesWithin',
    defaultMessage: '{total, number} of {limit, number} bytes — within the limit',
  },
  toolsOver: {
    id: 'toolBoundsNotice.toolsOver',
    defaultMessage: '{total, number} of {limit, number} tools — {over, number} over',
  },
  depthOver: {
    id: 'toolBoundsNotice.depthOver',
    defaultMessage: 'Nesting depth {total, number} of {limit, number} — too deep',
  },
  measuring: { id: 'toolBoundsNotice.measuring', defaultMessage: 'Measuring this session’s tools' },
  measureFailed: {
    id: 'toolBoundsNotice.measureFailed',
    defaultMessage: 'Could not read this session’s tools, so their sizes are unknown: {error}',
  },
  unreachable: {
    id: 'toolBoundsNotice.unreachable',
    defaultMessage:
      'Turning off every extension would not bring this session within the bounds — Vesk’s own tools alone exceed them.',
  },
  planLeadBytes: {
    id: 'toolBoundsNotice.planLeadBytes',
    defaultMessage:
      'Turning off {n, plural, one {this extension} other {these # extensions}} brings the session to {after, number} of {limit, number} bytes.',
  },
  planLead: {
    id: 'toolBoundsNotice.planLead',
    defaultMessage:
      'Turning off {n, plural, one {this extension} other {these # extensions}} brings the session within the engine’s bounds.',
  },
  planAndRetry: {
    id: 'toolBoundsNotice.planAndRetry',
    defaultMessage: '{n, plural, one {Turn off this one and retry} other {Turn off these # and retry}}',
  },
  planOnly: {
    id: 'toolBoundsNotice.planOnly',
    defaultMessage: '{n, plural, one {Turn off this one} other {Turn off these #}}',
  },
  within: {
    id: 'toolBoundsNotice.within',
    defaultMessage: 'The session’s tools are now within the engine’s bounds — retry to send your message again.',
  },
  noExtensions: { id: 'toolBoundsNotice.noExtensions', defaultMessage: 'This session has no extensions to turn off.' },
  showAll: { id: 'toolBoundsNotice.showAll', defaultMessage: 'Show all extensions ({n, number})' },
  hideAll: { id: 'toolBoundsNotice.hideAll', defaultMessage: 'Hide all extensions ({n, number})' },
  unowned: { id: 'toolBoundsNotice.unowned', defaultMessage: 'Vesk’s own tools (no extension to turn off)' },
  sizesNote: {
    id: 'toolBoundsNotice.sizesNote',
    defaultMessage:
      'Sizes are measured by the app from this session’s tool list in the engine’s own units: each tool’s name and parameters as compact JSON. Descriptions are not compiled and not counted.',
  },
  noTools: {
    id: 'toolBoundsNotice.noTools',
    defaultMessage: '{n, plural, one {# extension adds no tools} other {# extensions add no tools}}',
  },
  retry: { id: 'toolBoundsNotice.retry', defaultMessage: 'Retry' },
  openMcps: { id: 'toolBoundsNotice.openMcps', defaultMessage: 'Open MCPs' },
  rowTooDeep: { id: 'toolBoundsNotice.rowTooDeep', defaultMessage: 'depth {n, number}' },
  rowSize: {
    id: 'toolBoundsNotice.rowSize',
    defaultMessage: '{tools, plural, one {# tool} other {# tools}} · {bytes, number} bytes',
  },
  turnOffFailed: { id: 'toolBoundsNotice.turnOffFailed', defaultMessage: 'Could not turn it off: {error}' },
  turnOff: { id: 'toolBoundsNotice.turnOff', defaultMessage: 'Turn off for this session' },
  turningOff: { id: 'toolBoundsNotice.turningOff', defaultMessage: 'Turning off' },
})
