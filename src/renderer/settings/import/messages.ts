import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const importViewMessages = defineMessages<{
  marloMigrateIntro: NoValues
}>({
  marloMigrateIntro: {
    id: 'importView.marloMigrateIntro',
    defaultMessage: 'Migrate your own recipes and loops from another marlo setup.',
  },
})

export const marloImportSectionMessages = defineMessages<{
  title: NoValues
  chooseSource: NoValues
  pickPrompt: NoValues
  scanning: { dir: string }
  nothingFound: { dir: string }
  recipesHeader: { count: number }
  importRecipes: { count: number }
  importedRecipes: { ok: number }
  importedRecipesWithFailures: { ok: number; failed: number }
  loopsHeader: { count: number }
  loopNotImported: { id: string; cron: string }
  scheduleUnreadable: { error: string }
  scheduleNotAList: NoValues
  replaceTitle: { count: number }
  replaceMessage: { count: number }
  replace: NoValues
  cancel: NoValues
  rowImporting: NoValues
  rowImported: NoValues
  rowKept: NoValues
  rowFailed: NoValues
}>({
  title: { id: 'marloImportSection.title', defaultMessage: 'From another marlo' },
  chooseSource: { id: 'marloImportSection.chooseSource', defaultMessage: 'Choose source folder' },
  pickPrompt: {
    id: 'marloImportSection.pickPrompt',
    defaultMessage: 'Pick another marlo config/data folder to import its recipes.',
  },
  scanning: { id: 'marloImportSection.scanning', defaultMessage: 'Scanning {dir}…' },
  nothingFound: { id: 'marloImportSection.nothingFound', defaultMessage: 'No recipes found under {dir}.' },
  recipesHeader: { id: 'marloImportSection.recipesHeader', defaultMessage: 'Recipes ({count})' },
  importRecipes: {
    id: 'marloImportSection.importRecipes',
    defaultMessage: 'Import {count, plural, one {# recipe} other {# recipes}}',
  },
  importedRecipes: {
    id: 'marloImportSection.importedRecipes',
    defaultMessage: 'Imported {ok, plural, one {# recipe} other {# recipes}}',
  },
  importedRecipesWithFailures: {
    id: 'marloImportSection.importedRecipesWithFailures',
    defaultMessage: 'Imported {ok, plural, one {# recipe} other {# recipes}}, {failed} failed',
  },
  loopsHeader: { id: 'marloImportSection.loopsHeader', defaultMessage: 'Loops ({count})' },
  loopNotImported: {
    id: 'marloImportSection.loopNotImported',
    defaultMessage: 'Loops are no longer imported — {id} ({cron}). Recipes still import.',
  },
  scheduleUnreadable: {
    id: 'marloImportSection.scheduleUnreadable',
    defaultMessage: 'schedule.json could not be read: {error}',
  },
  scheduleNotAList: {
    id: 'marloImportSection.scheduleNotAList',
    defaultMessage: 'schedule.json could not be read: it is not a list of schedules',
  },
  replaceTitle: {
    id: 'marloImportSection.replaceTitle',
    defaultMessage: '{count, plural, one {Replace # saved recipe?} other {Replace # saved recipes?}}',
  },
  replaceMessage: {
    id: 'marloImportSection.replaceMessage',
    defaultMessage:
      '{count, plural, one {The import would replace this one.} other {The import would replace these.}} That cannot be undone.',
  },
  replace: { id: 'marloImportSection.replace', defaultMessage: 'Replace' },
  cancel: { id: 'marloImportSection.cancel', defaultMessage: 'Cancel' },
  rowImporting: { id: 'marloImportSection.rowImporting', defaultMessage: 'Importing' },
  rowImported: { id: 'marloImportSection.rowImported', defaultMessage: 'Imported' },
  rowKept: { id: 'marloImportSection.rowKept', defaultMessage: 'The saved recipe stays' },
  rowFailed: { id: 'marloImportSection.rowFailed', defaultMessage: 'Failed' },
})
