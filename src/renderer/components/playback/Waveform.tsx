import { cn } from '@renderer/components/ui/cn'
import { memo } from 'react'
import { BARS, HIGHEST_BAR, waveformHeights } from './waveform-heights'

/** The bars of a recording, as wide as what holds them. */
export const Waveform = memo(function Waveform({ seed, className }: { seed: string; className: string }) {
  const middle = HIGHEST_BAR / 2
  const bars = waveformHeights(seed).map((height, index) => `M${index + 0.5} ${middle - height / 2}v${height}`)
  return (
    <svg
      aria-hidden
      viewBox={`0 0 ${BARS} ${HIGHEST_BAR}`}
      preserveAspectRatio="none"
      className={cn('absolute inset-y-2 h-6 w-full', className)}
    >
      <path d={bars.join('')} stroke="currentColor" strokeWidth="0.5" />
    </svg>
  )
})
