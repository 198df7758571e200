import type { ComponentProps } from 'react'

/** A file chooser that a visible control opens. */
export function HiddenFileInput({ onFile, ...input }: { onFile: (file: File) => unknown } & ComponentProps<'input'>) {
  return (
    <input
      {...input}
      type="file"
      tabIndex={-1}
      aria-hidden
      className="hidden"
      onChange={({ target }) => {
        const file = target.files?.[0]
        // Emptied, so that picking the same file again is reported again.
        target.value = ''
        if (file) onFile(file)
      }}
    />
  )
}
