import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const recipesViewMessages = defineMessages<{
  deleteRecipeTitle: NoValues
  deleteRecipeConfirm: { title: string }
  deleteRecipeDetail: NoValues
  deleteRecipeTakes: { what: 'both' | 'schedule' | 'command' }
  deleteRecipeConfirmButton: NoValues
  recipeDeletedSuccess: NoValues
  deeplinkCopiedTitle: NoValues
  deeplinkCopiedMsg: NoValues
  copyFailedTitle: NoValues
  copyDeeplinkFailedMsg: NoValues
  yamlCopiedTitle: NoValues
  yamlCopiedMsg: NoValues
  copyYamlFailedMsg: NoValues
  exportRecipeDialogTitle: NoValues
  yamlFiles: NoValues
  allFiles: NoValues
  recipeExportedTitle: NoValues
  recipeExportedMsg: { filePath: string }
  exportFailedTitle: NoValues
  exportFailedMsg: NoValues
  scheduleSavedTitle: NoValues
  scheduleSavedMsg: { schedule: string }
  scheduleRemovedTitle: NoValues
  scheduleRemovedMsg: NoValues
  slashCommandSavedTitle: NoValues
  slashCommandSavedMsg: { command: string }
  slashCommandRemovedTitle: NoValues
  slashCommandRemovedMsg: NoValues
  runs: { schedule: string }
  nothingToDo: NoValues
  editSlashCommand: NoValues
  addSlashCommand: NoValues
  useRecipe: NoValues
  openInNewWindow: NoValues
  editRecipe: NoValues
  shareRecipe: NoValues
  copyDeeplink: NoValues
  copyYaml: NoValues
  exportToFile: NoValues
  editSchedule: NoValues
  addSchedule: NoValues
  deleteRecipe: NoValues
  errorLoadingRecipes: NoValues
  tryAgain: NoValues
  noSavedRecipes: NoValues
  noSavedRecipesDescription: NoValues
  noMatchingRecipes: NoValues
  adjustSearchTerms: NoValues
  recipesTitle: NoValues
  createRecipe: NoValues
  recipesDescriptionEmpty: NoValues
  recipesDescription: { shortcut: string }
  searchRecipesPlaceholder: NoValues
  scheduleDialogTitle: { action: 'Add' | 'Edit' }
  removeSchedule: NoValues
  cancel: NoValues
  save: NoValues
  slashCommandTitle: NoValues
  slashCommandDescription: NoValues
  slashCommandPlaceholder: NoValues
  slashCommandUsageHint: { command: string }
  remove: NoValues
}>({
  deleteRecipeTitle: { id: 'recipesView.deleteRecipeTitle', defaultMessage: 'Delete Recipe' },
  deleteRecipeConfirm: {
    id: 'recipesView.deleteRecipeConfirm',
    defaultMessage: 'Are you sure you want to delete "{title}"?',
  },
  deleteRecipeDetail: { id: 'recipesView.deleteRecipeDetail', defaultMessage: 'Recipe file will be deleted.' },
  deleteRecipeTakes: {
    id: 'recipesView.deleteRecipeTakes',
    defaultMessage:
      '{what, select, schedule {Its schedule goes with it.} command {Its slash command goes with it.} other {Its schedule and its slash command go with it.}}',
  },
  deleteRecipeConfirmButton: { id: 'recipesView.deleteRecipeConfirmButton', defaultMessage: 'Delete' },
  recipeDeletedSuccess: { id: 'recipesView.recipeDeletedSuccess', defaultMessage: 'Recipe deleted successfully' },
  deeplinkCopiedTitle: { id: 'recipesView.deeplinkCopiedTitle', defaultMessage: 'Deeplink copied' },
  deeplinkCopiedMsg: {
    id: 'recipesView.deeplinkCopiedMsg',
    defaultMessage: 'Recipe deeplink has been copied to clipboard',
  },
  copyFailedTitle: { id: 'recipesView.copyFailedTitle', defaultMessage: 'Copy failed' },
  copyDeeplinkFailedMsg: {
    id: 'recipesView.copyDeeplinkFailedMsg',
    defaultMessage: 'Failed to copy deeplink to clipboard',
  },
  yamlCopiedTitle: { id: 'recipesView.yamlCopiedTitle', defaultMessage: 'YAML copied' },
  yamlCopiedMsg: { id: 'recipesView.yamlCopiedMsg', defaultMessage: 'Recipe YAML has been copied to clipboard' },
  copyYamlFailedMsg: { id: 'recipesView.copyYamlFailedMsg', defaultMessage: 'Failed to copy recipe YAML to clipboard' },
  exportRecipeDialogTitle: { id: 'recipesView.exportRecipeDialogTitle', defaultMessage: 'Export Recipe' },
  yamlFiles: { id: 'recipesView.yamlFiles', defaultMessage: 'YAML Files' },
  allFiles: { id: 'recipesView.allFiles', defaultMessage: 'All Files' },
  recipeExportedTitle: { id: 'recipesView.recipeExportedTitle', defaultMessage: 'Recipe exported' },
  recipeExportedMsg: { id: 'recipesView.recipeExportedMsg', defaultMessage: 'Recipe saved to {filePath}' },
  exportFailedTitle: { id: 'recipesView.exportFailedTitle', defaultMessage: 'Export failed' },
  exportFailedMsg: { id: 'recipesView.exportFailedMsg', defaultMessage: 'Failed to export recipe to file' },
  scheduleSavedTitle: { id: 'recipesView.scheduleSavedTitle', defaultMessage: 'Schedule saved' },
  scheduleSavedMsg: { id: 'recipesView.scheduleSavedMsg', defaultMessage: 'Recipe will run {schedule}' },
  scheduleRemovedTitle: { id: 'recipesView.scheduleRemovedTitle', defaultMessage: 'Schedule removed' },
  scheduleRemovedMsg: {
    id: 'recipesView.scheduleRemovedMsg',
    defaultMessage: 'Recipe will no longer run automatically',
  },
  slashCommandSavedTitle: { id: 'recipesView.slashCommandSavedTitle', defaultMessage: 'Slash command saved' },
  slashCommandSavedMsg: { id: 'recipesView.slashCommandSavedMsg', defaultMessage: 'Use /{command} to run this recipe' },
  slashCommandRemovedTitle: { id: 'recipesView.slashCommandRemovedTitle', defaultMessage: 'Slash command removed' },
  slashCommandRemovedMsg: {
    id: 'recipesView.slashCommandRemovedMsg',
    defaultMessage: 'Recipe slash command has been removed',
  },
  runs: { id: 'recipesView.runs', defaultMessage: 'Runs {schedule}' },
  nothingToDo: {
    id: 'recipesView.nothingToDo',
    defaultMessage: 'This recipe says nothing to do. Give it instructions or a prompt to use it.',
  },
  editSlashCommand: { id: 'recipesView.editSlashCommand', defaultMessage: 'Edit slash command' },
  addSlashCommand: { id: 'recipesView.addSlashCommand', defaultMessage: 'Add slash command' },
  useRecipe: { id: 'recipesView.useRecipe', defaultMessage: 'Use recipe' },
  openInNewWindow: { id: 'recipesView.openInNewWindow', defaultMessage: 'Open in new window' },
  editRecipe: { id: 'recipesView.editRecipe', defaultMessage: 'Edit recipe' },
  shareRecipe: { id: 'recipesView.shareRecipe', defaultMessage: 'Share recipe' },
  copyDeeplink: { id: 'recipesView.copyDeeplink', defaultMessage: 'Copy Deeplink' },
  copyYaml: { id: 'recipesView.copyYaml', defaultMessage: 'Copy YAML' },
  exportToFile: { id: 'recipesView.exportToFile', defaultMessage: 'Export to File' },
  editSchedule: { id: 'recipesView.editSchedule', defaultMessage: 'Edit schedule' },
  addSchedule: { id: 'recipesView.addSchedule', defaultMessage: 'Add schedule' },
  deleteRecipe: { id: 'recipesView.deleteRecipe', defaultMessage: 'Delete recipe' },
  errorLoadingRecipes: { id: 'recipesView.errorLoadingRecipes', defaultMessage: 'Error Loading Recipes' },
  tryAgain: { id: 'recipesView.tryAgain', defaultMessage: 'Try Again' },
  noSavedRecipes: { id: 'recipesView.noSavedRecipes', defaultMessage: 'No recipes yet' },
  noSavedRecipesDescription: {
    id: 'recipesView.noSavedRecipesDescription',
    defaultMessage: 'Save one from a session, create one here, or import one someone shared with you.',
  },
  noMatchingRecipes: { id: 'recipesView.noMatchingRecipes', defaultMessage: 'No matching recipes found' },
  adjustSearchTerms: { id: 'recipesView.adjustSearchTerms', defaultMessage: 'Try adjusting your search terms' },
  recipesTitle: { id: 'recipesView.recipesTitle', defaultMessage: 'Recipes' },
  createRecipe: { id: 'recipesView.createRecipe', defaultMessage: 'Create recipe' },
  recipesDescriptionEmpty: {
    id: 'recipesView.recipesDescriptionEmpty',
    defaultMessage: 'Start a session from a saved setup.',
  },
  recipesDescription: {
    id: 'recipesView.recipesDescription',
    defaultMessage: 'Start a session from a saved setup. {shortcut} to search.',
  },
  searchRecipesPlaceholder: { id: 'recipesView.searchRecipesPlaceholder', defaultMessage: 'Search recipes...' },
  scheduleDialogTitle: {
    id: 'recipesView.scheduleDialogTitle',
    defaultMessage: '{action, select, Edit {Edit Schedule} other {Add Schedule}}',
  },
  removeSchedule: { id: 'recipesView.removeSchedule', defaultMessage: 'Remove Schedule' },
  cancel: { id: 'recipesView.cancel', defaultMessage: 'Cancel' },
  save: { id: 'recipesView.save', defaultMessage: 'Save' },
  slashCommandTitle: { id: 'recipesView.slashCommandTitle', defaultMessage: 'Slash Command' },
  slashCommandDescription: {
    id: 'recipesView.slashCommandDescription',
    defaultMessage: 'Set a slash command to quickly run this recipe from any session',
  },
  slashCommandPlaceholder: { id: 'recipesView.slashCommandPlaceholder', defaultMessage: 'command-name' },
  slashCommandUsageHint: {
    id: 'recipesView.slashCommandUsageHint',
    defaultMessage: 'Use /{command} in any session to run this recipe',
  },
  remove: { id: 'recipesView.remove', defaultMessage: 'Remove' },
})
