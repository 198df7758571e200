const plain = (text: string) => text.replaceAll('\r\n', '\n').trim()

/** Whether saving would undo what somebody else has written since the person opened a text. */
export const isOvertaken = (stored: string, opened: string, typed: string): boolean =>
  [opened, typed].every((known) => plain(known) !== plain(stored))
