import { randomUUID } from 'node:crypto'
import type { StoredMedia } from '@cloud/areas/media/media'
import { insertTranscript, setTranscriptText } from '@cloud/areas/transcripts/transcripts'
import type { Store } from '@cloud/store/store'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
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
