import { defineMessages } from '../../../../i18n/define-messages.ts'

export const modeSelectionItemMessages = defineMessages({
  autonomousLabel: { id: 'modeSelectionItem.autonomousLabel', defaultMessage: 'Autonomous' },
  autonomousDescription: {
    id: 'modeSelectionItem.autonomousDescription',
    defaultMessage: 'I use every tool and change files without asking first.',
  },
  manualLabel: { id: 'modeSelectionItem.manualLabel', defaultMessage: 'Manual' },
  manualDescription: {
    id: 'modeSelectionItem.manualDescription',
    defaultMessage: 'I ask you before every tool call and every file change.',
  },
  smartLabel: { id: 'modeSelectionItem.smartLabel', defaultMessage: 'Smart' },
  smartDescription: { id: 'modeSelectionItem.smartDescription', defaultMessage: 'I ask only when a step looks risky.' },
  chatOnlyLabel: { id: 'modeSelectionItem.chatOnlyLabel', defaultMessage: 'Chat only' },
  chatOnlyDescription: {
    id: 'modeSelectionItem.chatOnlyDescription',
    defaultMessage: 'We just talk. I use no tools or extensions.',
  },
})

export const conversationLimitsDropdownMessages = defineMessages({
  conversationLimits: { id: 'conversationLimitsDropdown.conversationLimits', defaultMessage: 'Conversation limits' },
  maxTurns: { id: 'conversationLimitsDropdown.maxTurns', defaultMessage: 'Max turns' },
  maxTurnsDescription: {
    id: 'conversationLimitsDropdown.maxTurnsDescription',
    defaultMessage: 'Maximum agent turns before Vesk asks for user input',
  },
})
