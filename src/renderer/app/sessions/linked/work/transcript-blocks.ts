const BLOCK = 50

/**
 * Parts a growing list into blocks, so that a change is drawn and laid out in one of them. A message stays in its block
 * when older ones come before it: moving would close what the person has opened in it.
 */
export function createBlocks() {
  const keys = new Map<string, number>()
  let lastKey = 0
  return <Item extends { message_id: string }>(items: readonly Item[]) => {
    const blocks = new Map<number, Item[]>()
    let key = 0
    for (const item of items) {
      const known = keys.get(item.message_id)
      if (known !== undefined && !blocks.has(known)) key = known
      else if (known === undefined && (blocks.get(key)?.length ?? BLOCK) >= BLOCK) key = ++lastKey
      if (known !== key) keys.set(item.message_id, key)
      if (!blocks.get(key)?.push(item)) blocks.set(key, [item])
    }
    return [...blocks]
  }
}
