import type { Share } from './share.ts'

/** Two hosts for every model of OpenRouter. */
export const openRouterHosts: Share = {
  name: 'openrouter-hosts',
  play: () => ({
    '_marlo/unstable/openrouter/hosts/list': ({ model }) => ({
      model,
      hosts: ['north', 'south'].map((tag, i) => ({
        tag,
        providerName: `Practice host ${tag}`,
        quantization: i ? 'fp8' : null,
        contextLength: 128_000,
        supportsTools: i === 0,
        uptimeLast30m: i ? 97.2 : 99.9,
        status: 0,
      })),
    }),
    '_marlo/unstable/openrouter/hosts/probe': ({ tag }) => ({
      tag,
      seconds: 0.8,
      completionTokens: 64,
      tokensPerSecond: 80,
      toolCall: tag === 'north',
      finishReason: 'stop',
      httpStatus: 200,
    }),
  }),
}
