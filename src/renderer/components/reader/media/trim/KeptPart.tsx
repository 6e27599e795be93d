import { HIGHEST_BAR, waveformHeights } from '@renderer/components/playback/waveform-heights'
import { cn } from '@renderer/components/ui/cn'
import type { Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import type { ClipRange } from '../clip-range'

const BARS = 64
const SILENT_HEIGHT = 3

interface KeptPartProps {
  /** Of the player's bars, which these resemble. */
  seed: string
  duration: Seconds
  kept: ClipRange | null
  silences: TimeSpan[]
}

/** The recording as bars: what stays is dark, and where nobody speaks they are low. */
export function KeptPart({ seed, duration, kept, silences }: KeptPartProps) {
  return (
    <div aria-hidden className="flex items-center justify-between" style={{ height: HIGHEST_BAR }}>
      {waveformHeights(seed, BARS).map((height, index) => {
        const time = (duration * (index + 0.5)) / BARS
        const isKept = kept !== null && time >= kept.startSec && time <= kept.endSec
        const isSilent = silences.some(({ start, end }) => time >= start && time <= end)
        return (
          <div
            // biome-ignore lint/suspicious/noArrayIndexKey: the bars stay where they are
            key={index}
            className={cn('w-0.75 rounded-round transition-colors', isKept ? 'bg-tx2' : 'bg-line2')}
            style={{ height: isSilent ? SILENT_HEIGHT : height }}
          />
        )
      })}
    </div>
  )
}
