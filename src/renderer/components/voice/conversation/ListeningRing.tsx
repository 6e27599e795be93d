/*
 * Draws a progress ring around a microphone, which is crossed out while paused; everything comes
 * from the props.
 */
import { cn } from '@renderer/components/ui/cn'
import { Mic, MicOff } from 'lucide-react'

interface ListeningRingProps {
  /** From 0 to 1. */
  progress: number
  label: string
  isPaused?: boolean
  className?: string
}

/** Fills from the top while somebody talks, so that they see that they are heard. */
export function ListeningRing({ progress, label, isPaused, className }: ListeningRingProps) {
  const Icon = isPaused ? MicOff : Mic
  // Progress beyond the range would draw a wrong arc and announce an impossible percentage: 1.2
  // becomes 1, read out as 100.
  const filled = Math.min(1, Math.max(0, progress))
  // With a `pathLength` of 1 the dash offset is simply the part not yet filled: progress 0.25
  // gives 0.75. SVG starts a circle at the right, hence the quarter turn back.
  const circle = { cx: 50, cy: 50, r: 46, pathLength: 1, className: 'fill-none stroke-[6]' }
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(filled * 100)}
      className={cn('relative size-24 shrink-0', className)}
    >
      <svg viewBox="0 0 100 100" aria-hidden="true" className="-rotate-90">
        <circle {...circle} className={cn(circle.className, 'stroke-fill2')} />
        <circle
          {...circle}
          className={cn(circle.className, 'stroke-acc transition-[stroke-dashoffset] duration-200 ease-linear')}
          strokeDasharray={1}
          strokeDashoffset={1 - filled}
        />
      </svg>
      <Icon aria-hidden className="absolute inset-0 m-auto size-8 text-tx2" />
    </div>
  )
}
