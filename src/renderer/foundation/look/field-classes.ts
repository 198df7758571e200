import { disabledControl, focusRing, radii, surfaces, transitionColors, typeScale } from './class-maps.ts'

/** While the user is typing in a field, its border has the accent color, with a soft halo around it. */
const fieldFocus =
  'outline-none outline-qv-halo focus-visible:border-qv-accent focus-visible:outline-3 focus-visible:outline-solid'

const field = `bg-qv-surface px-3 text-qv-ink placeholder:text-qv-ink-4 ${surfaces.outline} ${radii.control} ${fieldFocus} ${transitionColors} ${disabledControl}`
const area = `min-h-[72px] w-full resize-y py-2 ${field}`

export const inputClass = `h-8 text-ellipsis text-qv-body aria-invalid:border-qv-err-solid ${field}`
export const textareaClass = `text-qv-body ${area}`
export const monoTextareaClass = `font-mono text-qv-mono ${area}`
export const fieldLabelClass = typeScale.meta

export const iconButtonClass = `inline-flex size-7 shrink-0 items-center justify-center bg-qv-surface text-qv-ink-2 hover:bg-qv-surface-2 hover:text-qv-ink [&_svg]:size-3.5 ${surfaces.outline} ${radii.control} ${focusRing} ${transitionColors}`
