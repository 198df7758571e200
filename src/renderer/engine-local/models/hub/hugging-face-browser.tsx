import type { FormEvent } from 'react'
import type { BrowseFilters } from '../../../../shared/protocol/mlx-engine/models.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { Panel } from '../../../foundation/kit/panel.tsx'
import { Segmented } from '../../../foundation/kit/segmented.tsx'
import { Spinner } from '../../../foundation/kit/spinner.tsx'
import { StatusRow } from '../../../foundation/kit/status-row.tsx'
import { Toolbar } from '../../../foundation/kit/toolbar.tsx'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { type HitsProps, HitsTable } from './hits-table.tsx'
import { ModelFilterDropdown } from './model-filter-dropdown.tsx'
import type { ModelBrowser } from './use-model-browser.ts'

export interface Vocabulary {
  filters: BrowseFilters | null
  filtersError: string | null
}

const FILTERS = [
  { label: 'Provider', field: 'author', words: 'authors' },
  { label: 'Quant', field: 'quant', words: 'quants' },
  { label: 'Arch', field: 'arch', words: 'archs' },
] as const

const SORTS = [
  { value: 'downloads', label: 'Top downloads' },
  { value: 'newest', label: 'Latest' },
] as const

function SearchForm({ browser, filters, filtersError }: Vocabulary & { browser: ModelBrowser }) {
  function submit(event: FormEvent) {
    event.preventDefault()
    browser.commitQuery()
  }
  const controls = (
    <>
      <Button type="submit" aria-label="Search">
        Search
      </Button>
      {FILTERS.map(({ label, field, words }) => (
        <ModelFilterDropdown
          key={field}
          label={label}
          value={browser[field]}
          options={filters?.[words] ?? []}
          onChange={(value) => browser.refine({ [field]: value })}
        />
      ))}
      {filters?.refreshError && (
        <Chip tone="warn" title={`Vocabulary refresh failed — serving the previous crawl. ${filters.refreshError}`}>
          vocabulary may be stale
        </Chip>
      )}
      {filtersError && (
        <Chip fit tone="warn" title={filtersError}>
          filter vocabulary unavailable — free text still works
        </Chip>
      )}
    </>
  )
  return (
    <form onSubmit={submit} className="px-4 py-3">
      <Toolbar
        aria-label="Hugging Face browser"
        className="h-auto flex-wrap *:nth-2:contents"
        search={{
          value: browser.queryText,
          onChange: browser.setQueryText,
          placeholder: 'Search MLX models by name…',
          'aria-label': 'Search Hugging Face',
        }}
        filters={controls}
        actions={
          <Segmented
            aria-label="Sort"
            options={SORTS}
            value={browser.sort}
            onChange={(sort) => browser.refine({ sort })}
          />
        }
      />
    </form>
  )
}

export function HuggingFaceBrowser({ filters, filtersError, ...table }: HitsProps & Vocabulary) {
  const { browser } = table
  const { hits, error, loading, loadingMore, nextCursor } = browser
  return (
    <Panel
      title="Hugging Face — MLX models"
      count={hits?.length}
      padded={false}
      headerRight={loading && <Chip icon={<Spinner />}>loading</Chip>}
    >
      <SearchForm browser={browser} filters={filters} filtersError={filtersError} />
      {hits && <HitsTable {...table} />}
      <div className={cn('flex flex-col gap-3 px-4 pb-3', hits && 'border-t border-qv-border pt-3')}>
        {/* Below the table, where "Load more" was pressed; a first page that failed leaves no table. */}
        {error && <StatusRow tone="err" label="Browse failed" text={error} />}
        {nextCursor && !loading && (
          <Button
            className="self-center"
            icon={loadingMore && <Spinner />}
            disabled={loadingMore}
            onClick={() => void browser.loadMore()}
          >
            Load more
          </Button>
        )}
        <p className={typeScale.meta}>
          Filters match Hugging Face tags server-side
          {filters
            ? ` — vocabularies sampled live from ${filters.sampledRepos} MLX repos; type in a filter to search them, or apply any free text.`
            : ' — type in a filter to search its vocabulary, or apply any free text.'}{' '}
          A model whose quant appears only in its name is excluded by those filters but still findable via search. Click
          a row for its full model card.
        </p>
      </div>
    </Panel>
  )
}
