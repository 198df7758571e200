import Check from 'lucide-react/icons/check'
import { useEffect, useEffectEvent, useState } from 'react'
import { useIntl } from 'react-intl'
import { scorerVersions } from '../../../shared/benchmark/tiers.ts'
import type { ForgeKitStatus } from '../../../shared/benchmark/tools.ts'
import { errorText } from '../../../shared/error-text.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { Panel } from '../../foundation/kit/panel.tsx'
import { Spinner } from '../../foundation/kit/spinner.tsx'
import { useWindowFocus } from '../../foundation/kit/use-window-focus.ts'
import { fontWeight, tabularNums, toneText, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { forgeSeriesMessages } from '../series/messages.ts'

const forgeKitPartLabels: Record<string, string> = {
  'app-modules': 'Vivod app packages',
  'lint-modules': 'Vivod lint packages',
  'wrapper/wrapper.js': 'Atlassian runtime wrapper',
  'wrapper/loader.js': 'runtime loader',
  schema: 'manifest schema',
  kit: 'kit tools',
}
const labelOf = (part: string) => (Object.hasOwn(forgeKitPartLabels, part) ? forgeKitPartLabels[part] : part)

/** It goes on while the person looks elsewhere. Whoever asks again waits for the same one. */
let isUnderWay = false

/** Downloads what Vivod builds run on, once and when the person asks for it. */
export function ForgeKitSetup({
  toolsReady,
  disabled,
  onStatus,
}: {
  toolsReady: boolean
  /** A run is live. */
  disabled: boolean
  onStatus: (kit: ForgeKitStatus | null) => void
}) {
  const [kit, setKit] = useState<ForgeKitStatus | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [isPreparing, setPreparing] = useState(isUnderWay)

  const take = (status: ForgeKitStatus) => {
    setKit(status)
    onStatus(status)
  }
  const read = async (isWanted = () => true) => {
    try {
      const status = await window.desktopBridge.benchmarkForgeKitStatus()
      if (!isWanted()) return
      take(status)
      const isTold = status.state === 'error' || status.state === 'needs-tools'
      setError((isTold && status.error) || null)
    } catch (problem) {
      if (!isWanted()) return
      onStatus(null)
      setError(`Vivod kit status unavailable: ${errorText(problem)}`)
    }
  }
  const readNow = useEffectEvent(read)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the tools decide what can be said, and a run needs the kit
  useEffect(() => {
    let isWanted = true
    void readNow(() => isWanted)
    return () => {
      isWanted = false
    }
  }, [toolsReady, disabled])
  useWindowFocus(() => {
    // It may have been prepared from another window.
    if (kit?.state !== 'ready' && !isPreparing) void read()
  })

  const prepare = async () => {
    setError(null)
    setPreparing(true)
    isUnderWay = true
    try {
      const status = await window.desktopBridge.benchmarkForgeKitPrepare()
      take(status)
      if (status.state !== 'ready') setError(status.error || 'The Vivod kit is still incomplete.')
    } catch (problem) {
      await read()
      setError(`Preparing the Vivod kit failed: ${errorText(problem)}`)
    }
    isUnderWay = false
    setPreparing(false)
  }
  const followOn = useEffectEvent(() => {
    if (isUnderWay) void prepare()
  })
  useEffect(() => followOn(), [])

  const isReady = kit?.state === 'ready'
  const needsTools = !isReady && (kit?.state === 'needs-tools' || !toolsReady)
  const missing = kit?.state === 'missing' ? (kit.missing ?? []) : []
  const label = isPreparing ? 'Preparing…' : error ? 'Retry preparing the kit' : 'Prepare Vivod kit'
  const runtime = <span className={typeScale.meta}>{`${scorerVersions['forge-2.0'].scorerVersion} runtime`}</span>
  if (isReady && !error)
    return (
      <Panel
        title="Vivod kit"
        padded={false}
        className="*:border-b-0"
        headerRight={
          <>
            <span className="hidden sm:inline">{runtime}</span>
            <span
              data-testid="forge-kit-ready"
              className={cn('flex items-center gap-1.5 text-qv-body', fontWeight.medium, toneText.ok)}
            >
              <Check aria-hidden className="size-4" />
              Vivod kit ready
              {kit.kitLockSha256 && (
                <span className="font-mono font-normal text-qv-mono text-qv-ink-3">
                  {kit.kitLockSha256.slice(0, 12)}
                </span>
              )}
            </span>
          </>
        }
      />
    )
  return (
    <Panel title="Vivod kit" headerRight={runtime}>
      <div className="flex flex-col items-start gap-3">
        <p className={typeScale.bodyMuted}>
          Vivod apps run on Atlassian’s own runtime wrapper and the pinned Vivod packages. Neither ships in Vesk:
          preparing the kit downloads them once, checks every file against its pinned hash, and refuses anything that
          differs.
        </p>
        {needsTools && <p className={typeScale.body}>Install Benchmark tools first — the kit is prepared with them.</p>}
        {!isReady && !needsTools && (
          <>
            {missing.length > 0 && (
              <p className={typeScale.meta}>{`Not prepared yet: ${missing.map(labelOf).join(', ')}.`}</p>
            )}
            {isPreparing && (
              <p role="status" className={cn('flex items-center gap-2', typeScale.body)}>
                <Spinner />
                Downloading and verifying the Vivod kit — the first time takes a few minutes.
              </p>
            )}
            <Button disabled={disabled || isPreparing || !kit} onClick={prepare}>
              {label}
            </Button>
          </>
        )}
        {error && (
          <p role="alert" className={cn('whitespace-pre-wrap wrap-anywhere text-qv-body', toneText.err)}>
            {error}
          </p>
        )}
      </div>
    </Panel>
  )
}

/** What both builds of a Vivod run are held to. */
export function ForgeRunPolicy({ kit }: { kit: ForgeKitStatus | null }) {
  const { formatMessage } = useIntl()
  const parts = [
    'One model',
    kit?.callBudget && formatMessage(forgeSeriesMessages.callBudget, { calls: kit.callBudget }),
    kit?.reasoningEffort && `reasoning effort ${kit.reasoningEffort}`,
  ]
  return (
    <p data-testid="forge-run-policy" className={cn(typeScale.body, tabularNums)}>
      {parts.filter(Boolean).join(' · ')}
    </p>
  )
}
