/** Fails with this sentence unless the condition holds. */
export function demand(holds: unknown, fault: string): asserts holds {
  if (!holds) throw new Error(fault)
}
