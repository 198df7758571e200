import { useIntl } from 'react-intl'
import { formatCount } from '../../../../shared/figures/counts.ts'
import { hitMessages as messages } from './messages.ts'

const WORDS = { downloads: messages.downloadCount, likes: messages.likeCount }

/** A short count, with the whole number on hover. */
export const HubCount = ({ count, of }: { count: number; of: 'downloads' | 'likes' }) => (
  <span title={useIntl().formatMessage(WORDS[of], { count })}>{formatCount(count)}</span>
)
