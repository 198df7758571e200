import { scheduleNameOf } from '../schedules/editor/schedule-name.ts'

/** The name that is proposed for an export. */
export const recipeFileName = (title: string) => `${scheduleNameOf(title).replace(/^-|-$/g, '')}.yaml`
