/*
 * Draws a raised panel whose tier picks its elevation classes. It is a `section` unless `as` names
 * another element.
 */
import type { HTMLAttributes } from 'react'
import { cn } from './cn'
import { ELEVATION, type ElevationTier } from './elevation'

export interface CardProps extends HTMLAttributes<HTMLElement> {
  as?: 'section' | 'div' | 'article' | 'aside'
  tier?: ElevationTier
}

export function Card({ as: Element = 'section', tier = 1, className, ...props }: CardProps) {
  return <Element className={cn('min-w-0 rounded-card p-5', ELEVATION[tier], className)} {...props} />
}
