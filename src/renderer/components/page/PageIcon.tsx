import type { LucideIcon } from 'lucide-react'
import type { CSSProperties } from 'react'

/** Each accent's two colours. They are the same in every look, like a page's own emblem. */
const GRADIENTS = {
  orange: ['#F97316', '#F59E0B'],
  cyan: ['#06B6D4', '#14B8A6'],
  blue: ['#3B82F6', '#6366F1'],
  violet: ['#8B5CF6', '#A855F7'],
  emerald: ['#10B981', '#14B8A6'],
  amber: ['#F59E0B', '#F97316'],
  rose: ['#F43F5E', '#EC4899'],
  slate: ['#64748B', '#94A3B8'],
} as const

export type PageAccent = keyof typeof GRADIENTS

/** For a sign. The text colour in it makes it visible in every look. */
export function accentColour(accent: PageAccent): string {
  return `color-mix(in oklab, ${GRADIENTS[accent][0]} 65%, var(--qv-tx))`
}

/** A thin wash, so that text on it stays as readable as on the page. */
export function accentShade(accent: PageAccent): CSSProperties {
  const [from, to] = GRADIENTS[accent]
  return { background: `linear-gradient(135deg, ${from}1F, ${to}0F)`, boxShadow: `inset 0 0 0 1px ${from}40` }
}

export function PageIcon({ icon: Icon, accent }: { icon: LucideIcon; accent: PageAccent }) {
  return (
    <span className="grid size-11 shrink-0 place-items-center rounded-[12px]" style={accentShade(accent)}>
      <Icon className="size-5.5" />
    </span>
  )
}
