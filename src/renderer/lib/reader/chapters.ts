import type { TranscriptDetail } from '@shared/cloud/transcripts'
import type { Seconds } from '@shared/time/durations'
import { sortedByStart, type TimeSpan } from '@shared/time/spans'
import { secondsScale } from '@shared/time/transcript-units'

export interface ReaderChapter extends TimeSpan {
  title: string
}

/** Those that a model wrote, else those of the recognizer. */
export function readChapters(
  detail: Pick<TranscriptDetail, 'chapters' | 'chaptersLlm'> | null | undefined,
  duration?: Seconds,
): ReaderChapter[] {
  const stored = detail?.chaptersLlm?.length ? detail.chaptersLlm : (detail?.chapters ?? [])
  const usable = stored.filter(({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end >= start)
  const scale = secondsScale(usable, duration)
  return sortedByStart(
    usable.map(({ start, end, headline, gist }) => ({
      start: start * scale,
      end: end * scale,
      title: (headline || gist || '').trim(),
    })),
  )
}

/** The one that plays at a time, also in the gap after it. −1 before the first one. */
export function activeChapter(chapters: readonly ReaderChapter[], time: Seconds): number {
  return chapters.findLastIndex(({ start }) => start <= time)
}
