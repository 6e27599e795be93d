import type { ReaderChapter } from '@shared/recordings/chapters'
import type { Seconds } from '@shared/time/durations'

/** The one that plays at a time, also in the gap after it. −1 before the first one. */
export function activeChapter(chapters: readonly ReaderChapter[], time: Seconds): number {
  return chapters.findLastIndex(({ start }) => start <= time)
}
