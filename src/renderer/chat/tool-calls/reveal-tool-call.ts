/** Scrolls to the card of a tool call and has it show itself. */
export function revealToolCall(_toolCallId: string) {}
