import Plus from 'lucide-react/icons/plus'
import { useMemo } from 'react'
import { useIntl } from 'react-intl'
import { useLocation, useNavigate } from 'react-router'
import { Button } from '../../foundation/kit/button.tsx'
import { SectionHeader } from '../../foundation/kit/section-header.tsx'
import {
  SectionFoldButton,
  SidebarNavItem,
  sidebarHintClass,
  useSectionFolded,
  useSectionFoldLabel,
} from '../../foundation/sidebar/sidebar-kit.tsx'
import { useBenchmarkCatalog } from '../eras/benchmark-catalog.ts'
import { BENCHMARK_PATH, NEW_RUN_ROUTE } from '../eras/benchmark-routes.ts'
import { useBenchmarkSessions } from '../eras/benchmark-sessions.ts'
import { groupBenchmarkEras } from '../eras/group-benchmark-eras.ts'
import { BenchmarkEras } from './benchmark-eras.tsx'
import { benchmarkSectionMessages as messages } from './messages.ts'

/** The benchmark runs of this machine, under the benchmark that each was made of. */
export function BenchmarkNavSection({ className }: { className?: string }) {
  const { formatMessage } = useIntl()
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const [isFolded, toggleFold] = useSectionFolded('benchmark')
  const title = formatMessage(messages.title)
  const foldLabel = useSectionFoldLabel(isFolded, title)
  const { sessions, isLoaded } = useBenchmarkSessions()
  const catalog = useBenchmarkCatalog()
  const eras = useMemo(
    () => groupBenchmarkEras(sessions, catalog.state === 'ok' ? catalog.benchmarks : undefined),
    [sessions, catalog],
  )
  return (
    <section data-testid="benchmark-section" className={className}>
      <SectionHeader
        tourId="benchmark"
        className="px-2"
        title={
          <span className="flex items-center gap-1">
            <SectionFoldButton collapsed={isFolded} onToggle={toggleFold} label={foldLabel} testId="benchmark-fold" />
            <SidebarNavItem
              label={title}
              active={pathname === BENCHMARK_PATH}
              onClick={() => navigate(BENCHMARK_PATH)}
              testId="benchmark-title"
            />
          </span>
        }
        count={sessions.length}
        right={
          <Button
            variant="ghost"
            size="sm"
            iconOnly
            icon={<Plus />}
            aria-label={formatMessage(messages.newRun)}
            title={formatMessage(messages.newRun)}
            className="text-qv-accent-text"
            onClick={() => navigate(NEW_RUN_ROUTE)}
          />
        }
      />
      {!isFolded && isLoaded && eras.length === 0 && (
        <p className={sidebarHintClass}>{formatMessage(messages.empty)}</p>
      )}
      {!isFolded && eras.length > 0 && <BenchmarkEras eras={eras} />}
    </section>
  )
}
