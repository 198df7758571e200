import type { ComponentProps, WheelEvent } from 'react'
import { cn } from '../look/cn.ts'
import { inputClass } from '../look/field-classes.ts'

/** Over a number field that has the focus, the wheel would change the number when the person means to scroll. */
export function letWheelScroll({ currentTarget: field }: WheelEvent<HTMLInputElement>) {
  if (field.type === 'number') field.blur()
}

export function Input({ className, ...rest }: ComponentProps<'input'>) {
  return <input onWheel={letWheelScroll} {...rest} className={cn('w-full min-w-0', inputClass, className)} />
}
Input.displayName = 'Input'
