/** Chinese and Japanese leave no blank after a sentence. */
export const gapAfterSentence = ({ locale }: { locale: string }) => (/^(ja|zh)\b/.test(locale) ? '' : ' ')

/** Those that apply, as one text. */
export const joinSentences = (intl: { locale: string }, sentences: (string | false | null | undefined)[]) =>
  sentences.filter(Boolean).join(gapAfterSentence(intl))
