import { defineMessages } from 'react-intl'

export const costTrackerMessages = defineMessages<{
  pricingUnavailable: { model: string }
  totalSessionCost: { cost: string }
  inputOutputTooltip: { inputTokens: string; inputCost: string; outputTokens: string; outputCost: string }
}>({
  pricingUnavailable: { id: 'costTracker.pricingUnavailable', defaultMessage: 'Pricing data unavailable for {model}' },
  totalSessionCost: { id: 'costTracker.totalSessionCost', defaultMessage: 'Total session cost: {cost}' },
  inputOutputTooltip: {
    id: 'costTracker.inputOutputTooltip',
    defaultMessage: 'Input: {inputTokens} tokens ({inputCost}) | Output: {outputTokens} tokens ({outputCost})',
  },
})
