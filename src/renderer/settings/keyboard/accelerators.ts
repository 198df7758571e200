import { isMacPlatform } from '../../foundation/find/shortcut-labels.ts'

const MODIFIER_KEYS = ['Control', 'Meta', 'Alt', 'Shift']

/** By a press's key value or its code. */
const NAMED_KEYS = new Map(
  Object.entries({
    ' ': 'Space',
    Space: 'Space',
    ArrowUp: 'Up',
    ArrowDown: 'Down',
    ArrowLeft: 'Left',
    ArrowRight: 'Right',
    Escape: 'Esc',
    Delete: 'Delete',
    Backspace: 'Backspace',
    Tab: 'Tab',
    Enter: 'Return',
    Minus: '-',
    Equal: '=',
    BracketLeft: '[',
    BracketRight: ']',
    Backslash: '\\',
    Semicolon: ';',
    Quote: "'",
    Comma: ',',
    Period: '.',
    Slash: '/',
    Backquote: '`',
  }),
)

export type Press = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

function keyName({ key, code }: Press): string {
  const byPosition = /^(?:Key|Digit)(.+)$/.exec(code)?.[1]
  // A plus sign joins the names, so as a key it needs one of its own.
  const own = key === '+' ? 'Plus' : key.length === 1 ? key.toUpperCase() : key
  return byPosition ?? NAMED_KEYS.get(key) ?? NAMED_KEYS.get(code) ?? own
}

/** Nothing for a modifier alone. */
export function acceleratorOf(press: Press): string | undefined {
  if (MODIFIER_KEYS.includes(press.key)) return undefined
  const modifiers = [
    (press.ctrlKey || press.metaKey) && 'CommandOrControl',
    press.altKey && 'Alt',
    press.shiftKey && 'Shift',
  ]
  return [...modifiers, keyName(press)].filter(Boolean).join('+')
}

/** Whether the keys alone write or edit text, so that a shortcut of them would take them from every field. */
export const isForTyping = (accelerator: string) =>
  /^(Shift\+)?(.|Plus|Space|Return|Tab|Backspace|Delete|Up|Down|Left|Right)$/.test(accelerator)

export function formatAccelerator(accelerator: string, isMac = isMacPlatform()): string {
  const shown = accelerator
    .replace('CommandOrControl', isMac ? '⌘' : 'Ctrl')
    .replace('Command', '⌘')
    .replace('Control', 'Ctrl')
  return isMac ? shown.replace('Alt', '⌥').replace('Shift', '⇧') : shown
}
