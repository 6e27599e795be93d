import type { LucideIcon } from 'lucide-react'

/** Each accent's two colours. They are the same in every look, like a page's own emblem. */
const GRADIENTS = {
  orange: ['#F97316', '#F59E0B'],
  cyan: ['#06B6D4', '#14B8A6'],
  blue: ['#3B82F6', '#6366F1'],
  violet: ['#8B5CF6', '#A855F7'],
  emerald: ['#10B981', '#14B8A6'],
  amber: ['#F59E0B', '#F97316'],
  rose: ['#F43F5E', '#EC4899'],
} as const

export type PageAccent = keyof typeof GRADIENTS

export function PageIcon({ icon: Icon, accent }: { icon: LucideIcon; accent: PageAccent }) {
  const [from, to] = GRADIENTS[accent]
  return (
    <span
      className="grid size-11 shrink-0 place-items-center rounded-[12px]"
      style={{ background: `linear-gradient(135deg, ${from}33, ${to}1A)`, boxShadow: `inset 0 0 0 1px ${from}40` }}
    >
      <Icon className="size-5.5" />
    </span>
  )
}
