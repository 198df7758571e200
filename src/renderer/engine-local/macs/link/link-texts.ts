import type { LinkHealth, LinkRoute } from '../../../../shared/protocol/link.ts'
import type { Tone } from '../../../foundation/look/class-maps.ts'

export const CODE_LENGTH = 6
const TAILNET_SUFFIX = '.ts.net'

export function deploymentNotice(health: LinkHealth | undefined): string | undefined {
  if (health?.capabilities.mesh === false) return 'This Quorvane Link deployment has no mesh configured.'
  if (health?.capabilities.mail === false) return 'This Quorvane Link deployment has no email sign-in configured.'
}

export function maskEmail(email: string): string {
  const at = email.indexOf('@')
  return at < 1 ? email : `${email[0]}${'*'.repeat(Math.max(1, at - 1))}${email.slice(at)}`
}

export const formatCodeCountdown = (seconds: number) =>
  `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`

export const codeDigitsOf = (typed: string) => typed.replace(/\D/g, '').slice(0, CODE_LENGTH)

export const linkReconnectFailureNote = (reason: string) =>
  reason.startsWith("Quorvane Link's mesh daemon")
    ? { label: 'Restart failed', text: reason }
    : {
        label: 'Reconnect failed',
        text: `The mesh was on when this app last ran and did not come back: ${reason}`,
      }

export function linkRouteSummary({ path, host, ip, lastFailure }: LinkRoute): { tone: Tone; text: string } {
  if (path === 'tailnet') {
    const over = `Over your tailnet (${ip ?? '—'})`
    return lastFailure ? { tone: 'err', text: `${over} — the last request failed` } : { tone: 'ok', text: over }
  }
  const isFunnel = host.toLowerCase().replace(/\.$/, '').endsWith(TAILNET_SUFFIX)
  if (!lastFailure)
    return isFunnel
      ? { tone: 'warn', text: 'Public Tailscale Funnel address' }
      : { tone: 'secondary', text: 'Public address' }
  const short = host.split('.')[0] || host
  const text = isFunnel
    ? `The public Tailscale address of ${short} stopped answering — restart Tailscale on ${short}`
    : 'Public address — the last request failed'
  return { tone: 'err', text }
}
