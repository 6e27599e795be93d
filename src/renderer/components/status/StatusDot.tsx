import { cn } from '@renderer/components/ui/cn'

const TONE_CLASSES = {
  quiet: 'bg-tx3',
  busy: 'bg-c-blue',
  ok: 'bg-ok',
  warn: 'bg-warn',
  bad: 'bg-bad',
  live: 'bg-rec',
}

export type StatusTone = keyof typeof TONE_CLASSES

/** Always shown with a label that says the same. */
export function StatusDot({ tone, className }: { tone: StatusTone; className?: string }) {
  return <span data-tone={tone} className={cn('size-2 shrink-0 rounded-round', TONE_CLASSES[tone], className)} />
}
