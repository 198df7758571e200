import Play from 'lucide-react/icons/play'
import Square from 'lucide-react/icons/square'
import { useEffect, useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { useSearchParams } from 'react-router'
import { BENCHMARK_BOARD_NAME } from '../../shared/addresses.ts'
import { gateBenchmarkTier } from '../../shared/benchmark/catalog.ts'
import { providerErrorLine } from '../../shared/benchmark/provider-errors.ts'
import { type BenchmarkSession, benchmarkRunKey } from '../../shared/benchmark/sessions.ts'
import { benchmarkNames, benchmarkTitle } from '../../shared/benchmark/titles.ts'
import { Button } from '../foundation/kit/button.tsx'
import { Chip } from '../foundation/kit/chip.tsx'
import { ConfirmationModal } from '../foundation/kit/confirmation-modal.tsx'
import { PageHeader } from '../foundation/kit/page-header.tsx'
import { PageLayout } from '../foundation/kit/page-layout.tsx'
import { Panel } from '../foundation/kit/panel.tsx'
import { ScrollArea } from '../foundation/kit/scroll-area.tsx'
import { Segmented } from '../foundation/kit/segmented.tsx'
import { Spinner } from '../foundation/kit/spinner.tsx'
import { useSecondClock } from '../foundation/kit/use-second-clock.ts'
import { toneText, typeScale } from '../foundation/look/class-maps.ts'
import { cn } from '../foundation/look/cn.ts'
import { readPool } from '../serving/pool/pool-client.ts'
import { readSamplingDefaults, saveSamplingDefaults } from '../work/swarm/panel/sampling/sampling-defaults.ts'
import { SamplingKnobs } from '../work/swarm/panel/sampling/sampling-knobs.tsx'
import { SwarmRunPanel } from '../work/swarm/panel/swarm-run-panel.tsx'
import { useSwarmRun } from '../work/swarm/run/use-swarm-run.ts'
import { groupBenchmarkEras } from './eras/group-benchmark-eras.ts'
import { shownSession } from './eras/shown-session.ts'
import { BENCH_NODE_CHOICES, defaultBenchNodeCount } from './launcher/bench-node-count.ts'
import { BenchmarkToolsSetup } from './launcher/benchmark-tools-setup.tsx'
import { BenchmarkActivity } from './live/benchmark-activity.tsx'
import { displayedStage, type RunNote } from './live/live-run.ts'
import { useLiveRun } from './live/use-live-run.ts'
import { DeleteSessionDialog } from './result/delete-session-dialog.tsx'
import { SessionHeader } from './result/session-header.tsx'
import { SessionResult } from './result/session-result.tsx'
import { useSessionResult } from './result/use-session-result.ts'
import { forgeSeriesMessages } from './series/messages.ts'
import { formatBenchmarkTime } from './status/benchmark-times.ts'
import { TechnicalDetails } from './status/technical-details.tsx'
import { statusTextTone, ToneBand } from './status/tone-band.tsx'
import { useBenchmarkLists } from './use-benchmark-lists.ts'

/** Where a person runs benchmarks, follows them and sees what came of them. */
export default function BenchmarkPage() {
  const { formatMessage } = useIntl()
  const [query] = useSearchParams()
  const { run, tell, launch, cancel } = useLiveRun()
  const { catalog, sessions, refreshCatalog } = useBenchmarkLists(run.sessionsEdition)
  const [toolsReady, setToolsReady] = useState(false)
  const [asksToCancel, setAsksToCancel] = useState(false)
  const [toDelete, setToDelete] = useState<BenchmarkSession | null>(null)
  const [maxNodes, setMaxNodes] = useState(BENCH_NODE_CHOICES.length)
  const [wantedNodes, setWantedNodes] = useState(BENCH_NODE_CHOICES.length)
  const [sampling, setSampling] = useState(readSamplingDefaults)
  const now = useSecondClock(run.running)
  const swarm = useSwarmRun(run.workdir)

  useEffect(() => {
    readPool().then(
      (pool) => setMaxNodes(defaultBenchNodeCount(pool)),
      () => {},
    )
  }, [])

  const benchmarks = catalog.state === 'ok' ? catalog.benchmarks : undefined
  const eras = useMemo(() => groupBenchmarkEras(sessions, benchmarks), [sessions, benchmarks])
  const { family, session } = shownSession(query, sessions, eras)
  const era = eras.find(({ scorerVersion }) => scorerVersion === session?.scorerVersion)
  const gate = gateBenchmarkTier(benchmarks, { stale: catalog.state === 'ok' && catalog.stale, family })
  const shown = useSessionResult(session, sessions)
  const nodes = Math.min(wantedNodes, maxNodes)
  const providerErrors = run.running && providerErrorLine(run.providerErrors, now)

  const noteText = (note: RunNote) => {
    if (typeof note === 'string') return note
    const { completeStatus, cancelledStatus, failedStatus } = forgeSeriesMessages
    const known = { finished: completeStatus, cancelled: cancelledStatus }[note.seriesStage as string]
    return formatMessage(known ?? failedStatus)
  }
  const note = run.note && noteText(run.note)

  return (
    <PageLayout removeTopPadding>
      <div aria-hidden className="h-12 shrink-0" />
      <ScrollArea className="min-h-0 flex-1">
        <div data-clear-of-chrome="true" className="mx-auto flex w-full max-w-5xl flex-col gap-4 px-qv-page pb-10">
          <PageHeader
            title="Benchmark"
            subtitle="Your fleet against frontier models on the same frozen build task, graded by running what it produces — not by asking a model what it thinks."
            actions={
              run.running ? (
                <Button
                  data-tour="bench-run"
                  icon={run.cancelling ? <Spinner /> : <Square aria-hidden className={toneText.err} />}
                  disabled={run.cancelling}
                  title={
                    run.cancelling
                      ? 'Cancelling — the engine, the vendor sim and the scorer are being stopped'
                      : 'Stop this run'
                  }
                  onClick={() => setAsksToCancel(true)}
                >
                  {run.cancelling ? 'Cancelling…' : 'Cancel run'}
                </Button>
              ) : (
                <Button
                  data-tour="bench-run"
                  variant="primary"
                  icon={<Play aria-hidden />}
                  disabled={!toolsReady || gate !== undefined}
                  title={gate}
                  onClick={() => void launch(() => window.desktopBridge.benchmarkRun(nodes, sampling), sampling)}
                >
                  Run benchmark
                </Button>
              )
            }
          />
          <BenchmarkToolsSetup onReady={setToolsReady} disabled={run.running} benchmarkName={benchmarkNames[family]} />
          {gate && !run.running && (
            <section aria-label="Benchmark availability" className="flex flex-wrap items-center gap-3">
              <p className={cn('min-w-0 flex-1 text-qv-body', toneText.warn)}>{gate}</p>
              <Button onClick={refreshCatalog}>Refresh benchmark</Button>
            </section>
          )}
          <Panel title="New run" headerRight={<span className={typeScale.meta}>{benchmarkNames[family]}</span>}>
            <div className="flex flex-col gap-4">
              <div data-tour="bench-nodes" className="flex items-center gap-3">
                <span className={typeScale.body}>Nodes</span>
                <Segmented
                  as="buttons"
                  aria-label="Nodes"
                  value={String(nodes)}
                  onChange={(value) => setWantedNodes(Number(value))}
                  options={BENCH_NODE_CHOICES.filter((count) => count <= maxNodes).map((count) => ({
                    value: String(count),
                    label: count,
                    disabled: run.running,
                  }))}
                />
              </div>
              <SamplingKnobs
                value={run.sampling ?? sampling}
                onChange={setSampling}
                active={run.running}
                onSaveDefaults={() => saveSamplingDefaults(sampling)}
              />
            </div>
          </Panel>
          {catalog.state === 'absent' && (
            <ToneBand tone="err">
              {`Catalog unreachable — no comparison rows. Sessions on this machine still render below; baselines return when ${BENCHMARK_BOARD_NAME} is reachable. (${catalog.message})`}
            </ToneBand>
          )}
          {catalog.state === 'ok' && catalog.stale && (
            <Chip tone="warn">
              {`catalog cached ${formatBenchmarkTime(catalog.fetchedAt) ?? (catalog.fetchedAt || 'at an unknown time')}`}
            </Chip>
          )}
          {run.running && (
            <>
              <BenchmarkActivity
                stage={displayedStage(run, swarm)}
                activity={run.activity}
                now={now}
                startedAt={run.startedAtMs}
                workdir={run.workdir}
              />
              {providerErrors && <ToneBand tone="warn">{providerErrors}</ToneBand>}
              {run.workdir && <SwarmRunPanel workingDir={run.workdir} run={swarm} />}
            </>
          )}
          {note && <ToneBand tone={statusTextTone(note)}>{note}</ToneBand>}
          {run.details && <TechnicalDetails text={run.details} />}
          {session && era && (
            <Panel key={benchmarkRunKey(session)} padded={false}>
              <SessionHeader
                title={benchmarkTitle(era.scorerVersion, era.title)}
                scorerVersion={session.scorerVersion}
                era={era.current ? 'current' : era.frozen ? 'frozen' : 'history'}
                when={formatBenchmarkTime(session.startedAt) ?? session.startedAt}
                session={session}
                onDelete={() => setToDelete(session)}
              />
              <SessionResult
                session={session}
                baselines={era.baselines}
                isCatalogAbsent={catalog.state === 'absent'}
                isFromCatalog={era.fromCatalog}
                result={shown?.result ?? null}
                shots={shown?.shots ?? []}
                onRetryScoring={() => {}}
                isRetryBusy={run.running}
                onRescore={() => {}}
                hasJustEnded={false}
              />
            </Panel>
          )}
        </div>
      </ScrollArea>
      <DeleteSessionDialog
        session={toDelete}
        onClose={() => setToDelete(null)}
        onDeleted={() => tell({ kind: 'sessions-changed' })}
        onFailure={(note) => tell({ kind: 'noted', note })}
      />
      <ConfirmationModal
        isOpen={asksToCancel && run.running}
        title="Cancel this benchmark run?"
        message="The engine, the vendor sim and the scorer are all stopped. No result is published. Saved build files and earlier scoring evidence are preserved."
        confirmLabel="Cancel the run"
        cancelLabel="Keep running"
        confirmVariant="destructive"
        onCancel={() => setAsksToCancel(false)}
        onConfirm={() => {
          setAsksToCancel(false)
          void cancel()
        }}
      />
    </PageLayout>
  )
}
