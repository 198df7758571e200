import Laptop from 'lucide-react/icons/laptop'
import MonitorX from 'lucide-react/icons/monitor-x'
import Play from 'lucide-react/icons/play'
import TriangleAlert from 'lucide-react/icons/triangle-alert'
import Unplug from 'lucide-react/icons/unplug'
import { useIntl } from 'react-intl'
import { peerDisplayName } from '../../../../shared/engine-status/mac-names.ts'
import { formatGiB } from '../../../../shared/figures/memory.ts'
import { modelShortName } from '../../../../shared/nodes/names.ts'
import { useUnsupportedReason } from '../../../serving/abilities/engine-abilities.ts'
import { useEngineMessageToggle } from '../../../serving/local-engine/restore/use-engine-message-toggle.tsx'
import { OpenEngineButton } from '../open-engine-button.tsx'
import { findLostPeer } from '../waiting-texts.ts'
import { BannerButton, BannerFrame } from './banner-frame.tsx'
import { describeEngineTrouble, type EngineStateFacts, type EngineTrouble } from './describe-engine-trouble.ts'
import { readinessMessages as messages } from './messages.ts'
import type { BannerSteps } from './use-banner-steps.ts'
import { useModelPresence } from './use-model-presence.ts'

interface StepsProps<Kind> {
  readiness: Extract<EngineTrouble, { kind: Kind }>
  steps: BannerSteps
}

/** Shows the state of the engine, the split model or the serving Mac, and offers a way to get the chat answered. */
export function EngineStateBanner({
  readiness,
  ...facts
}: EngineStateFacts & { readiness: EngineTrouble; steps: BannerSteps }) {
  const intl = useIntl()
  const { kind } = readiness
  const { steps } = facts
  const inability = useUnsupportedReason('localModels')
  const { tone, isSpinning, headline, detail, raw } = describeEngineTrouble(intl, readiness, { ...facts, inability })
  const label = intl.formatMessage(messages.details)
  const { toggle, panel } = useEngineMessageToggle(raw ?? null, {
    show: label,
    hide: label,
    testId: 'composer-readiness-raw',
    toggleTestId: 'composer-readiness-details',
  })
  return (
    <BannerFrame
      name={findLostPeer(readiness) ? 'peer-gone' : kind}
      data-tour={kind === 'no-nodes' ? 'composer-no-nodes' : undefined}
      tone={tone}
      icon={kind === 'remote' || kind === 'reconnecting' ? MonitorX : TriangleAlert}
      spinsFor={isSpinning && kind}
      headline={headline}
      details={[detail]}
      panel={panel}
    >
      {kind === 'unmounted' && <MountStep readiness={readiness} steps={steps} />}
      {kind === 'split-stopped' && <SplitSteps readiness={readiness} steps={steps} />}
      {(kind === 'remote' || kind === 'reconnecting') && <RouteSteps readiness={readiness} steps={steps} />}
      {toggle}
      <OpenEngineButton />
    </BannerFrame>
  )
}

function MountStep({ readiness: { target, fact }, steps: { mount } }: StepsProps<'unmounted'>) {
  const { formatMessage } = useIntl()
  if (target.kind !== 'ok') return null
  const { modelId } = target
  const model = modelShortName(modelId)
  const label = formatMessage(messages.mount, { model })
  return fact === 'mounting' || mount.isRunning ? (
    <span
      data-testid="composer-readiness-mounting"
      title={modelId}
      className="min-w-0 py-1.5 pr-1.5 text-qv-meta text-qv-ink-2 wrap-anywhere"
    >
      {formatMessage(messages.mounting, { model })}
    </span>
  ) : (
    <BannerButton
      variant="primary"
      icon={<Play />}
      title={modelId}
      data-testid="composer-readiness-mount"
      onClick={() => mount.run(label, modelId)}
    >
      {label}
    </BannerButton>
  )
}

function SplitSteps({ readiness: { instead }, steps: { startSplit, mount } }: StepsProps<'split-stopped'>) {
  const { formatMessage } = useIntl()
  const modelId = instead.kind === 'switch' ? instead.mount : null
  const presence = useModelPresence(modelId)
  const isBusy = startSplit.isRunning || mount.isRunning
  return (
    <>
      <BannerButton
        variant="primary"
        icon={<Play />}
        disabled={isBusy}
        data-testid="composer-readiness-split-start"
        onClick={() => startSplit.run(formatMessage(messages.splitStart))}
      >
        {formatMessage(startSplit.isRunning ? messages.splitStarting : messages.splitStart)}
      </BannerButton>
      {modelId && presence.kind !== 'absent' && (
        <BannerButton
          icon={<Laptop />}
          disabled={isBusy}
          title={formatMessage(messages.splitOneMacHint, { model: modelShortName(modelId) })}
          data-testid="composer-readiness-split-one-mac"
          onClick={() => mount.run(formatMessage(messages.splitOneMac), modelId)}
        >
          {formatMessage(mount.isRunning ? messages.splitOneMacLoading : messages.splitOneMac)}
        </BannerButton>
      )}
    </>
  )
}

function RouteSteps({ readiness, steps: { runHere, stopWaiting } }: StepsProps<'remote' | 'reconnecting'>) {
  const { formatMessage } = useIntl()
  const { instead, status } = readiness
  const modelId = instead?.kind === 'switch' ? instead.mount : null
  const presence = useModelPresence(modelId)
  const peer = peerDisplayName(status)
  const isSwitching = runHere.isRunning || stopWaiting.isRunning
  const size = presence.kind === 'here' ? formatGiB(presence.sizeBytes) : 'none'
  const label = modelId
    ? formatMessage(messages.loadHere, { model: modelShortName(modelId), size })
    : formatMessage(messages.runHere)
  return (
    <>
      {instead?.kind === 'switch' && presence.kind !== 'absent' && (
        <BannerButton
          icon={<Laptop />}
          isRunning={runHere.isRunning}
          disabled={isSwitching}
          title={formatMessage(messages.runHereHint, { peer })}
          data-testid="composer-readiness-run-here"
          onClick={() => runHere.run(label, modelId)}
        >
          {runHere.isRunning ? formatMessage(messages.switchingHere) : label}
        </BannerButton>
      )}
      {findLostPeer(readiness) && (
        <BannerButton
          icon={<Unplug />}
          isRunning={stopWaiting.isRunning}
          disabled={isSwitching}
          title={formatMessage(messages.stopWaitingHint, { peer })}
          data-testid="composer-readiness-stop-waiting"
          onClick={() => stopWaiting.run(formatMessage(messages.stopWaiting))}
        >
          {formatMessage(messages.stopWaiting)}
        </BannerButton>
      )}
    </>
  )
}
