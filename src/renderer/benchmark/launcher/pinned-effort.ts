/** Returns a note for the reasoning effort setting, because a run ignores the user's value and uses a fixed one. */
export const forgeEffortNote = (reasoningEffort: string | null | undefined) => ({
  effort: reasoningEffort
    ? `Vivod runs every model at reasoning effort ${reasoningEffort}`
    : 'Vivod runs every model at one pinned reasoning effort',
})

export const benchmarkThinkingNote = () => ({ effort: 'every benchmark runs at medium thinking' })
