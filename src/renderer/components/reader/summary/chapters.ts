import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { type ReaderChapter, readChapters } from '@shared/recordings/chapters'
import { minuteClock } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'

export interface ShownChapter extends ReaderChapter {
  gist?: string
}

export function chaptersOf(detail: RecordingDetail, duration: Seconds): ShownChapter[] {
  if (!detail.local) return readChapters(detail, duration)
  return detail.local.chapters.map(({ start, end, headline, summary }) => ({
    start,
    end,
    title: headline.trim(),
    gist: summary.trim(),
  }))
}

/** One line of Markdown a chapter: `- [1:35] **Budget** - Numbers`. */
export function copyTextOf(chapters: readonly ShownChapter[]): string {
  return chapters
    .map(({ start, title, gist = '' }) =>
      [`- [${minuteClock(start)}]`, title && `**${title}**`, gist && `- ${gist}`].filter(Boolean).join(' '),
    )
    .join('\n')
}
