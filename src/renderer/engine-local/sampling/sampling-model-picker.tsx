import { useIntl } from 'react-intl'
import type { EngineModel } from '../../../shared/protocol/mlx-engine/models.ts'
import { Chip } from '../../foundation/kit/chip.tsx'
import { SearchableSelect } from '../../foundation/kit/searchable-select.tsx'
import { samplingMessages as messages } from './messages.ts'

export function SamplingModelPicker({
  models,
  profileIds,
  modelId,
  onSelect,
}: {
  /** Null while they are not listed: no model can be called missing then. */
  models: EngineModel[] | null
  profileIds: string[]
  modelId: string | null
  onSelect: (modelId: string) => void
}) {
  const { formatMessage } = useIntl()
  const listedIds = models?.map(({ id }) => id)
  const ids = new Set([...(listedIds ?? []), ...profileIds, ...(modelId ? [modelId] : [])])
  const options = [...ids].map((id) => ({ value: id, label: id }))
  const markOf = (id: string) => {
    if (!profileIds.includes(id)) return null
    if (!listedIds || listedIds.includes(id)) return <Chip>{formatMessage(messages.hasProfile)}</Chip>
    return (
      <Chip tone="stopped" title={formatMessage(messages.notDownloadedTitle)}>
        {formatMessage(messages.notDownloaded)}
      </Chip>
    )
  }
  return (
    <div data-tour="mlx-sampling-model">
      <SearchableSelect
        aria-label={formatMessage(messages.samplingModel)}
        options={options}
        value={options.find(({ value }) => value === modelId)}
        onChange={({ value }) => onSelect(value)}
        placeholder={formatMessage(options.length === 0 ? messages.samplingNoModels : messages.samplingPickModel)}
        renderOption={({ value }) => (
          <span className="flex items-center gap-2">
            <span title={value} className="truncate font-mono text-qv-mono">
              {value}
            </span>
            {markOf(value)}
          </span>
        )}
      />
    </div>
  )
}
