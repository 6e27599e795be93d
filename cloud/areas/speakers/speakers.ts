import { randomUUID } from 'node:crypto'
import { getOwnTranscript, setSpeakers } from '@cloud/areas/transcripts/transcripts'
import { notFound } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import type { LabelledSpeaker, SpeakerRename } from '@shared/cloud/speakers'
import type { TranscriptDetail, TranscriptSpeaker } from '@shared/cloud/transcripts'
import { sameSpeakerLabel } from '@shared/speakers/labels'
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
      const speaker = speakers[index] ?? newSpeaker(transcript, id)
      speakers.splice(index < 0 ? speakers.length : index, 1, {
        ...speaker,
        displayName: cleanSpeakerName(displayName) || null,
      })
    }
    setSpeakers(store, transcriptId, speakers)
    return speakers
  })
}

/** Adds the voices that the transcript does not list yet. Those that it lists keep their names. */
export function ensureSpeakers(store: Store, userId: string, transcriptId: string, wanted: LabelledSpeaker[]) {
  return store.transaction(() => {
    const transcript = getOwnTranscript(store, userId, transcriptId)
    if (!transcript) throw notFound('Transcript')
    const speakers = [...transcript.speakers]
    const speakerIds = wanted.map(({ label, name }) => {
      const known = speakers.find((speaker) => sameSpeakerLabel(speaker.label, label))
      if (known) return known.id
      const id = randomUUID()
      speakers.push({ id, label, displayName: cleanSpeakerName(name) || null })
      return id
    })
    const created = speakers.length - transcript.speakers.length
    if (created > 0) setSpeakers(store, transcriptId, speakers)
    return { created, speakerIds }
  })
}

/** A voice that is heard in the transcript, or that a person gave lines to, and was not listed yet. */
function newSpeaker({ segments }: TranscriptDetail, label: string): TranscriptSpeaker {
  const hasLines = segments.some((line) => line.speaker === label || line.speakerOverrideLabel === label)
  if (!hasLines) throw notFound('Speaker')
  return { id: randomUUID(), label, displayName: null }
}
