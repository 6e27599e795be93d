/*
 * Draws a coloured message box from a frame, a title line and a body text. The frame makes room at
 * its start only when an icon is its direct child, so an icon wrapped in another element gets
 * neither the room nor the placing.
 */
import type { ComponentProps } from 'react'
import { cn } from './cn'

const VARIANT_CLASSES = {
  default: 'bg-muted text-tx',
  destructive: 'bg-badbg text-bad',
}

interface AlertProps extends ComponentProps<'div'> {
  variant?: keyof typeof VARIANT_CLASSES
}

/** Takes an icon if wanted, then a title, a description or both. */
export function Alert({ variant = 'default', className, ...props }: AlertProps) {
  // The caller's props come last, so a passed `role` replaces `alert`.
  return (
    <div
      role="alert"
      className={cn(
        'wrap-anywhere relative rounded-row p-3.5 text-ui has-[>svg]:ps-10.5 [&>svg]:absolute [&>svg]:start-3.5 [&>svg]:top-4',
        VARIANT_CLASSES[variant],
        className,
      )}
      {...props}
    />
  )
}

export function AlertTitle({ className, ...props }: ComponentProps<'h5'>) {
  return <h5 className={cn('font-label not-last:mb-0.5', className)} {...props} />
}

export function AlertDescription({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('text-pretty', className)} {...props} />
}
