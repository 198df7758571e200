import { formatBytes } from '../../../../shared/figures/sizes.ts'
import type { ModelCard, ModelCardFile } from '../../../../shared/protocol/mlx-engine/models.ts'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { type Column, DataTable } from '../../../foundation/kit/data-table.tsx'
import { EmptyState } from '../../../foundation/kit/empty-state.tsx'
import { Panel } from '../../../foundation/kit/panel.tsx'
import { surfaces, tabularNums, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { MarkdownContent } from '../../../foundation/markdown/markdown-content.tsx'
import { HUB_HOST, modelHubPage, openOutside } from './hub-addresses.ts'
import { hubLinkClass } from './model-licence.tsx'

const FILE_COLUMNS: Column<ModelCardFile>[] = [
  {
    key: 'path',
    header: 'File',
    cell: ({ path }) => <span className={cn('wrap-anywhere', typeScale.mono)}>{path}</span>,
  },
  {
    key: 'size',
    header: 'Size',
    numeric: true,
    className: 'whitespace-nowrap',
    cell: (file) => formatBytes(file.sizeBytes),
  },
]

/** A repository's tags, README and files. */
export function ModelCardBody({ repoId, card }: { repoId: string; card: ModelCard }) {
  return (
    <>
      <div className="flex flex-wrap gap-1.5 empty:hidden">
        {[...new Set(card.tags)].map((tag) => (
          <Chip fit key={tag}>
            {tag}
          </Chip>
        ))}
      </div>
      {card.readmeTruncated && (
        <p className={cn('px-4 py-3', surfaces.card, typeScale.bodyMuted)}>
          This README was truncated —{' '}
          <button
            type="button"
            className={cn('wrap-anywhere', hubLinkClass)}
            onClick={() => void openOutside(modelHubPage(repoId))}
          >
            read the full page on {HUB_HOST}/{repoId}
          </button>
        </p>
      )}
      <Panel>
        {card.readmeMarkdown ? (
          <div data-testid="mlx-model-card-readme">
            <MarkdownContent content={card.readmeMarkdown} />
          </div>
        ) : (
          <p className={typeScale.bodyMuted}>This repo has no README.</p>
        )}
      </Panel>
      <Panel
        title="Files"
        count={card.files.length}
        padded={false}
        headerRight={<span className={cn(typeScale.meta, tabularNums)}>{formatBytes(card.totalBytes)} total</span>}
      >
        <DataTable
          dense
          aria-label="Repository files"
          columns={FILE_COLUMNS}
          rows={card.files}
          rowKey={({ path }) => path}
          empty={<EmptyState size="section" title="No files" body="The repo tree lists nothing." />}
        />
      </Panel>
    </>
  )
}
