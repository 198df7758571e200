import { defineMessages } from '../../../../i18n/define-messages.ts'

export const scheduleModalMessages = defineMessages({
  editSchedule: { id: 'scheduleModal.editSchedule', defaultMessage: 'Edit schedule' },
  createNewSchedule: { id: 'scheduleModal.createNewSchedule', defaultMessage: 'Create schedule' },
  nameLabel: { id: 'scheduleModal.nameLabel', defaultMessage: 'Name' },
  namePlaceholder: { id: 'scheduleModal.namePlaceholder', defaultMessage: 'e.g., daily-summary-job' },
  sourceLabel: { id: 'scheduleModal.sourceLabel', defaultMessage: 'Source' },
  yaml: { id: 'scheduleModal.yaml', defaultMessage: 'YAML' },
  deepLink: { id: 'scheduleModal.deepLink', defaultMessage: 'Deep link' },
  browseYaml: { id: 'scheduleModal.browseYaml', defaultMessage: 'Browse for YAML file...' },
  selected: { id: 'scheduleModal.selected', defaultMessage: 'Selected: {path}' },
  deepLinkPlaceholder: {
    id: 'scheduleModal.deepLinkPlaceholder',
    defaultMessage: 'Paste quorvane-agent://recipe link here...',
  },
  recipeParsed: { id: 'scheduleModal.recipeParsed', defaultMessage: 'Recipe parsed successfully' },
  recipeTitle: { id: 'scheduleModal.recipeTitle', defaultMessage: 'Title: {title}' },
  recipeDescription: { id: 'scheduleModal.recipeDescription', defaultMessage: 'Description: {description}' },
  scheduleLabel: { id: 'scheduleModal.scheduleLabel', defaultMessage: 'Schedule' },
  cancel: { id: 'scheduleModal.cancel', defaultMessage: 'Cancel' },
  updating: { id: 'scheduleModal.updating', defaultMessage: 'Updating...' },
  creating: { id: 'scheduleModal.creating', defaultMessage: 'Creating...' },
  updateSchedule: { id: 'scheduleModal.updateSchedule', defaultMessage: 'Update schedule' },
  createSchedule: { id: 'scheduleModal.createSchedule', defaultMessage: 'Create schedule' },
  invalidDeepLink: {
    id: 'scheduleModal.invalidDeepLink',
    defaultMessage: 'Invalid deep link. Please use a quorvane-agent://recipe link.',
  },
  failedReadFile: { id: 'scheduleModal.failedReadFile', defaultMessage: 'Failed to read the selected file.' },
  failedParseRecipe: { id: 'scheduleModal.failedParseRecipe', defaultMessage: 'Failed to parse recipe from file.' },
  invalidFileType: {
    id: 'scheduleModal.invalidFileType',
    defaultMessage: 'Invalid file type: Please select a YAML file (.yaml or .yml)',
  },
  scheduleIdRequired: { id: 'scheduleModal.scheduleIdRequired', defaultMessage: 'Schedule ID is required.' },
  provideValidRecipe: {
    id: 'scheduleModal.provideValidRecipe',
    defaultMessage: 'Please provide a valid recipe source.',
  },
  folderLabel: { id: 'scheduleModal.folderLabel', defaultMessage: 'Runs in folder' },
  chooseFolder: { id: 'scheduleModal.chooseFolder', defaultMessage: 'Choose folder...' },
  noFolder: {
    id: 'scheduleModal.noFolder',
    defaultMessage: 'No folder yet. This schedule does not run until you choose one.',
  },
  folderRequired: { id: 'scheduleModal.folderRequired', defaultMessage: 'Choose the folder this schedule runs in.' },
  fileTooLarge: {
    id: 'scheduleModal.fileTooLarge',
    defaultMessage: 'This file is too large. Recipes can’t be larger than 1 MB.',
  },
})
