import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { type OpenRecording, toOpenRecording } from '@renderer/lib/reader/open-recording'
import { type ReaderPage, ReaderPageContext } from '@renderer/lib/reader/page'
import { createPlaybackClock } from '@renderer/lib/reader/playback-clock'
import { asStagingId } from '@shared/ids'
import { SECOND } from '@shared/time/durations'
import type { ReactNode } from 'react'
import { vi } from 'vitest'

/** A recording of ten minutes in which something is said at 0, 5 and 20 s. With an id of the cloud it is in the cloud. */
export function openRecording(changes: Partial<RecordingDetail> = {}): OpenRecording {
  const id = changes.id ?? 'local:a'
  const segments = [0, 5, 20].map((second) => ({
    start: second * SECOND,
    end: second * SECOND + 500,
    text: `At ${second}.`,
    speaker: 'A',
  }))
  const local = { stagingId: asStagingId('a'), chapters: [], isEnriching: false, transcriptCheck: null }
  const detail = {
    id,
    duration: 600,
    fullText: 'word '.repeat(50),
    segments,
    words: [],
    speakers: [],
    actionItems: [],
    topicLabels: [],
    isOwner: true,
    ...(id.startsWith('local') && { local }),
    ...changes,
  }
  return toOpenRecording(id, detail as unknown as RecordingDetail, { title: 'Budget', fallback: null })
}

/** What a part of the reader asked of the page. */
export function fakeReaderPage() {
  return {
    clock: createPlaybackClock(),
    seek: vi.fn(),
    play: vi.fn(),
    showMoment: vi.fn(),
    openTab: vi.fn(),
    ask: vi.fn(),
    question: null,
    takeQuestion: vi.fn(),
    screenshotId: null as string | null,
    leave: vi.fn(),
  } satisfies ReaderPage
}

export function inReader(part: ReactNode, page: ReaderPage = fakeReaderPage()) {
  return <ReaderPageContext value={page}>{part}</ReaderPageContext>
}
