import { defineMessages } from '../../../../i18n/define-messages.ts'

export const quorvaneLinkMessages = defineMessages({
  tagline: {
    id: 'quorvaneLink.tagline',
    defaultMessage: 'Sign in to link your devices into a private mesh — no password, just a code by email.',
  },
  signInAgain: { id: 'quorvaneLink.signInAgain', defaultMessage: 'Log out / Sign in again' },
})

export const linkMessages = defineMessages({
  checking: { id: 'quorvaneLink.checking', defaultMessage: 'Checking your Quorvane Link status…' },
  deployment: { id: 'quorvaneLink.deployment', defaultMessage: 'Deployment' },
  noMesh: { id: 'quorvaneLink.noMesh', defaultMessage: 'This Quorvane Link deployment has no mesh configured.' },
  noMail: {
    id: 'quorvaneLink.noMail',
    defaultMessage: 'This Quorvane Link deployment has no email sign-in configured.',
  },
  status: { id: 'quorvaneLink.status', defaultMessage: 'Link status' },
  intent: { id: 'quorvaneLink.intent', defaultMessage: 'Link intent' },
  restartFailed: { id: 'quorvaneLink.restartFailed', defaultMessage: 'Restart failed' },
  reconnectFailed: { id: 'quorvaneLink.reconnectFailed', defaultMessage: 'Reconnect failed' },
  reconnectFailedText: {
    id: 'quorvaneLink.reconnectFailedText',
    defaultMessage: 'The mesh was on when this app last ran and did not come back: {reason}',
  },
  disconnectFailed: { id: 'quorvaneLink.disconnectFailed', defaultMessage: 'Disconnect failed' },
  logOutFailed: { id: 'quorvaneLink.logOutFailed', defaultMessage: 'Could not log out' },
  logOutTitle: { id: 'quorvaneLink.logOutTitle', defaultMessage: 'Log out of Quorvane Link' },
  logOutMessage: {
    id: 'quorvaneLink.logOutMessage',
    defaultMessage: 'This disconnects from the mesh and clears the stored identity on this Mac.',
  },
  logOutWipe: { id: 'quorvaneLink.logOutWipe', defaultMessage: 'Also wipe local mesh state (slower to sign back in)' },
  logOut: { id: 'quorvaneLink.logOut', defaultMessage: 'Log out' },
})

export const signInMessages = defineMessages({
  signIn: { id: 'quorvaneLink.signIn', defaultMessage: 'Sign-in' },
  email: { id: 'quorvaneLink.email', defaultMessage: 'Email' },
  sendCode: { id: 'quorvaneLink.sendCode', defaultMessage: 'Send code' },
  codeSentTo: { id: 'quorvaneLink.codeSentTo', defaultMessage: 'Code sent to <b>{email}</b>' },
  codeTimeLeft: { id: 'quorvaneLink.codeTimeLeft', defaultMessage: 'time until the code expires' },
  codeExpired: { id: 'quorvaneLink.codeExpired', defaultMessage: 'the code has expired' },
  code: { id: 'quorvaneLink.code', defaultMessage: '6-digit code' },
  codeExpiredText: { id: 'quorvaneLink.codeExpiredText', defaultMessage: 'This code has expired — send a new one.' },
  verify: { id: 'quorvaneLink.verify', defaultMessage: 'Verify' },
  sendNewCode: { id: 'quorvaneLink.sendNewCode', defaultMessage: 'Send a new code' },
  otherEmail: { id: 'quorvaneLink.otherEmail', defaultMessage: 'Use a different email' },
})

export const connectMessages = defineMessages({
  signedIn: { id: 'quorvaneLink.signedIn', defaultMessage: 'Signed in' },
  account: { id: 'quorvaneLink.account', defaultMessage: 'Account' },
  mesh: { id: 'quorvaneLink.mesh', defaultMessage: 'Mesh' },
  meshRestartFailed: { id: 'quorvaneLink.meshRestartFailed', defaultMessage: 'restart failed' },
  meshReconnectFailed: { id: 'quorvaneLink.meshReconnectFailed', defaultMessage: 'reconnect failed' },
  meshStaysOff: { id: 'quorvaneLink.meshStaysOff', defaultMessage: 'disconnected · stays off until you connect' },
  meshOff: { id: 'quorvaneLink.meshOff', defaultMessage: 'not connected' },
  audience: { id: 'quorvaneLink.audience', defaultMessage: 'Audience' },
  audienceNote: {
    id: 'quorvaneLink.audienceNote',
    defaultMessage:
      "Signed in, but syncing your contact info to Quorvane didn't go through. Your account works — this is just the mailing audience.",
  },
  notReconnected: { id: 'quorvaneLink.notReconnected', defaultMessage: 'Not reconnected here' },
  connectFailed: { id: 'quorvaneLink.connectFailed', defaultMessage: 'Connect failed' },
  staysOff: {
    id: 'quorvaneLink.staysOff',
    defaultMessage: 'You disconnected this Mac. It stays off the mesh — across restarts too — until you connect.',
  },
  invitation: {
    id: 'quorvaneLink.invitation',
    defaultMessage:
      'Bring this Mac onto your private mesh so your linked devices can see each other. It reconnects by itself whenever the app starts, until you disconnect.',
  },
  connect: { id: 'quorvaneLink.connect', defaultMessage: 'Connect to mesh' },
  retryConnect: { id: 'quorvaneLink.retryConnect', defaultMessage: 'Retry connect' },
  connecting: { id: 'quorvaneLink.connecting', defaultMessage: 'Connecting' },
  reconnecting: { id: 'quorvaneLink.reconnecting', defaultMessage: 'Reconnecting' },
  joining: { id: 'quorvaneLink.joining', defaultMessage: 'Joining your private mesh' },
  rejoining: { id: 'quorvaneLink.rejoining', defaultMessage: 'Bringing this Mac back onto your private mesh' },
  why: { id: 'quorvaneLink.why', defaultMessage: 'Why' },
})

export const routeMessages = defineMessages({
  routes: { id: 'quorvaneLink.routes', defaultMessage: 'How Link reaches its servers' },
  worker: { id: 'quorvaneLink.worker', defaultMessage: 'Sign-in server' },
  control: { id: 'quorvaneLink.control', defaultMessage: 'Mesh control server' },
  details: { id: 'quorvaneLink.details', defaultMessage: 'Details' },
  hideDetails: { id: 'quorvaneLink.hideDetails', defaultMessage: 'Hide details' },
  server: { id: 'quorvaneLink.server', defaultMessage: 'Server: {host}' },
  whyNotTailnet: { id: 'quorvaneLink.whyNotTailnet', defaultMessage: 'Why not the tailnet: {reason}' },
  lastFailure: { id: 'quorvaneLink.lastFailure', defaultMessage: 'Last failure: {reason}' },
  decided: { id: 'quorvaneLink.decided', defaultMessage: 'Decided: {date}' },
  overTailnet: { id: 'quorvaneLink.overTailnet', defaultMessage: 'Over your tailnet ({ip})' },
  overTailnetFailed: {
    id: 'quorvaneLink.overTailnetFailed',
    defaultMessage: 'Over your tailnet ({ip}) — the last request failed',
  },
  funnel: { id: 'quorvaneLink.funnel', defaultMessage: 'Public Tailscale Funnel address' },
  funnelFailed: {
    id: 'quorvaneLink.funnelFailed',
    defaultMessage: 'The public Tailscale address of {mac} stopped answering — restart Tailscale on {mac}',
  },
  publicAddress: { id: 'quorvaneLink.publicAddress', defaultMessage: 'Public address' },
  publicAddressFailed: {
    id: 'quorvaneLink.publicAddressFailed',
    defaultMessage: 'Public address — the last request failed',
  },
})
