import { defineMessages } from '../../../i18n/define-messages.ts'

export const importViewMessages = defineMessages({
  marloMigrateIntro: {
    id: 'importView.marloMigrateIntro',
    defaultMessage: 'Migrate your own recipes and loops from another marlo setup.',
  },
})

export const marloImportSectionMessages = defineMessages({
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
      '{count, plural, one {Importing replaces this recipe.} other {Importing replaces these recipes.}} This cannot be undone.',
  },
  replace: { id: 'marloImportSection.replace', defaultMessage: 'Replace' },
  cancel: { id: 'marloImportSection.cancel', defaultMessage: 'Cancel' },
  rowImporting: { id: 'marloImportSection.rowImporting', defaultMessage: 'Importing' },
  rowImported: { id: 'marloImportSection.rowImported', defaultMessage: 'Imported' },
  rowKept: { id: 'marloImportSection.rowKept', defaultMessage: 'Saved recipe kept' },
  rowFailed: { id: 'marloImportSection.rowFailed', defaultMessage: 'Failed' },
})
