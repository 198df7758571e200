import { isRecord } from '../../../shared/is-record.ts'

/** The pictures among a tool result's items, as data URLs. */
export const generatedImageAddresses = (content: readonly unknown[]): string[] =>
  content
    .filter(isRecord)
    .flatMap(({ data, mimeType }) =>
      typeof data === 'string' && typeof mimeType === 'string' && mimeType.startsWith('image/')
        ? `data:${mimeType};base64,${data}`
        : [],
    )

export const resultTexts = (content: readonly unknown[]): string[] =>
  content.filter(isRecord).flatMap(({ type, text }) => (type === 'text' && typeof text === 'string' ? text : []))

/** The first picture of a result, and all that it says. */
export const readToolResultImage = (content: readonly unknown[]): { imageDataUrl?: string; text: string } => ({
  imageDataUrl: generatedImageAddresses(content.filter((item) => isRecord(item) && item.type === 'image'))[0],
  text: resultTexts(content).join('\n').trim(),
})
