import { useIntl } from 'react-intl'
import { redactRelayTokens } from '../../../../shared/engine-status/redact-relay-tokens.ts'
import type { LinkPeerFacts, LinkPeersReport } from '../../../../shared/protocol/mlx-engine/split.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { StatusRow } from '../../../foundation/kit/status-row.tsx'
import type { Tone } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { macDisplayName } from '../../../serving/macs/mac.ts'
import { engineWordLabel } from '../../../serving/stage/stage-texts.ts'
import { chipRowClass, NodeName, SmallNote, TitledGroup } from '../split-parts.tsx'
import { setupMessages as messages, peerStateLabels } from './messages.ts'

interface Picking {
  /** The host name of the other Mac, which the next detection will use. */
  current: string
  disabled: boolean
  onDetect: (host: string) => unknown
}

function peerTone(state: string): Tone {
  if (state === 'ready') return 'ok'
  return state === 'servingDisabled' || state === 'offline' ? 'warn' : 'err'
}

function LinkPeerRow({ peer, current, disabled, onDetect }: Picking & { peer: LinkPeerFacts }) {
  const intl = useIntl()
  const { host, state, detail } = peer
  const name = macDisplayName({ computer_name: peer.name, hostname: peer.hostname })
  const isOff = state === 'servingDisabled'
  const why = isOff ? intl.formatMessage(messages.linkServingOffMyMacs, { name }) : detail && redactRelayTokens(detail)
  return (
    <li data-testid="mlx-dist-link-peer" data-host={host} data-state={state} className={cn(chipRowClass, 'py-2.5')}>
      <NodeName>{name}</NodeName>
      <Chip tone={peerTone(state)}>{engineWordLabel(intl, peerStateLabels, state)}</Chip>
      {state === 'ready' ? (
        <Button
          size="sm"
          variant={host === current ? 'primary' : 'secondary'}
          className="ml-auto"
          disabled={disabled}
          onClick={() => onDetect(host)}
        >
          {intl.formatMessage(messages.linkDetectWith)}
        </Button>
      ) : (
        why && (
          <SmallNote tone={isOff && 'warn'} className="basis-full">
            {why}
          </SmallNote>
        )
      )}
    </li>
  )
}

export function LinkPeerPicker({ link: { state, detail, peers }, ...picking }: Picking & { link: LinkPeersReport }) {
  const { formatMessage } = useIntl()
  return (
    <TitledGroup data-testid="mlx-dist-link-peers" data-state={state} title={formatMessage(messages.linkPick)}>
      {state !== 'connected' ? (
        <StatusRow
          tone="warn"
          label={formatMessage(messages.linkNotConnected)}
          text={redactRelayTokens(detail || state)}
        />
      ) : peers.length === 0 ? (
        <SmallNote>{formatMessage(messages.linkNone)}</SmallNote>
      ) : (
        <ul className="divide-y divide-qv-border border-y border-qv-border">
          {peers.map((peer) => (
            <LinkPeerRow key={peer.host} peer={peer} {...picking} />
          ))}
        </ul>
      )}
    </TitledGroup>
  )
}
