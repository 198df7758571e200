import type { ComponentProps } from 'react'
import { fontWeight, surfaces, typeScale } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'

export function Card({ className, ...rest }: ComponentProps<'div'>) {
  return <div data-slot="card" {...rest} className={cn('flex flex-col gap-4 py-4', surfaces.card, className)} />
}

export function CardHead({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="card-header"
      {...rest}
      className={cn(
        'grid auto-rows-min items-start gap-1 px-4 has-[>[data-slot=card-action]]:grid-cols-[1fr_auto]',
        className,
      )}
    />
  )
}

export function CardHeading({ className, ...rest }: ComponentProps<'div'>) {
  return <div data-slot="card-title" {...rest} className={cn(typeScale.h2, fontWeight.semibold, className)} />
}

export function CardDescription({ className, ...rest }: ComponentProps<'div'>) {
  return <div data-slot="card-description" {...rest} className={cn(typeScale.bodyMuted, className)} />
}

export function CardAction({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="card-action"
      {...rest}
      className={cn('col-start-2 row-span-2 row-start-1 self-start justify-self-end', className)}
    />
  )
}

export function CardContent({ className, ...rest }: ComponentProps<'div'>) {
  return <div data-slot="card-content" {...rest} className={cn('px-4', className)} />
}
