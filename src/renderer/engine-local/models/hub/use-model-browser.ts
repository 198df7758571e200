import { useEffect, useRef, useState } from 'react'
import { errorText } from '../../../../shared/error-text.ts'
import type { BrowseHit } from '../../../../shared/protocol/mlx-engine/models.ts'
import { browseModels } from '../../../serving/local-engine/models-client.ts'

const PAGE_SIZE = 20

export interface HubSearch {
  sort: 'downloads' | 'newest'
  query: string
  author: string | null
  quant: string | null
  arch: string | null
}

interface Found {
  /** Null until the first answer, and after a first page that failed. */
  hits: BrowseHit[] | null
  nextCursor: string | null
  loading: boolean
  loadingMore: boolean
  error: string | null
}

const EVERYTHING: HubSearch = { sort: 'downloads', query: '', author: null, quant: null, arch: null }
const NOTHING: Found = { hits: null, nextCursor: null, loading: false, loadingMore: false, error: null }

/** The ranking moves between two pages, so the second may repeat some of the first. */
const withoutRepeats = (hits: BrowseHit[]) => hits.filter((hit, at) => hits.findIndex(({ id }) => id === hit.id) === at)

export type ModelBrowser = ReturnType<typeof useModelBrowser>

export function useModelBrowser() {
  const [queryText, setQueryText] = useState('')
  const [search, setSearch] = useState(EVERYTHING)
  const [found, setFound] = useState({ ...NOTHING, loading: true })
  const newest = useRef(0)

  useEffect(() => {
    const number = ++newest.current
    const take = (outcome: Partial<Found>) => number === newest.current && setFound({ ...NOTHING, ...outcome })
    setFound(({ hits }) => ({ ...NOTHING, hits, loading: true }))
    browseModels({ ...search, limit: PAGE_SIZE }).then(
      ({ hits, nextCursor }) => take({ hits: withoutRepeats(hits), nextCursor: nextCursor || null }),
      (error) => take({ error: errorText(error, 'Hugging Face browse failed.') }),
    )
  }, [search])

  async function loadMore() {
    if (!found.nextCursor || found.loadingMore) return
    const number = newest.current
    setFound({ ...found, loadingMore: true, error: null })
    const outcome = await browseModels({ ...search, cursor: found.nextCursor, limit: PAGE_SIZE }).then(
      ({ hits, nextCursor }) => ({
        hits: withoutRepeats([...(found.hits ?? []), ...hits]),
        nextCursor: nextCursor || null,
      }),
      (error) => ({ error: errorText(error, 'Loading the next page failed.') }),
    )
    if (number === newest.current) setFound({ ...found, error: null, ...outcome })
  }

  function refine(change: Partial<HubSearch>) {
    const next = { ...search, ...change }
    // The same search again is the way to try again after a failure.
    if (found.error || JSON.stringify(next) !== JSON.stringify(search)) setSearch(next)
  }

  const commitQuery = () => refine({ query: queryText.trim() })

  return { ...search, ...found, queryText, setQueryText, commitQuery, refine, loadMore }
}
