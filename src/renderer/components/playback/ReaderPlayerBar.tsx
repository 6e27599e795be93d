import { cn } from '@renderer/components/ui/cn'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { useT } from '@renderer/lib/i18n'
import type { MomentPin } from '@shared/notes/moments'
import { clockText } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'
import { Bookmark, Camera } from 'lucide-react'
import { type KeyboardEvent, type PointerEvent, useState } from 'react'
import { Waveform } from './Waveform'
import { playbackWords } from './words'

const KEY_STEP: Seconds = 5

interface ReaderPlayerBarProps {
  /** The recording's id, which gives the bars their heights. */
  seed: string
  duration: Seconds
  currentTime: Seconds
  disabled?: boolean
  pins?: MomentPin[]
  onSeek(time: Seconds): void
}

/** The seek bar. Time runs from left to right in every language, as in any picture of sound. */
export function ReaderPlayerBar({
  seed,
  duration,
  currentTime,
  disabled = false,
  pins = [],
  onSeek,
}: ReaderPlayerBarProps) {
  const { t } = useT(playbackWords)
  /** Where the pointer holds the bar. Seeking at every move would make a long file stutter. */
  const [held, setHeld] = useState<Seconds | null>(null)
  const isDisabled = disabled || duration <= 0
  const shown = held ?? Math.min(currentTime, duration)

  function onKeyDown(event: KeyboardEvent) {
    const target = {
      ArrowLeft: Math.max(0, currentTime - KEY_STEP),
      ArrowRight: Math.min(duration, currentTime + KEY_STEP),
      Home: 0,
    }[event.key]
    if (isDisabled || target === undefined) return
    event.preventDefault()
    onSeek(target)
  }

  function hold(event: PointerEvent<HTMLElement>) {
    if (isDisabled || !(event.buttons & 1)) return
    event.currentTarget.setPointerCapture(event.pointerId)
    const { left, width } = event.currentTarget.getBoundingClientRect()
    setHeld(Math.min(Math.max((event.clientX - left) / width, 0), 1) * duration)
  }

  function release() {
    if (held !== null) onSeek(held)
    setHeld(null)
  }

  return (
    <div dir="ltr" className="relative min-w-0 flex-1">
      <div
        role="slider"
        tabIndex={isDisabled ? -1 : 0}
        aria-label={t('readerPlayerPosition')}
        aria-disabled={isDisabled}
        aria-valuemin={0}
        aria-valuemax={Math.floor(duration)}
        aria-valuenow={Math.floor(shown)}
        aria-valuetext={t('readerTimeOf', { time: clockText(shown), duration: clockText(duration) })}
        onKeyDown={onKeyDown}
        onPointerDown={hold}
        onPointerMove={hold}
        onPointerUp={release}
        onPointerCancel={() => setHeld(null)}
        className={cn('relative h-10 touch-none rounded-mark', isDisabled ? 'opacity-50' : 'cursor-pointer')}
      >
        <Waveform seed={seed} className="text-line2" />
        <div
          className="absolute inset-0"
          style={{ clipPath: `inset(0 ${100 - (duration > 0 ? (shown / duration) * 100 : 0)}% 0 0)` }}
        >
          <Waveform seed={seed} className="text-tx2" />
        </div>
      </div>
      {duration > 0 &&
        pins.map((pin, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two pins may stand at one moment
          <Pin key={index} pin={pin} duration={duration} disabled={isDisabled} onSeek={onSeek} />
        ))}
    </div>
  )
}

function Pin({
  pin: { atSec, kind },
  duration,
  disabled,
  onSeek,
}: Pick<ReaderPlayerBarProps, 'duration' | 'disabled' | 'onSeek'> & { pin: MomentPin }) {
  const { t } = useT(playbackWords)
  const name = t(kind === 'screenshot' ? 'v2MomentScreenshotAt' : 'v2MomentBookmarkAt', { time: clockText(atSec) })
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <button
          type="button"
          aria-label={name}
          disabled={disabled}
          onClick={() => onSeek(atSec)}
          className="absolute -top-2 grid size-4 -translate-x-1/2 place-items-center rounded-round bg-pop text-acc2"
          style={{ left: `${Math.min(1, atSec / duration) * 100}%` }}
        >
          {kind === 'screenshot' ? <Camera className="size-3" /> : <Bookmark className="size-3 fill-current" />}
        </button>
      </TooltipTrigger>
      <TooltipContent>{name}</TooltipContent>
    </Tooltip>
  )
}
