import { randomUUID } from 'node:crypto'
import type { StoredMedia } from '@cloud/areas/media/media'
import {
  getTranscript,
  getWholeSegments,
  insertTranscript,
  setTranscriptText,
} from '@cloud/areas/transcripts/transcripts'
import type { Store } from '@cloud/store/store'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { untranscribedMarker } from '@shared/recordings/untranscribed-marker'
import { toMilliseconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import { listSpeakerLabels } from './segments'

type Text = Pick<TranscriptDetail, 'segments' | 'language' | 'speechModel' | 'status'> & {
  /** Speakers who still speak keep their id and name. */
  speakers?: TranscriptDetail['speakers']
}

/** Gives a media its transcript, or new text to the one that it has. Returns the transcript's id. */
export function storeText(store: Store, media: Pick<StoredMedia, 'id' | 'sessionId' | 'transcriptId'>, text: Text) {
  const speakers = listSpeakerLabels(text.segments).map(
    (label) => text.speakers?.find((known) => known.label === label) ?? { id: randomUUID(), label, displayName: null },
  )
  const id =
    media.transcriptId ??
    insertTranscript(store, {
      sessionId: media.sessionId,
      mediaId: media.id,
      status: text.status,
      language: null,
      processingMode: 'cloud',
      syncScope: 'everything',
      oneLinerSummary: null,
      summaryMarkdown: null,
      suggestedTranscriptName: null,
      attendeeNames: [],
      topicLabels: [],
      speakers: [],
      segments: [],
      actionItems: [],
    })
  setTranscriptText(store, id, { ...text, speakers })
  return id
}

/** Nobody must take a text with a hole for the whole of what was said. */
export function markUntranscribed(store: Store, media: StoredMedia, spans: TimeSpan[]): void {
  const known = media.transcriptId && getTranscript(store, media.userId, media.transcriptId)
  if (!known || spans.length === 0) return
  const lines = spans.map((span) => ({
    start: toMilliseconds(span.start),
    end: toMilliseconds(span.end),
    text: untranscribedMarker(span),
  }))
  const segments = [...getWholeSegments(store, known.id), ...lines].sort((a, b) => a.start - b.start)
  storeText(store, media, { ...known, segments })
}
