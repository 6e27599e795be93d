/*
 * Draws one lane for each speaker with a block for each stretch of speech, and turns a click on a
 * lane into a time to play from. Segments count in smaller units than `duration`, so their times
 * are divided by `SECOND` before both meet in the drawing.
 */
import { useT } from '@renderer/lib/i18n'
import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import { clockText } from '@shared/time/clock'
import { SECOND, type Seconds } from '@shared/time/durations'
import type { MouseEvent } from 'react'
import type { SpeakerVoices } from './use-speaker-voices'
import { speakerFigureWords } from './words'

interface SpeakerTimelineProps {
  segments: CloudTranscriptSegment[]
  duration: Seconds
  voices: SpeakerVoices
  onSeek?(time: Seconds): void
}

/** When each person spoke. It runs from left to right in every language, as the player does. */
export function SpeakerTimeline({ segments, duration, voices, onSeek }: SpeakerTimelineProps) {
  const { t } = useT(speakerFigureWords)
  // Lanes follow the order of the voices. The null label and labels without a segment get none.
  const lanes = [...voices].flatMap(([label, voice]) => {
    const lines = label === null ? [] : segments.filter(({ speaker }) => speaker === label)
    return lines.length > 0 ? { voice, lines } : []
  })

  function seekTo({ clientX, currentTarget, detail }: MouseEvent, start: Seconds) {
    // The share of the width becomes a share of the duration: 150 pixels into a lane of 600, with
    // 240 seconds, leads to second 60.
    const { left, width } = currentTarget.getBoundingClientRect()
    // The keyboard names no place: it leads to the first words.
    onSeek?.(detail === 0 ? start : ((clientX - left) / width) * duration)
  }

  return (
    <section
      aria-label={t('txDiarTimeline')}
      className="grid grid-cols-[minmax(0,8rem)_minmax(0,1fr)] gap-x-4 gap-y-1.5"
    >
      {lanes.map(({ voice: { name, colour }, lines }) => {
        const start = (lines[0]?.start ?? 0) / SECOND
        return (
          <div key={name} className="contents">
            <bdi className="truncate text-tx">{name}</bdi>
            <button
              type="button"
              dir="ltr"
              disabled={!onSeek}
              aria-label={t('txDiarPlayFrom', { name, time: clockText(start) })}
              onClick={(event) => seekTo(event, start)}
              className="h-5 rounded-mark bg-fill"
            >
              <svg aria-hidden viewBox={`0 0 ${duration} 1`} preserveAspectRatio="none" className="size-full">
                <path d={lines.map(spanOf).join('')} fill={colour} />
              </svg>
            </button>
          </div>
        )
      })}
    </section>
  )
}

/**
 * Draws a closed rectangle, one unit high, in a view box that is as wide as the recording has
 * seconds. From 60 to 90 seconds gives `M60 0h30v1h-30z`. An end before the start gives no width.
 */
function spanOf({ start, end }: CloudTranscriptSegment): string {
  return `M${start / SECOND} 0h${Math.max(0, end - start) / SECOND}v1h${-Math.max(0, end - start) / SECOND}z`
}
