import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { clockText } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'
import { liveWords } from '../words'

function formatLiveTimer(seconds: Seconds): string[] {
  return clockText(seconds).split(':')
}

interface LiveTimerProps {
  seconds: Seconds
  paused: boolean
  className: string
}

/** With a dot that beats with the seconds. An animation would be drawn 60 times a second, for hours, and filmed as often. */
export function RecordingClock(props: LiveTimerProps) {
  const { seconds, paused } = props
  const beat = Math.floor(seconds) % 2 === 1 && 'motion-safe:opacity-60'
  return (
    <>
      <span className={cn('size-2.5 rounded-round', paused ? 'bg-tx3' : ['bg-rec', beat])} />
      <LiveTimer {...props} />
    </>
  )
}

export function LiveTimer({ seconds, paused, className }: LiveTimerProps) {
  const { t } = useT(liveWords)
  return (
    <span
      role="timer"
      dir="ltr"
      aria-label={t('liveTimerLabel')}
      className={cn('font-label tabular-nums tracking-[-0.035em]', paused && 'text-tx2', className)}
    >
      {formatLiveTimer(seconds).map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts never change places
        <span key={index}>
          {index > 0 && <span className="mx-[0.02em] text-tx3">:</span>}
          {part}
        </span>
      ))}
    </span>
  )
}
