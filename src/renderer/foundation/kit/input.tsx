import type { ComponentProps, WheelEvent } from 'react'
import { cn } from '../look/cn.ts'
import { inputClass } from '../look/field-classes.ts'

/** Takes focus from a number field when the user scrolls over it. Otherwise the wheel would change the number. */
export function blurOnWheel({ currentTarget: field }: WheelEvent<HTMLInputElement>) {
  if (field.type === 'number') field.blur()
}

export function Input({ className, ...rest }: ComponentProps<'input'>) {
  return <input onWheel={blurOnWheel} {...rest} className={cn('w-full min-w-0', inputClass, className)} />
}
Input.displayName = 'Input'
