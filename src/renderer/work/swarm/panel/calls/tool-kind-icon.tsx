import FilePen from 'lucide-react/icons/file-pen'
import FilePlus from 'lucide-react/icons/file-plus'
import FileText from 'lucide-react/icons/file-text'
import FlaskConical from 'lucide-react/icons/flask-conical'
import Hammer from 'lucide-react/icons/hammer'
import Play from 'lucide-react/icons/play'
import Search from 'lucide-react/icons/search'
import Terminal from 'lucide-react/icons/terminal'
import Wrench from 'lucide-react/icons/wrench'
import { type Tone, toneText } from '../../../../foundation/look/class-maps.ts'
import { cn } from '../../../../foundation/look/cn.ts'

const ICONS: Partial<Record<string, typeof Wrench>> = {
  terminal: Terminal,
  test: FlaskConical,
  build: Hammer,
  run: Play,
  write: FilePlus,
  edit: FilePen,
  read: FileText,
  search: Search,
}

/** The icon for what a call does. Without a tone, it has the color of the surrounding text. */
export function ToolKindIcon({ icon, tone, className }: { icon: string; tone?: Tone; className?: string }) {
  const Icon = ICONS[icon] ?? Wrench
  return <Icon aria-hidden className={cn('size-3 shrink-0', tone && toneText[tone], className)} />
}
