import type { ComponentType } from 'react'
import type { MlxSection } from '../foundation/navigation/page-paths.ts'
import { createPlace } from '../foundation/places/create-place.ts'

export interface EngineSectionProps {
  tab: MlxSection
  onTabChange: (tab: MlxSection) => void
  onOpenNodes: () => void
}

export const engineTab = createPlace<ComponentType<EngineSectionProps>>('The local engine’s tab on the Providers page')
