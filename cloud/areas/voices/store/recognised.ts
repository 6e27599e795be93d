import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import type { AutoNamedSpeaker } from '@shared/cloud/speakers'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { speakerNameKey, withoutConnection } from '@shared/speakers/labels'
import type { SpeakerNames } from '@shared/speakers/names'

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
  const found = store.all<{ label: string }>(
    `SELECT label FROM recognised_speakers WHERE transcript_id = :transcriptId AND name = :name
     UNION ALL SELECT label FROM speaker_suggestions
     WHERE transcript_id = :transcriptId AND name = :name AND decision = 'rejected'`,
    { transcriptId, name: speaker.name },
  )
  return found.some(({ label }) => lettersOf(label) === lettersOf(speaker.label))
}

/** A meeting labels its voices 0:A, and a new transcription of it A. */
function lettersOf(label: string): string {
  return speakerNameKey(withoutConnection(label))
}

/** After the speakers were found again. `moved` has their new labels, by the letters before. */
export function relabelRecognised(store: Store, transcriptId: string, moved: SpeakerNames): void {
  const rows = store.all<{ label: string; name: string; isUser: number }>(
    'DELETE FROM recognised_speakers WHERE transcript_id = ? RETURNING label, name, is_user AS isUser',
    transcriptId,
  )
  for (const { label, name, isUser } of rows) {
    const letters = lettersOf(label)
    addRecognised(store, transcriptId, { label: lettersOf(moved[letters] ?? letters), name, isUser: isUser === 1 })
  }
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
    const isMeant = ({ label, displayName }: (typeof speakers)[number]) =>
      displayName === row.name && lettersOf(label) === lettersOf(row.label)
    const speaker = speakers.find(isMeant)
    if (!speaker) return []
    return [{ ...row, label: speaker.label, speakerId: speaker.id, kind: isUser ? 'self' : 'voice' }]
  })
}
