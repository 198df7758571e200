import type { ComponentProps } from 'react'
import { cn } from '../look/cn'
import { inputClass } from '../look/field-classes'

export function Input({ className, ...rest }: ComponentProps<'input'>) {
  return <input {...rest} className={cn('w-full min-w-0', inputClass, className)} />
}
Input.displayName = 'Input'
