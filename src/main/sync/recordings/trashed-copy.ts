/** The answer to an upload may have been lost before the person moved the recording to the Trash. */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { CloudError, type CloudRequest, requestCloud } from '@main/cloud/client'
import type { Db } from '@main/database/statements'
import { COPY_TRASHED, setRowTrace } from '@main/database/sync/pending-sync-states'
import type { RecoveredRecording } from '@shared/cloud/local-recordings'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { withdrawSound } from './send-recording'

/** Its copy goes to the cloud's Trash, where nothing is lost for good. */
export async function trashCloudCopy(db: Db, row: OfflineSyncRow): Promise<void> {
  const sessionId = await findSessionOfCopy(row)
  if (sessionId) await ask(row, `/sessions/${sessionId}`, { method: 'DELETE' })
  else if (row.audio_media_id) await withdrawSound(db, row, row.audio_media_id)
  setRowTrace(db, row.id, sessionId ? COPY_TRASHED : null)
}

/** Before the recording is sent again: the service would give it the copy that is in the Trash. */
export async function bringBackCloudCopy(db: Db, row: OfflineSyncRow): Promise<void> {
  const sessionId = await findSessionOfCopy(row)
  if (sessionId) await ask(row, `/sessions/${sessionId}/restore`, { method: 'POST' })
  setRowTrace(db, row.id, null)
}

async function findSessionOfCopy(row: OfflineSyncRow): Promise<string | null> {
  const copy = (await ask(row, `/local-transcripts/${row.client_staging_id}`)) as RecoveredRecording | null
  const found =
    copy && ((await ask(row, `/transcripts/${copy.transcriptId}`)) as { transcript: TranscriptDetail } | null)
  return found?.transcript.sessionId ?? null
}

/** Null when there is no such thing. These requests carry nothing of the recording, so they may go out for it. */
async function ask(row: OfflineSyncRow, path: string, request: CloudRequest = {}): Promise<unknown> {
  try {
    return await requestCloud(`/api/v1/protected${path}`, { ...request, owner: row.user_id })
  } catch (error) {
    if (error instanceof CloudError && error.status === 404) return null
    throw error
  }
}
