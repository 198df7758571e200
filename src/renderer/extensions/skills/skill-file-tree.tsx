import File from 'lucide-react/icons/file'
import Folder from 'lucide-react/icons/folder'
import FolderOpen from 'lucide-react/icons/folder-open'
import { useState } from 'react'
import { FoldChevron } from '../../foundation/kit/fold-chevron.tsx'
import { focusRing, radii, rowHeight, surfaces, tabularNums, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { initiallyOpenFolders, type SkillFileNode } from './build-skill-file-tree.ts'

interface SkillFileTreeProps {
  root: SkillFileNode
  onOpen: (file: SkillFileNode) => void
  openPath?: string
}

export function SkillFileTree({ root, onOpen, openPath }: SkillFileTreeProps) {
  const [folding, setFolding] = useState<{ of: SkillFileNode; open: ReadonlySet<string> }>()
  const open = folding?.of === root ? folding.open : initiallyOpenFolders(root)
  const toggle = (path: string) => {
    const next = new Set(open)
    if (!next.delete(path)) next.add(path)
    setFolding({ of: root, open: next })
  }

  const level = (nodes: readonly SkillFileNode[], depth: number) => (
    <ul>
      {nodes.map((node) => {
        const { name, path, children, fileCount } = node
        const isOpen = children ? open.has(path) : path === openPath
        const isSelected = isOpen && !children
        const Icon = children ? (isOpen ? FolderOpen : Folder) : File
        return (
          <li key={node.abs ?? path}>
            <button
              type="button"
              aria-expanded={children && isOpen}
              aria-current={isSelected || undefined}
              onClick={() => (children ? toggle(path) : onOpen(node))}
              style={{ paddingLeft: 8 + 14 * depth }}
              className={cn(
                'flex w-full items-center gap-1.5 pr-2 text-left text-qv-body',
                isSelected ? surfaces.selected : `text-qv-ink ${surfaces.hover}`,
                rowHeight.dense,
                radii.control,
                focusRing,
              )}
            >
              {children ? <FoldChevron isOpen={isOpen} className="size-3.5" /> : <span className="w-3.5 shrink-0" />}
              <Icon aria-hidden className={cn('size-3.5 shrink-0', !isSelected && 'text-qv-ink-3')} />
              <span className="truncate">{name}</span>
              {children && <span className={cn('ml-auto', typeScale.meta, tabularNums)}>{fileCount}</span>}
            </button>
            {children && isOpen && level(children, depth + 1)}
          </li>
        )
      })}
    </ul>
  )
  return level(root.children ?? [], 0)
}
