import { useIntl } from 'react-intl'
import { formatCount } from '../../../../shared/figures/counts.ts'

/** A short count, with the whole number on hover. */
export const HubCount = ({ count, of }: { count: number; of: 'downloads' | 'likes' }) => (
  <span title={`${useIntl().formatNumber(count)} ${of}`}>{formatCount(count)}</span>
)
