/*
 * A field of several lines, at least 76 px high, which the user can drag taller.
 */
import type { ComponentProps } from 'react'
import { cn } from './cn'
import { FIELD_CLASSES } from './field'

export function Textarea({ className, ...props }: ComponentProps<'textarea'>) {
  return <textarea className={cn(FIELD_CLASSES, 'block min-h-19 resize-y py-2', className)} {...props} />
}
