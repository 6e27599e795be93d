/*
 * A text field in the shared field look, 36 px high unless the caller's classes override that.
 */
import type { ComponentProps } from 'react'
import { cn } from './cn'
import { FIELD_CLASSES } from './field'

/** `aria-invalid` marks it as wrong. */
export function Input({ className, ...props }: ComponentProps<'input'>) {
  return <input className={cn(FIELD_CLASSES, 'h-9', className)} {...props} />
}
