import { defineMessages } from '../../../../i18n/define-messages.ts'

export const subRecipeEditorMessages = defineMessages({
  label: { id: 'subRecipeEditor.label', defaultMessage: 'Subrecipes' },
  createNew: { id: 'subRecipeEditor.createNew', defaultMessage: 'Create new subrecipe' },
  addExisting: { id: 'subRecipeEditor.addExisting', defaultMessage: 'Add existing' },
  description: {
    id: 'subRecipeEditor.description',
    defaultMessage:
      'Subrecipes are recipes that can be called as tools during execution. They enable multi-step workflows and reusable components.',
  },
  sequential: { id: 'subRecipeEditor.sequential', defaultMessage: 'Sequential' },
  preconfiguredValues: { id: 'subRecipeEditor.preconfiguredValues', defaultMessage: 'Pre-configured values:' },
  editSubrecipe: { id: 'subRecipeEditor.editSubrecipe', defaultMessage: 'Edit subrecipe {name}' },
  deleteSubrecipe: { id: 'subRecipeEditor.deleteSubrecipe', defaultMessage: 'Delete subrecipe {name}' },
  duplicateName: { id: 'subRecipeEditor.duplicateName', defaultMessage: 'Duplicate name' },
  duplicateNameMsg: {
    id: 'subRecipeEditor.duplicateNameMsg',
    defaultMessage: 'A subrecipe named "{name}" already exists. Please use a unique name.',
  },
})

export const subRecipeModalMessages = defineMessages({
  configureTitle: { id: 'subRecipeModal.configureTitle', defaultMessage: 'Configure subrecipe' },
  addTitle: { id: 'subRecipeModal.addTitle', defaultMessage: 'Add subrecipe' },
  subtitle: {
    id: 'subRecipeModal.subtitle',
    defaultMessage: 'Configure a subrecipe that can be called as a tool during recipe execution',
  },
  closeModal: { id: 'subRecipeModal.closeModal', defaultMessage: 'Close subrecipe modal' },
  nameLabel: { id: 'subRecipeModal.nameLabel', defaultMessage: 'Name' },
  namePlaceholder: { id: 'subRecipeModal.namePlaceholder', defaultMessage: 'e.g., security_scan' },
  nameHint: { id: 'subRecipeModal.nameHint', defaultMessage: 'Unique identifier used to generate the tool name' },
  pathLabel: { id: 'subRecipeModal.pathLabel', defaultMessage: 'Path' },
  pathPlaceholder: {
    id: 'subRecipeModal.pathPlaceholder',
    defaultMessage: 'e.g., ./subrecipes/security-analysis.yaml',
  },
  browse: { id: 'subRecipeModal.browse', defaultMessage: 'Browse' },
  pathHint: {
    id: 'subRecipeModal.pathHint',
    defaultMessage: 'Browse for an existing recipe file or enter a path manually',
  },
  descriptionLabel: { id: 'subRecipeModal.descriptionLabel', defaultMessage: 'Description' },
  descriptionPlaceholder: {
    id: 'subRecipeModal.descriptionPlaceholder',
    defaultMessage: 'Optional description of what this subrecipe does...',
  },
  sequentialLabel: { id: 'subRecipeModal.sequentialLabel', defaultMessage: 'Sequential when repeated' },
  sequentialHint: {
    id: 'subRecipeModal.sequentialHint',
    defaultMessage: '(Forces sequential execution of multiple subrecipe instances)',
  },
  preconfiguredValues: { id: 'subRecipeModal.preconfiguredValues', defaultMessage: 'Pre-configured values' },
  preconfiguredValuesHint: {
    id: 'subRecipeModal.preconfiguredValuesHint',
    defaultMessage: 'Optional parameter values that are always passed to the subrecipe',
  },
  cancel: { id: 'subRecipeModal.cancel', defaultMessage: 'Cancel' },
  apply: { id: 'subRecipeModal.apply', defaultMessage: 'Apply' },
  invalidFile: { id: 'subRecipeModal.invalidFile', defaultMessage: 'Invalid file' },
  invalidFileMsg: { id: 'subRecipeModal.invalidFileMsg', defaultMessage: 'Please select a YAML file (.yaml or .yml).' },
})

export const createSubRecipeInlineMessages = defineMessages({
  title: { id: 'createSubRecipeInline.title', defaultMessage: 'Create new subrecipe' },
  subtitle: {
    id: 'createSubRecipeInline.subtitle',
    defaultMessage: 'Create a simple recipe to use as a callable tool in your main recipe',
  },
  closeModal: { id: 'createSubRecipeInline.closeModal', defaultMessage: 'Close create subrecipe modal' },
  nameLabel: { id: 'createSubRecipeInline.nameLabel', defaultMessage: 'Name' },
  namePlaceholder: { id: 'createSubRecipeInline.namePlaceholder', defaultMessage: 'e.g., security_scan' },
  nameHint: {
    id: 'createSubRecipeInline.nameHint',
    defaultMessage: 'Unique identifier used to generate the tool name',
  },
  recipeTitleLabel: { id: 'createSubRecipeInline.recipeTitleLabel', defaultMessage: 'Recipe title' },
  recipeTitlePlaceholder: {
    id: 'createSubRecipeInline.recipeTitlePlaceholder',
    defaultMessage: 'e.g., Security Analysis Tool',
  },
  recipeDescriptionLabel: { id: 'createSubRecipeInline.recipeDescriptionLabel', defaultMessage: 'Recipe description' },
  recipeDescriptionPlaceholder: {
    id: 'createSubRecipeInline.recipeDescriptionPlaceholder',
    defaultMessage: 'What this recipe does when executed',
  },
  instructionsLabel: { id: 'createSubRecipeInline.instructionsLabel', defaultMessage: 'Instructions' },
  instructionsPlaceholder: {
    id: 'createSubRecipeInline.instructionsPlaceholder',
    defaultMessage: 'Instructions for the AI when this subrecipe is called...',
  },
  toolDescriptionLabel: { id: 'createSubRecipeInline.toolDescriptionLabel', defaultMessage: 'Tool description' },
  toolDescriptionPlaceholder: {
    id: 'createSubRecipeInline.toolDescriptionPlaceholder',
    defaultMessage: 'Optional description shown when this is called as a tool',
  },
  sequentialLabel: { id: 'createSubRecipeInline.sequentialLabel', defaultMessage: 'Sequential when repeated' },
  sequentialHint: {
    id: 'createSubRecipeInline.sequentialHint',
    defaultMessage: '(Forces sequential execution of multiple instances)',
  },
  preconfiguredValues: { id: 'createSubRecipeInline.preconfiguredValues', defaultMessage: 'Pre-configured values' },
  preconfiguredValuesHint: {
    id: 'createSubRecipeInline.preconfiguredValuesHint',
    defaultMessage: 'Optional parameter values that are always passed to the subrecipe',
  },
  cancel: { id: 'createSubRecipeInline.cancel', defaultMessage: 'Cancel' },
  creating: { id: 'createSubRecipeInline.creating', defaultMessage: 'Creating…' },
  createAndAdd: { id: 'createSubRecipeInline.createAndAdd', defaultMessage: 'Create and add subrecipe' },
  validationFailed: { id: 'createSubRecipeInline.validationFailed', defaultMessage: 'Validation failed' },
  validationMsg: {
    id: 'createSubRecipeInline.validationMsg',
    defaultMessage: 'Name, title, recipe description, and instructions are required.',
  },
  duplicateName: { id: 'createSubRecipeInline.duplicateName', defaultMessage: 'Duplicate name' },
  duplicateNameMsg: {
    id: 'createSubRecipeInline.duplicateNameMsg',
    defaultMessage: 'A subrecipe named "{name}" already exists. Please use a unique name.',
  },
  createdSuccess: { id: 'createSubRecipeInline.createdSuccess', defaultMessage: 'Subrecipe created successfully' },
  saveFailed: { id: 'createSubRecipeInline.saveFailed', defaultMessage: 'Save failed' },
  saveFailedMsg: { id: 'createSubRecipeInline.saveFailedMsg', defaultMessage: 'Failed to save subrecipe: {error}' },
})
