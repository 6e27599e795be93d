import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import type { AutoNamedSpeaker } from '@shared/cloud/speakers'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { sameSpeakerLabel } from '@shared/speakers/labels'

export function addRecognised(
  store: Store,
  transcriptId: string,
  speaker: { label: string; name: string; isUser: boolean },
) {
  store.run(
    `INSERT OR REPLACE INTO recognised_speakers (id, transcript_id, label, name, is_user)
     VALUES (:id, :transcriptId, :label, :name, :isUser)`,
    { ...speaker, id: randomUUID(), transcriptId, isUser: Number(speaker.isUser) },
  )
}

/** Whether the speaker had that name by voice before, or the user said no when it was offered. */
export function wasNameTakenBack(
  store: Store,
  transcriptId: string,
  speaker: { label: string; name: string },
): boolean {
  const found = store.get(
    `SELECT 1 FROM recognised_speakers WHERE transcript_id = :transcriptId AND label = :label AND name = :name
     UNION ALL SELECT 1 FROM speaker_suggestions
     WHERE transcript_id = :transcriptId AND label = :label AND name = :name AND decision = 'rejected'`,
    { transcriptId, ...speaker },
  )
  return found !== undefined
}

/** The speakers who still have the name that the service gave them. */
export function listRecognised(
  store: Store,
  { id, speakers }: Pick<TranscriptDetail, 'id' | 'speakers'>,
): AutoNamedSpeaker[] {
  const rows = store.all<{ id: string; label: string; name: string; isUser: number }>(
    'SELECT id, label, name, is_user AS isUser FROM recognised_speakers WHERE transcript_id = ? ORDER BY label',
    id,
  )
  return rows.flatMap(({ isUser, ...row }) => {
    const speaker = speakers.find(({ label }) => sameSpeakerLabel(label, row.label))
    if (speaker?.displayName !== row.name) return []
    return [{ ...row, speakerId: speaker.id, kind: isUser ? 'self' : 'voice' }]
  })
}
