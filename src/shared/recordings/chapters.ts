/*
 * Turns a transcript's stored chapters into a list sorted by start and timed in seconds, with one
 * factor for the whole list.
 */
import type { TranscriptDetail } from '../cloud/transcripts'
import type { Seconds } from '../time/durations'
import { sortedByStart, type TimeSpan } from '../time/spans'
import { secondsScale } from '../time/transcript-units'

export interface ReaderChapter extends TimeSpan {
  title: string
  /**
   * Left out when there is no headline, because the gist then serves as the title.
   */
  gist?: string
  /** As of a `CloudChapter`. */
  isUncut?: boolean
}

/** The chapters that a model wrote, else those of the recognizer. */
export function readChapters(
  detail: Pick<TranscriptDetail, 'chapters' | 'chaptersLlm'> | null | undefined,
  duration?: Seconds,
): ReaderChapter[] {
  const stored = detail?.chaptersLlm?.length ? detail.chaptersLlm : (detail?.chapters ?? [])
  // Comes before the scale, so that a chapter with broken times has no say in the factor.
  const usable = stored.filter(({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end >= start)
  const scale = secondsScale(usable, duration)
  return sortedByStart(
    usable.map(({ start, end, headline, gist, isUncut }) => ({
      start: start * scale,
      end: end * scale,
      title: (headline || gist || '').trim(),
      gist: headline ? gist?.trim() : undefined,
      isUncut,
    })),
  )
}
