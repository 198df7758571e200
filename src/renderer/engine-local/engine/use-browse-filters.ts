import { useEffect, useRef, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import type { BrowseFilters } from '../../../shared/protocol/mlx-engine/models.ts'
import { readBrowseFilters } from '../../serving/local-engine/models-client.ts'

/** The words by which the hub can be filtered: read once, when they are first wanted. */
export function useBrowseFilters(isWanted: boolean) {
  const [read, setRead] = useState<{ value: BrowseFilters | null; error: string | null }>({ value: null, error: null })
  const isAsked = useRef(false)
  useEffect(() => {
    if (!isWanted || isAsked.current) return
    isAsked.current = true
    readBrowseFilters().then(
      (value) => setRead({ value, error: null }),
      (failure) => setRead({ value: null, error: errorText(failure, 'Could not load the filter vocabularies.') }),
    )
  }, [isWanted])
  return read
}
