import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { BrowseFilters } from '../../../shared/protocol/mlx-engine/models.ts'
import { readBrowseFilters } from '../../serving/local-engine/models-client.ts'
import { hubMessages as messages } from '../models/hub/messages.ts'

/** The words by which the hub can be filtered: read once, when they are first wanted. */
export function useBrowseFilters(isWanted: boolean) {
  const { formatMessage } = useIntl()
  const [read, setRead] = useState<{ value: BrowseFilters | null; error: string | null }>({ value: null, error: null })
  const isAsked = useRef(false)
  useEffect(() => {
    if (!isWanted || isAsked.current) return
    isAsked.current = true
    readBrowseFilters().then(
      (value) => setRead({ value, error: null }),
      (failure) => setRead({ value: null, error: errorText(failure, formatMessage(messages.vocabularyUnread)) }),
    )
  }, [isWanted, formatMessage])
  return read
}
