import type { CardProps } from './Card'
import { cn } from './cn'
import { ELEVATION_SHADOW, GLASS } from './elevation'

/** A card that lets the aurora behind it shine through. */
export function GlassCard({ as: Element = 'section', tier = 2, className, ...props }: CardProps) {
  return (
    <Element
      data-glass-card=""
      className={cn('min-w-0 rounded-card p-5', GLASS, ELEVATION_SHADOW[tier], className)}
      {...props}
    />
  )
}
