import { getOwnTranscript, setSpeakers } from '@cloud/areas/transcripts/transcripts'
import { notFound } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import type { SpeakerRename } from '@shared/cloud/speakers'
import type { TranscriptSpeaker } from '@shared/cloud/transcripts'
import { cleanSpeakerName } from '@shared/speakers/names'

/** An empty name clears the old one. */
export function renameSpeakers(
  store: Store,
  userId: string,
  transcriptId: string,
  renames: SpeakerRename[],
): TranscriptSpeaker[] {
  return store.transaction(() => {
    const transcript = getOwnTranscript(store, userId, transcriptId)
    if (!transcript) throw notFound('Transcript')
    const speakers = [...transcript.speakers]
    for (const { id, displayName } of renames) {
      const index = speakers.findIndex((speaker) => speaker.id === id || speaker.label === id)
      const speaker = speakers[index]
      if (!speaker) throw notFound('Speaker')
      speakers[index] = { ...speaker, displayName: cleanSpeakerName(displayName) || null }
    }
    setSpeakers(store, transcriptId, speakers)
    return speakers
  })
}
