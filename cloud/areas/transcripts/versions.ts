/** A recording that was transcribed again keeps its first text. One of the two is shown, and edited. */
import type { Store } from '@cloud/store/store'
import type { RetranscribeRun, TranscriptDetail, TranscriptVersion } from '@shared/cloud/transcripts'
import * as z from 'zod'
import { parseSegments, parseSpeakers } from './stored-content'
import { setTranscriptText } from './transcripts'

type VersionText = Pick<TranscriptDetail, 'segments' | 'speakers' | 'language' | 'speechModel'>

const storedText = z.object({
  segments: z.unknown().transform((list) => parseSegments(JSON.stringify(list))),
  speakers: z.unknown().transform((list) => parseSpeakers(JSON.stringify(list))),
  language: z.string().nullable(),
  speechModel: z.string().nullish(),
})

export function beginRetranscription(store: Store, mediaId: string, purpose: 'speakers' | null): void {
  store.run(
    `INSERT INTO transcript_versions (media_id, run_status, requested_at, run_purpose)
     VALUES (:mediaId, 'requested', now(), :purpose)
     ON CONFLICT DO UPDATE SET run_status = 'requested', requested_at = now(), run_purpose = :purpose`,
    { mediaId, purpose },
  )
}

/** Does nothing for a first transcription. */
export function endRetranscription(store: Store, mediaId: string, status: RetranscribeRun['status']): void {
  const sql = `UPDATE transcript_versions SET run_status = ? WHERE media_id = ? AND run_status = 'requested'`
  store.run(sql, status, mediaId)
}

/** Shows the new text. However often a recording is transcribed, the other text is the first one. */
export function replaceText(store: Store, transcript: TranscriptDetail, text: VersionText): void {
  store.transaction(() => {
    if (versionOf(store, transcript.mediaId)?.showing === 'original') setOther(store, transcript, 'latest')
    setTranscriptText(store, transcript.id, { ...text, status: 'completed' })
  })
}

/** False when the recording has no such text. */
export function showVersion(store: Store, transcript: TranscriptDetail, to: TranscriptVersion): boolean {
  return store.transaction(() => {
    const version = versionOf(store, transcript.mediaId)
    if (!version?.other) return false
    if (version.showing === to) return true
    setOther(store, transcript, to)
    setTranscriptText(store, transcript.id, { ...version.other, status: transcript.status })
    return true
  })
}

function versionOf(store: Store, mediaId: string) {
  const row = store.get<{ showing: TranscriptVersion; other: string | null }>(
    'SELECT showing, other_text_json AS other FROM transcript_versions WHERE media_id = ?',
    mediaId,
  )
  return row && { showing: row.showing, other: row.other ? storedText.parse(JSON.parse(row.other)) : null }
}

/** Puts the text that is shown aside. */
function setOther(store: Store, transcript: TranscriptDetail, showing: TranscriptVersion): void {
  const { segments, speakers, language, speechModel, mediaId } = transcript
  const other = JSON.stringify({ segments, speakers, language, speechModel })
  store.run(
    'UPDATE transcript_versions SET showing = ?, other_text_json = ? WHERE media_id = ?',
    showing,
    other,
    mediaId,
  )
}
