/** What a run decides in place of the model's own setting, by the setting's id. */
export const forgeEffortNote = (reasoningEffort: string | null | undefined) => ({
  effort: reasoningEffort
    ? `Vivod runs every model at reasoning effort ${reasoningEffort}`
    : 'Vivod runs every model at one pinned reasoning effort',
})

export const benchmarkThinkingNote = () => ({ effort: 'every benchmark runs at medium thinking' })
