import { defineMessages } from '../../../../i18n/define-messages.ts'

export const costTrackerMessages = defineMessages({
  pricingUnavailable: { id: 'costTracker.pricingUnavailable', defaultMessage: 'Pricing data unavailable for {model}' },
  totalSessionCost: { id: 'costTracker.totalSessionCost', defaultMessage: 'Total session cost: {cost}' },
  inputOutputTooltip: {
    id: 'costTracker.inputOutputTooltip',
    defaultMessage: 'Input: {inputTokens} tokens ({inputCost}) | Output: {outputTokens} tokens ({outputCost})',
  },
})
