/** Each word as a desktop entry's command holds it. What needs no quotes gets none, since not every opener reads them. */
const quoted = (word: string): string =>
  (/^[\w@%+=:,./-]+$/.test(word) ? word : `"${word.replace(/["`$\\]/g, '\\$&')}"`).replaceAll('%', '%%')

const escapes: Record<string, string> = { '\\': '\\\\', '\n': '\\n', '\r': '\\r', '\t': '\\t' }
const escaped = (value: string): string => value.replace(/[\\\n\r\t]/g, (letter) => escapes[letter]!)

export interface LinkOpener {
  name: string
  /** What starts the application; the link is added. */
  command: string[]
  icon?: string
  mimeTypes: string[]
}

/** The text that tells a Linux desktop what opens links. It adds nothing to the desktop's menu of applications. */
export const desktopEntry = ({ name, command, icon, mimeTypes }: LinkOpener): string =>
  [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${escaped(name)}`,
    `Exec=${escaped(command.map(quoted).join(' '))} %u`,
    ...(icon ? [`Icon=${escaped(icon)}`] : []),
    'NoDisplay=true',
    `MimeType=${mimeTypes.join(';')};`,
    '',
  ].join('\n')
