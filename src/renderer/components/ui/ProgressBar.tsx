import type { ComponentProps } from 'react'
import { cn } from './cn'

const TONE_CLASSES = {
  /** Running work. */
  ink: 'bg-tx2',
  /** The download that the page is about. */
  accent: 'bg-acc',
  ok: 'bg-ok',
  bad: 'bg-bad',
}

interface ProgressBarProps extends ComponentProps<'div'> {
  /** Percent. Without one the bar moves to and fro. */
  value?: number | null
  /** What is progressing, for screen readers. */
  label?: string
  tone?: keyof typeof TONE_CLASSES
}

export function ProgressBar({ value, label, tone = 'ink', className, ...props }: ProgressBarProps) {
  const percent = typeof value === 'number' && Number.isFinite(value) ? Math.min(100, Math.max(0, value)) : undefined
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent && Math.round(percent)}
      className={cn('relative h-1 overflow-hidden rounded-round bg-line2', className)}
      {...props}
    >
      <div
        className={cn(
          'absolute inset-y-0 rounded-round',
          percent === undefined ? 'start-1/3 animate-travel' : 'start-0 transition-[width] duration-move',
          TONE_CLASSES[tone],
        )}
        style={{ width: `${percent ?? 34}%` }}
      />
    </div>
  )
}
