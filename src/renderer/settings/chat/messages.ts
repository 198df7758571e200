import { defineMessages } from '../../../i18n/define-messages.ts'

export const chatSettingsMessages = defineMessages({
  modeTitle: { id: 'chatSettings.modeTitle', defaultMessage: 'Default mode' },
  modeDescription: {
    id: 'chatSettings.modeDescription',
    defaultMessage: 'Which mode should I start new sessions in? Sessions you already have keep theirs.',
  },
  responseStylesTitle: { id: 'chatSettings.responseStylesTitle', defaultMessage: 'Response styles' },
  responseStylesDescription: {
    id: 'chatSettings.responseStylesDescription',
    defaultMessage: 'Choose how I format my responses',
  },
})

export const memoryProposalsMessages = defineMessages({
  title: { id: 'memoryProposals.title', defaultMessage: 'Ask before saving memories' },
  description: {
    id: 'memoryProposals.description',
    defaultMessage:
      'At the end of a turn Vesk judges how it went — well or badly — and, when something is worth remembering, shows a card under the reply. Nothing is saved until you click Save.',
  },
  modelTitle: { id: 'memoryProposals.modelTitle', defaultMessage: 'Assessment model' },
  modelDescription: {
    id: 'memoryProposals.modelDescription',
    defaultMessage:
      "The model that judges the turn. Leave empty to use the session's own model; set a small fast model to keep the judgement cheap.",
  },
  modelPlaceholder: { id: 'memoryProposals.modelPlaceholder', defaultMessage: "session's model" },
})

export const replyChecksMessages = defineMessages({
  noticesTitle: { id: 'replyChecks.noticesTitle', defaultMessage: 'Show "reply check" notes' },
  noticesDescription: {
    id: 'replyChecks.noticesDescription',
    defaultMessage:
      'A short line under a reply when Vesk finds something that does not hold: a file it says it wrote but did not, a reply in the wrong language, an answer without the sources you asked for.',
  },
  languageTitle: { id: 'replyChecks.languageTitle', defaultMessage: 'Fix replies in the wrong language' },
  languageDescription: {
    id: 'replyChecks.languageDescription',
    defaultMessage:
      "When a reply or a file looks like another language than the one you set or write in, Vesk has the chat's model check the conversation once. Only if nothing asked for that language is the reply handed back to be written again.",
  },
  sourcesTitle: { id: 'replyChecks.sourcesTitle', defaultMessage: 'Ask for sources when your rule wants them' },
  sourcesDescription: {
    id: 'replyChecks.sourcesDescription',
    defaultMessage:
      "When you asked for sources in this chat and an answer gives numbers, dates or acronyms with no link, Vesk has the chat's model check once whether they are outside facts. Only then is the model asked to look them up.",
  },
})

export const spellcheckToggleMessages = defineMessages({
  title: { id: 'spellcheckToggle.title', defaultMessage: 'Enable Spellcheck' },
  description: {
    id: 'spellcheckToggle.description',
    defaultMessage: 'Check spelling in the chat input. Requires restart to take effect.',
  },
})

export const responseStyleMessages = defineMessages({
  detailedLabel: { id: 'responseStyle.detailedLabel', defaultMessage: 'Detailed' },
  detailedDescription: {
    id: 'responseStyle.detailedDescription',
    defaultMessage: 'Tool calls are by default shown open to expose details',
  },
  conciseLabel: { id: 'responseStyle.conciseLabel', defaultMessage: 'Concise' },
  conciseDescription: {
    id: 'responseStyle.conciseDescription',
    defaultMessage: 'Tool calls are by default closed and only show the tool used',
  },
})
