import Check from 'lucide-react/icons/check'
import Pencil from 'lucide-react/icons/pencil'
import Trash2 from 'lucide-react/icons/trash-2'
import TriangleAlert from 'lucide-react/icons/triangle-alert'
import { deleteSkill, type SkillSource } from '../../engine-client/skills/skills-client.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { fontWeight, radii, surfaces, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { withTimeoutMessage } from '../../stores/with-timeout-message.ts'
import { AskButton } from '../library/ask-button.tsx'
import { DeletePrompt } from '../library/delete-prompt.tsx'
import { DetailFrame } from '../library/detail-frame.tsx'
import { type BadgeFill, SolidBadge } from '../library/solid-badge.tsx'
import { SkillFileEditor, SkillNotesEditor } from './skill-editors.tsx'
import { isEditableSkill, type SkillOrigin, skillOriginOf, skillReadError } from './skill-facts.ts'
import { SkillReader } from './skill-reader.tsx'
import type { SkillEditorProps } from './use-skill-save.ts'

const badges: Record<SkillOrigin, { children: string; fill: BadgeFill }> = {
  persona: { children: 'WRITTEN BY VESK', fill: 'violet' },
  builtin: { children: 'BUILT IN', fill: 'teal' },
  global: { children: 'GLOBAL', fill: 'blue' },
  project: { children: 'PROJECT', fill: 'brown' },
}

const SkillOriginBadge = ({ origin }: { origin: SkillOrigin }) => <SolidBadge {...badges[origin]} />

const nameClass = cn('truncate', typeScale.h1, fontWeight.semibold)

export function SkillDetail({
  onDeleted,
  onAsk,
  ...editor
}: SkillEditorProps & { onDeleted: () => void; onAsk: () => unknown }) {
  const { entry, projectDir, pane } = editor
  const origin = skillOriginOf(entry)
  const isLesson = origin === 'persona'
  const isEditing = pane.isEditing && isEditableSkill(entry)
  const Editor = isLesson ? SkillNotesEditor : SkillFileEditor

  const head = (
    <div data-tour="skills-detail-head" className="flex flex-col gap-1.5">
      <div className="flex items-center gap-2">
        <SkillOriginBadge origin={origin} />
        <h2 title={entry.name} className={nameClass}>
          {entry.name}
        </h2>
      </div>
      {entry.description && <p className={cn('wrap-anywhere', typeScale.bodyMuted)}>{entry.description}</p>}
      <p className={cn('font-mono wrap-anywhere', typeScale.meta)}>{entry.path}</p>
      <div className="mt-1.5 flex flex-wrap items-center gap-2">
        {!isEditing && <AskButton data-tour="skills-ask-ai" onClick={onAsk} />}
        {isEditableSkill(entry) ? (
          <>
            <Button
              size="sm"
              variant={isEditing ? 'primary' : 'secondary'}
              icon={isEditing ? <Check /> : <Pencil />}
              onClick={() => (isEditing ? pane.finish() : pane.setEditing(true))}
            >
              {isEditing ? 'Done editing' : isLesson ? 'Correct this' : 'Edit'}
            </Button>
            <Button size="sm" icon={<Trash2 />} onClick={() => pane.setDeletePromptOpen(true)}>
              Delete
            </Button>
          </>
        ) : (
          <p className={typeScale.meta}>Built-in skills ship with Vesk and cannot be edited or deleted.</p>
        )}
      </div>
      {pane.error && <ErrorLine>{pane.error}</ErrorLine>}
    </div>
  )

  return (
    <DetailFrame data-tour="skills-detail" head={head}>
      {isLesson && <LessonBanner />}
      {isEditing ? <Editor {...editor} /> : <SkillReader entry={entry} />}
      <DeletePrompt
        pane={pane}
        title={isLesson ? `Make Vesk forget ${entry.name}?` : `Delete ${entry.name}?`}
        message={
          isLesson
            ? 'This deletes the lesson and resets what Vesk has learned about this stack, including your notes. It will start from scratch on the next build.'
            : 'This permanently deletes the skill and its folder. There is no undo.'
        }
        path={entry.path}
        onDelete={() => withTimeoutMessage(deleteSkill(entry.path, projectDir)).then(onDeleted)}
      />
    </DetailFrame>
  )
}

const LessonBanner = () => (
  <div className={cn('border border-qv-badge-violet/40 bg-qv-badge-violet/8 px-3.5 py-3', radii.card)}>
    <p className={cn('text-qv-body text-qv-secondary-text', fontWeight.semibold)}>Vesk wrote this about itself.</p>
    <p className={typeScale.bodyMuted}>
      It was written after a build of this stack that the engine proved compiled and passed its checks — but the lesson
      was phrased by a local model and can still be wrong. Everything except your own notes is rewritten after the next
      successful build of this stack.
    </p>
  </div>
)

export function UnreadableSkill({ entry }: { entry: SkillSource }) {
  const readError = skillReadError(entry) ?? ''
  const head = (
    <div data-tour="skills-detail-head" className="flex items-center gap-2">
      <TriangleAlert aria-hidden className="size-4 shrink-0 text-qv-warn" />
      <h2 className={nameClass}>{entry.name}</h2>
    </div>
  )
  return (
    <DetailFrame data-testid="skill-unreadable-detail" head={head}>
      <div className="flex flex-col gap-3 wrap-anywhere">
        {entry.description && <p className={typeScale.body}>{entry.description}</p>}
        {!entry.description.includes(readError) && (
          <p className={cn('px-3 py-2', surfaces.inset, radii.control, typeScale.mono)}>{readError}</p>
        )}
        <p className={typeScale.bodyMuted}>
          Vesk does not offer this skill to the model until the file can be read. Fix the frontmatter at the top of{' '}
          <span className={typeScale.mono}>{entry.path}/SKILL.md</span> and this page picks it up on the next look.
        </p>
      </div>
    </DetailFrame>
  )
}
