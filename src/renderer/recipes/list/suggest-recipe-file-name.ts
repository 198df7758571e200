import { suggestScheduleName } from '../schedules/editor/suggest-schedule-name.ts'

/** Returns the suggested file name for an export. */
export const suggestRecipeFileName = (title: string) => `${suggestScheduleName(title).replace(/^-|-$/g, '')}.yaml`
