import FileIcon from 'lucide-react/icons/file'
import Upload from 'lucide-react/icons/upload'
import X from 'lucide-react/icons/x'
import { useRef } from 'react'
import { disabledField, radii, transitionColors } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { Button } from './button.tsx'
import { HiddenFileInput } from './hidden-file-input.tsx'

export function FileField({
  id,
  accept,
  disabled = false,
  invalid = false,
  file,
  onFile,
  onBlur,
  chooseLabel,
  emptyLabel,
  clearLabel,
  testId = 'file-field',
}: {
  id?: string
  accept?: string
  disabled?: boolean
  invalid?: boolean
  file: File | null | undefined
  onFile: (file: File | null) => void
  onBlur?: () => void
  chooseLabel: string
  emptyLabel: string
  clearLabel: string
  testId?: string
}) {
  const input = useRef<HTMLInputElement>(null)
  const chooser = useRef<HTMLButtonElement>(null)
  const nameId = id && `${id}-name`

  return (
    <div
      data-testid={testId}
      data-invalid={invalid || undefined}
      className={cn(
        'flex h-8 w-full items-center gap-2 border px-0.5 text-qv-body',
        radii.control,
        transitionColors,
        disabled
          ? disabledField
          : cn(
              'bg-qv-surface text-qv-ink',
              invalid ? 'border-qv-err-solid' : 'border-qv-border-strong hover:border-qv-ink-3',
            ),
      )}
    >
      <HiddenFileInput
        ref={input}
        id={id}
        accept={accept}
        disabled={disabled}
        onFile={onFile}
        data-testid={`${testId}-input`}
      />
      <Button
        ref={chooser}
        size="sm"
        icon={<Upload />}
        disabled={disabled}
        onClick={() => input.current?.click()}
        onBlur={onBlur}
        aria-describedby={nameId}
        data-testid={`${testId}-choose`}
        className="h-6.5 rounded border-transparent bg-qv-surface-2 hover:bg-qv-border"
      >
        {chooseLabel}
      </Button>
      <span
        id={nameId}
        data-testid={`${testId}-name`}
        className={cn(
          'flex min-w-0 flex-1 items-center gap-1.5 [&_svg]:size-3.5 [&_svg]:shrink-0',
          file && !disabled ? 'text-qv-ink' : 'text-qv-ink-3',
        )}
      >
        {file && <FileIcon aria-hidden />}
        <span className="truncate">{file ? file.name : emptyLabel}</span>
      </span>
      {file && !disabled && (
        <Button
          size="sm"
          variant="ghost"
          iconOnly
          icon={<X />}
          aria-label={clearLabel}
          onClick={() => {
            onFile(null)
            chooser.current?.focus()
          }}
          data-testid={`${testId}-clear`}
          className="size-6.5"
        />
      )}
    </div>
  )
}
