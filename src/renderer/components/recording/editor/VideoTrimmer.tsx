/*
 * Shows the recording as a waveform timeline with two handles for the part that is kept. The range
 * belongs to the parent: drags, keys and the two "here" buttons all go through one function, which
 * clamps the time, reports the new range and shows the moved end in the player. Pressing the
 * timeline itself only seeks. Times become percentages for drawing, and pointer positions become
 * times through the measured box of the timeline.
 */
import { Waveform } from '@renderer/components/playback/Waveform'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import type { TrimRange } from '@renderer/lib/recording/screen-recording-store'
import { minuteClock } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'
import type { KeyboardEvent, PointerEvent, ReactNode, RefObject } from 'react'
import { useRef } from 'react'
import { moveTrimEnd, usableDuration } from './trim-range'
import { editorControlWords } from './words'

/**
 * Seconds per key press: an arrow moves by STEP, or by FINE_STEP with Shift held. The page keys
 * use LARGE_STEP with or without Shift.
 */
const STEP: Seconds = 1
const FINE_STEP: Seconds = 0.1
const LARGE_STEP: Seconds = 10

interface VideoTrimmerProps {
  /** Gives the bars their heights, as in the player. */
  seed: string
  duration: Seconds
  /** Null: the whole recording. */
  trimRange: TrimRange | null
  currentTime: Seconds
  /** The player, which shows where an end is being moved to. */
  videoRef?: RefObject<HTMLVideoElement | null>
  disabled?: boolean
  onTrimChange(range: TrimRange | null): void
  /** At the end of the row under the timeline. */
  children?: ReactNode
}

/** The recording from its first second to its last, with a handle at each end. Time runs from left to right everywhere. */
export function VideoTrimmer({ trimRange, videoRef, disabled = false, onTrimChange, ...props }: VideoTrimmerProps) {
  const { t } = useT(editorControlWords)
  const timeline = useRef<HTMLDivElement>(null)
  // NaN, Infinity and lengths of zero or less become 0, which disables the controls and keeps such
  // values out of styles and labels.
  const duration = usableDuration(props.duration)
  const { start, end } = trimRange ?? { start: 0, end: duration }
  // The same filter turns an unusable playback time into 0; the result is then held to the
  // duration.
  const playhead = Math.min(usableDuration(props.currentTime), duration)
  const isDisabled = disabled || duration === 0
  // Without the check a length of 0 would divide by zero. The cap keeps a time past the end from
  // being drawn outside the timeline.
  const percentOf = (time: Seconds) => (duration > 0 ? Math.min(100, (time / duration) * 100) : 0)

  function seek(time: Seconds) {
    // Assigning NaN or Infinity to currentTime throws, hence the check. Without a player nothing
    // happens.
    if (videoRef?.current && Number.isFinite(time)) videoRef.current.currentTime = time
  }

  function move(edge: 'start' | 'end', time: Seconds) {
    const range = moveTrimEnd(trimRange, edge, time, duration)
    onTrimChange(range)
    // Seeks to the clamped time, not the requested one: with 5 to 10 kept, moving the start to 15
    // gives 9, and the player shows 9. A null range means that the moved end is back at its outer
    // limit.
    seek(range?.[edge] ?? (edge === 'start' ? 0 : duration))
  }

  function timeAt({ clientX }: PointerEvent): Seconds {
    const { left, width } = timeline.current?.getBoundingClientRect() ?? { left: 0, width: 0 }
    // A pointer 150 px into a timeline of 600 px and 60 s gives 0.25 * 60 = 15 s. Beyond either
    // side it gives 0 or the full length, and a box without width gives 0.
    return width > 0 ? Math.min(1, Math.max(0, (clientX - left) / width)) * duration : 0
  }

  // Each handle has the other as its inner limit. Moving it right up to that limit, as End does
  // for the start, still stops a second short because of moveTrimEnd.
  const handle = (edge: 'start' | 'end') => (
    <Handle
      edge={edge}
      label={t(edge === 'start' ? 'screenTrimStart' : 'screenTrimEnd')}
      value={edge === 'start' ? start : end}
      min={edge === 'start' ? 0 : start}
      max={edge === 'start' ? end : duration}
      position={percentOf(edge === 'start' ? start : end)}
      disabled={isDisabled}
      onMove={(time) => move(edge, time)}
      timeAt={timeAt}
    />
  )

  // The brighter waveform lies over the fainter one and is clipped to the kept part: with 15 to 45
  // of 60 s, 25% is cut from each side. Both need the same seed for their bars to match. The
  // playhead takes no pointer events, so presses on it reach the timeline below.
  return (
    <div className="flex min-w-0 flex-1 flex-col gap-2">
      {/* The handles stand outside what they keep. */}
      <div dir="ltr" className={cn('px-3', isDisabled && 'opacity-50')}>
        <div ref={timeline} className="relative h-10">
          <div
            className={cn('absolute inset-0', !isDisabled && 'cursor-pointer')}
            onPointerDown={(event) => !isDisabled && event.button === 0 && seek(timeAt(event))}
          >
            <Waveform seed={props.seed} className="text-line2" />
            <div
              className="absolute inset-0 bg-fill"
              style={{ clipPath: `inset(0 ${100 - percentOf(end)}% 0 ${percentOf(start)}%)` }}
            >
              <Waveform seed={props.seed} className="text-tx2" />
            </div>
          </div>
          <div
            aria-hidden
            className="pointer-events-none absolute -inset-y-1 w-0.5 -translate-x-1/2 rounded-round bg-acctx"
            style={{ left: `${percentOf(playhead)}%` }}
          />
          {handle('start')}
          {handle('end')}
        </div>
      </div>
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1 px-3">
        <p aria-live="polite" className="grow basis-45 text-small text-tx2 tabular-nums">
          {trimRange
            ? t('screenTrimKeeps', {
                length: minuteClock(end - start),
                start: minuteClock(start),
                end: minuteClock(end),
              })
            : t('screenTrimWhole')}
        </p>
        <div className="-ms-2.5 flex flex-wrap items-center gap-1">
          <Button size="sm" variant="ghost" disabled={isDisabled} onClick={() => move('start', playhead)}>
            {t('screenTrimStartHere')}
          </Button>
          <Button size="sm" variant="ghost" disabled={isDisabled} onClick={() => move('end', playhead)}>
            {t('screenTrimEndHere')}
          </Button>
          <Button size="sm" variant="ghost" disabled={isDisabled || !trimRange} onClick={() => onTrimChange(null)}>
            {t('screenTrimReset')}
          </Button>
          {props.children}
        </div>
      </div>
    </div>
  )
}

interface HandleProps {
  edge: 'start' | 'end'
  label: string
  value: Seconds
  min: Seconds
  max: Seconds
  /** Percent of the timeline. */
  position: number
  disabled: boolean
  onMove(time: Seconds): void
  /**
   * Left to the parent, which holds the ref to the timeline.
   */
  timeAt(event: PointerEvent): Seconds
}

function Handle({ edge, label, value, min, max, position, disabled, onMove, timeAt }: HandleProps) {
  function onKeyDown(event: KeyboardEvent) {
    const step = event.shiftKey ? FINE_STEP : STEP
    // Targets are not clamped here: PageDown at 5 asks for -5, and moveTrimEnd sorts that out. A
    // key missing from the table gives undefined and keeps its normal effect, so Tab still moves
    // the focus.
    const target = {
      ArrowLeft: value - step,
      ArrowRight: value + step,
      PageDown: value - LARGE_STEP,
      PageUp: value + LARGE_STEP,
      Home: min,
      End: max,
    }[event.key]
    if (disabled || target === undefined) return
    // Otherwise the arrow and page keys would scroll the page too.
    event.preventDefault()
    onMove(target)
  }

  function drag(event: PointerEvent<HTMLElement>) {
    // Handles both press and move, so the held button is what tells a drag from hovering. buttons
    // is a bit mask in which 1 is the primary button.
    if (disabled || !(event.buttons & 1)) return
    // With capture the moves keep coming to this narrow handle after the pointer has left it.
    event.currentTarget.setPointerCapture(event.pointerId)
    onMove(timeAt(event))
  }

  // The start handle is shifted left by its own width, so its right edge marks the time, as the
  // left edge does for the end handle.
  return (
    <div
      role="slider"
      tabIndex={disabled ? -1 : 0}
      aria-label={label}
      aria-disabled={disabled}
      aria-valuemin={Math.floor(min)}
      aria-valuemax={Math.floor(max)}
      aria-valuenow={Math.floor(value)}
      aria-valuetext={minuteClock(value)}
      onKeyDown={onKeyDown}
      onPointerDown={drag}
      onPointerMove={drag}
      className={cn(
        'absolute inset-y-0 grid w-3 touch-none place-items-center bg-tx before:absolute before:inset-y-0 before:w-7 after:h-4 after:w-0.5 after:rounded-round after:bg-bg',
        edge === 'start' ? '-translate-x-full rounded-l-mark' : 'rounded-r-mark',
        !disabled && 'cursor-ew-resize',
      )}
      style={{ left: `${position}%` }}
    />
  )
}
