import type { EngineModel } from '../../../../shared/protocol/mlx-engine/models.ts'
import type { DraftField, ProfileDrafts } from '../profile-drafts.ts'

export interface ProfileRowProps {
  /** Absent when the model is not in the models folder. */
  model: EngineModel | undefined
  drafts: ProfileDrafts
  setDraft: (field: DraftField, text: string) => void
}
