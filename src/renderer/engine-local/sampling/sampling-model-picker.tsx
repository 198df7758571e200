import type { EngineModel } from '../../../shared/protocol/mlx-engine/models.ts'
import { Chip } from '../../foundation/kit/chip.tsx'
import { SearchableSelect } from '../../foundation/kit/searchable-select.tsx'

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
  const listedIds = models?.map(({ id }) => id)
  const ids = new Set([...(listedIds ?? []), ...profileIds, ...(modelId ? [modelId] : [])])
  const options = [...ids].map((id) => ({ value: id, label: id }))
  const markOf = (id: string) => {
    if (!profileIds.includes(id)) return null
    if (!listedIds || listedIds.includes(id)) return <Chip>profile</Chip>
    return (
      <Chip tone="stopped" title="A saved profile for a model that is not in the models folder">
        not downloaded
      </Chip>
    )
  }
  return (
    <div data-tour="mlx-sampling-model">
      <SearchableSelect
        aria-label="Sampling model"
        options={options}
        value={options.find(({ value }) => value === modelId)}
        onChange={({ value }) => onSelect(value)}
        placeholder={options.length === 0 ? 'No local models yet' : 'Pick a model to tune'}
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
