import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { StatusDot } from '../../foundation/kit/status-dot.tsx'
import type { Tone } from '../../foundation/look/class-maps.ts'
import { toolStatusMessages } from './messages.ts'
import type { ToolCallStatus } from './tool-call-status.ts'
import { extensionPartOf, toolPartOf } from './tool-name.ts'

/** A small tile. Its ground is a background of the style sheet, so that it needs no definitions that a hidden chat would take along. */
interface ToolIcon {
  ground: string
  glyph: ReactNode
}

const bar = (x: number, y: number, width: number, fill: string, height = 1.4) => (
  <rect x={x} y={y} width={width} height={height} rx={height / 2} fill={fill} />
)
const disc = (cx: number, cy: number, r: number, fill: string) => <circle cx={cx} cy={cy} r={r} fill={fill} />
const diamond = <path d="M5.5 2.4 8.6 5.5 5.5 8.6 2.4 5.5z" fill="#f9a8d4" />

const GREEN = '#4ade80'

export const toolIcons = {
  defaultToolIcon: { ground: '#1f2937', glyph: bar(2.5, 4.8, 6, '#fff') },
  developerToolIcon: { ground: '#0a0a0a', glyph: bar(2.5, 4.8, 6, GREEN) },
  shellToolIcon: { ground: '#0a0a0a', glyph: bar(2, 2.6, 4, GREEN) },
  editToolIcon: {
    ground: 'linear-gradient(#6b7280, #374151)',
    glyph: (
      <>
        {bar(2.4, 3.2, 6.2, '#fff')}
        {bar(2.4, 6.2, 4, '#fff')}
      </>
    ),
  },
  readToolIcon: {
    ground: 'linear-gradient(#60a5fa, #1d4ed8)',
    glyph: (
      <>
        {bar(1.8, 3.6, 7.4, '#fff', 3.8)}
        {disc(5.5, 5.5, 1.2, '#111827')}
      </>
    ),
  },
  createFileToolIcon: {
    ground: 'linear-gradient(#f97316, #facc15)',
    glyph: <path d="M5.5 2.6v5.8M2.6 5.5h5.8" stroke="#fff" strokeWidth="1.5" strokeLinecap="round" />,
  },
  documentToolIcon: {
    ground: 'linear-gradient(#fb923c, #ea580c)',
    glyph: <path d="M3.2 7.8 7.8 3.2" stroke="#fff" strokeWidth="1.7" strokeLinecap="round" />,
  },
  spreadsheetToolIcon: {
    ground: 'linear-gradient(#4ade80, #15803d)',
    glyph: <path d="M3 8.2V6.4M5.5 8.2V4.6M8 8.2V2.8" stroke="#fff" strokeWidth="1.4" strokeLinecap="round" />,
  },
  memoryToolIcon: { ground: 'linear-gradient(#4b5563, #111827)', glyph: diamond },
  rememberMemoryToolIcon: { ground: '#a21caf', glyph: diamond },
  searchToolIcon: { ground: 'linear-gradient(#f3f4f6, #9ca3af)', glyph: disc(5.5, 5.5, 1.9, '#1f2937') },
  automationToolIcon: {
    ground: 'linear-gradient(#f3f4f6, #9ca3af)',
    glyph: (
      <>
        <circle cx="5.5" cy="5.5" r="3" fill="none" stroke="#1f2937" />
        {disc(5.5, 5.5, 1.1, '#1f2937')}
      </>
    ),
  },
  computerControlToolIcon: { ground: '#fff', glyph: disc(5.5, 5.5, 2.7, '#dc2626') },
  webScrapeToolIcon: {
    ground: 'radial-gradient(circle, #60a5fa, #1d4ed8 44%, #fff 48%)',
    glyph: (
      <path
        d="M2.4 5.5h6.2M5.5 2.2c-1.8 2-1.8 4.6 0 6.6M5.5 2.2c1.8 2 1.8 4.6 0 6.6"
        stroke="#fff"
        strokeWidth=".5"
        fill="none"
      />
    ),
  },
  screenCaptureToolIcon: {
    ground: 'linear-gradient(#f1f5f9, #cbd5e1)',
    glyph: (
      <>
        <rect x="2" y="3" width="7" height="5" rx="1" fill="#1e293b" />
        {disc(5.5, 5.5, 1.2, '#fff')}
      </>
    ),
  },
  cacheToolIcon: {
    ground: '#111827',
    glyph: (
      <>
        {bar(2.2, 2.2, 6.6, '#d1d5db')}
        {bar(2.2, 4, 6.6, '#4b5563')}
        {bar(2.2, 5.8, 6.6, '#fff')}
        {bar(2.2, 7.6, 6.6, '#9ca3af')}
      </>
    ),
  },
  delegateToolIcon: {
    ground: '#4f46e5',
    glyph: (
      <>
        <path d="M2.8 3.2 5 5.5 2.8 7.8" stroke="#fff" strokeWidth="1.3" strokeLinecap="round" fill="none" />
        {disc(7.6, 5.5, 1.1, '#fff')}
      </>
    ),
  },
} satisfies Record<string, ToolIcon>

export const toolIconForTool: Record<string, ToolIcon> = {
  text_editor: toolIcons.editToolIcon,
  update_file: toolIcons.editToolIcon,
  shell: toolIcons.shellToolIcon,
  remember_memory: toolIcons.rememberMemoryToolIcon,
  retrieve_memories: toolIcons.memoryToolIcon,
  automation_script: toolIcons.automationToolIcon,
  computer_control: toolIcons.computerControlToolIcon,
  web_scrape: toolIcons.webScrapeToolIcon,
  screen_capture: toolIcons.screenCaptureToolIcon,
  pdf_tool: toolIcons.documentToolIcon,
  docx_tool: toolIcons.documentToolIcon,
  docs_tool: toolIcons.documentToolIcon,
  xlsx_tool: toolIcons.spreadsheetToolIcon,
  sheets_tool: toolIcons.spreadsheetToolIcon,
  cache: toolIcons.cacheToolIcon,
  search: toolIcons.searchToolIcon,
  read: toolIcons.readToolIcon,
  load: toolIcons.readToolIcon,
  create_file: toolIcons.createFileToolIcon,
  delegate: toolIcons.delegateToolIcon,
}

const byExtension: Record<string, ToolIcon> = {
  developer: toolIcons.developerToolIcon,
  memory: toolIcons.memoryToolIcon,
  computercontroller: toolIcons.computerControlToolIcon,
}

const pick = (icons: Record<string, ToolIcon>, name: string) =>
  Object.hasOwn(icons, name) ? icons[name]! : toolIcons.defaultToolIcon

export const extensionIcon = (extension: string) => pick(byExtension, extension)
export const toolCallIcon = (name: string, isByExtension = false) =>
  isByExtension ? extensionIcon(extensionPartOf(name)) : pick(toolIconForTool, toolPartOf(name))

const dots: Record<ToolCallStatus, Tone> = { success: 'ok', error: 'err', loading: 'warn', pending: 'stopped' }

/** What a tool is, and how its call stands. */
export function ToolIconWithStatus({ icon: { ground, glyph }, status }: { icon: ToolIcon; status: ToolCallStatus }) {
  const { formatMessage } = useIntl()
  return (
    <span className="relative flex shrink-0">
      <svg
        aria-hidden="true"
        viewBox="0 0 11 11"
        className="size-3 rounded-[2px] inset-ring inset-ring-black/15 dark:inset-ring-white/20"
        style={{ background: ground }}
      >
        {glyph}
      </svg>
      <StatusDot
        tone={dots[status]}
        live={status === 'loading'}
        label={formatMessage(toolStatusMessages.toolStatus, { status })}
        className="absolute -top-1 -right-1 size-1.5 outline-[1.5px] outline-qv-surface"
      />
    </span>
  )
}
