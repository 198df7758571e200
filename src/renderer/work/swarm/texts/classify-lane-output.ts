/** The last sentences of a provider's messages when it refuses a request. */
const PROVIDER_REFUSAL_ENDINGS = [
  'Please resend your message to try again.',
  'Please retry if you think this is a transient or recoverable error.',
  'Sending the same request again will fail the same way until its cause is fixed.',
  'resending this conversation is likely to be refused again.',
]

export function classifyLaneOutput(text: string): 'error' | 'said' {
  const said = text.trimEnd()
  return PROVIDER_REFUSAL_ENDINGS.some((ending) => said.endsWith(ending)) ? 'error' : 'said'
}
