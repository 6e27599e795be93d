import { setImmediate } from 'node:timers/promises'
import { getTranscript } from '@cloud/areas/transcripts/transcripts'
import { SerialWork } from '@cloud/store/serial-work'
import type { Store } from '@cloud/store/store'
import { nameSpeakersInText, namesInWriting } from '@shared/speakers/names'
import { spaceOut } from '@shared/text/unspaced'
import type { Milliseconds } from '@shared/time/durations'

/** So short that requests need not wait for it. */
const PIECE: Milliseconds = 20

/** What changed since the last search is found by this one, unless that is very much. */
const BEFORE_A_SEARCH: Milliseconds = 250

/** Keeps the index current in the background. */
export function createSearchIndexer(store: Store): SerialWork {
  return new SerialWork('search index', async () => {
    const hasMore = indexRecordings(store, PIECE)
    await setImmediate()
    return hasMore
  })
}

/**
 * Reads recordings that have changed into the index, newest first, for about as long as `budget`. False when none are
 * left.
 */
export function indexRecordings(store: Store, budget = BEFORE_A_SEARCH): boolean {
  const end = performance.now() + budget
  return store.transaction(() => {
    while (performance.now() < end) {
      const next = store.get<StaleDocument>(
        `SELECT search_documents.id, transcripts.id AS transcriptId, user_id AS userId
         FROM search_documents JOIN work_sessions AS session ON session.id = search_documents.session_id
         LEFT JOIN transcripts ON transcripts.session_id = session.id
         WHERE is_stale ORDER BY search_documents.id DESC LIMIT 1`,
      )
      if (!next) return false
      indexRecording(store, next)
    }
    return true
  })
}

interface StaleDocument {
  id: number
  transcriptId: string | null
  userId: string
}

function indexRecording(store: Store, { id, transcriptId, userId }: StaleDocument): void {
  const transcript = transcriptId ? getTranscript(store, userId, transcriptId) : undefined
  const texts = transcript && {
    title: transcript.fileName,
    summary: nameSpeakersInText(
      [transcript.oneLinerSummary, transcript.summaryMarkdown, ...transcript.topicLabels].join('\n'),
      namesInWriting(transcript.speakers),
    ),
    people: [...transcript.speakerNames, ...transcript.attendeeNames].join('\n'),
    words: transcript.fullText,
  }
  store.run('DELETE FROM search_index WHERE rowid = ?', id)
  if (texts) {
    store.run('INSERT INTO search_index (rowid, title, summary, people, words) VALUES (?, ?, ?, ?, ?)', [
      id,
      ...Object.values(texts).map(spaceOut),
    ])
  }
  store.run('UPDATE search_documents SET is_stale = 0 WHERE id = ?', id)
}
