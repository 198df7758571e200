import { defineMessages } from '../../../i18n/define-messages.ts'

export const promptsSettingsMessages = defineMessages({
  promptEditingTitle: { id: 'promptsSettings.promptEditingTitle', defaultMessage: 'Prompt Editing' },
  promptEditingDescription: {
    id: 'promptsSettings.promptEditingDescription',
    defaultMessage:
      "Customize the prompts that define Vesk's behavior in different contexts. These prompts use Jinja2 templating syntax. Be careful when modifying template variables, as incorrect changes can break functionality. Please share any improvements with the community.",
  },
  resetAll: { id: 'promptsSettings.resetAll', defaultMessage: 'Reset All' },
  edit: { id: 'promptsSettings.edit', defaultMessage: 'Edit' },
  customized: { id: 'promptsSettings.customized', defaultMessage: 'Customized' },
  backToList: { id: 'promptsSettings.backToList', defaultMessage: 'Back to List' },
  resetToDefault: { id: 'promptsSettings.resetToDefault', defaultMessage: 'Reset to Default' },
  save: { id: 'promptsSettings.save', defaultMessage: 'Save' },
  editPromptTitle: { id: 'promptsSettings.editPromptTitle', defaultMessage: 'Edit: {name}' },
  templateTip: {
    id: 'promptsSettings.templateTip',
    defaultMessage:
      'Template variables like {extensionsExample} or {forExample} are replaced with actual values at runtime. Be careful not to remove required variables.',
  },
  editingLabel: { id: 'promptsSettings.editingLabel', defaultMessage: 'Editing: {name}' },
  restoreDefault: { id: 'promptsSettings.restoreDefault', defaultMessage: 'Restore Default' },
  enterPromptContent: { id: 'promptsSettings.enterPromptContent', defaultMessage: 'Enter prompt content...' },
  unsavedChanges: { id: 'promptsSettings.unsavedChanges', defaultMessage: 'You have unsaved changes' },
  confirmResetAllTitle: { id: 'promptsSettings.confirmResetAllTitle', defaultMessage: 'Reset all prompts?' },
  confirmResetAll: {
    id: 'promptsSettings.confirmResetAll',
    defaultMessage: 'Are you sure you want to reset all prompts to their defaults? This cannot be undone.',
  },
  confirmResetOneTitle: { id: 'promptsSettings.confirmResetOneTitle', defaultMessage: 'Reset this prompt?' },
  confirmResetOne: {
    id: 'promptsSettings.confirmResetOne',
    defaultMessage: 'Are you sure you want to reset this prompt to its default? This cannot be undone.',
  },
  confirmReplaceWithDefaultTitle: {
    id: 'promptsSettings.confirmReplaceWithDefaultTitle',
    defaultMessage: 'Replace with the default?',
  },
  confirmReplaceWithDefault: {
    id: 'promptsSettings.confirmReplaceWithDefault',
    defaultMessage: 'Replace current content with default? Your changes will be lost.',
  },
  confirmUnsavedBackTitle: {
    id: 'promptsSettings.confirmUnsavedBackTitle',
    defaultMessage: 'Discard unsaved changes?',
  },
  confirmUnsavedBack: {
    id: 'promptsSettings.confirmUnsavedBack',
    defaultMessage: 'You have unsaved changes. Are you sure you want to go back?',
  },
  discardChanges: { id: 'promptsSettings.discardChanges', defaultMessage: 'Discard changes' },
  cancel: { id: 'promptsSettings.cancel', defaultMessage: 'Cancel' },
  allPromptsReset: { id: 'promptsSettings.allPromptsReset', defaultMessage: 'All prompts reset to defaults' },
  promptSaved: { id: 'promptsSettings.promptSaved', defaultMessage: 'Prompt saved' },
  promptResetToDefault: { id: 'promptsSettings.promptResetToDefault', defaultMessage: 'Prompt reset to default' },
  failedToLoadPrompts: { id: 'promptsSettings.failedToLoadPrompts', defaultMessage: 'Failed to load prompts' },
  failedToLoadPrompt: { id: 'promptsSettings.failedToLoadPrompt', defaultMessage: 'Failed to load prompt' },
  failedToSavePrompt: { id: 'promptsSettings.failedToSavePrompt', defaultMessage: 'Failed to save prompt' },
  failedToResetPrompt: { id: 'promptsSettings.failedToResetPrompt', defaultMessage: 'Failed to reset prompt' },
  failedToResetPrompts: { id: 'promptsSettings.failedToResetPrompts', defaultMessage: 'Failed to reset prompts' },
})
