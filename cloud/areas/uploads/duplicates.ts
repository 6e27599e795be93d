import type { Store } from '@cloud/store/store'
import type { PossibleDuplicate, UploadStartRequest } from '@shared/cloud/uploads'
import { MINUTE } from '@shared/time/durations'

type Found = Omit<PossibleDuplicate, 'possibleDuplicate'>

/** The user's newest upload of that file, or of one with its name and size. One that was deleted or never arrived does not count. */
export function findDuplicate(store: Store, userId: string, request: UploadStartRequest): Found | undefined {
  const { filename, recordingName, sizeBytes, idempotencyKey = null } = request
  const found = store.get<Omit<Found, 'minutesAgo'>>(
    `SELECT media.id AS mediaId, transcripts.id AS transcriptId, created_at AS uploadedAt, name
     FROM media
     JOIN work_sessions AS session ON session.id = media.session_id
     LEFT JOIN transcripts ON transcripts.media_id = media.id
     WHERE user_id = :userId AND deleted_at IS NULL AND size_bytes = :sizeBytes
       AND (name = :name OR idempotency_key = :idempotencyKey)
       AND media.status NOT IN ('uploading', 'failed')
     ORDER BY created_at DESC LIMIT 1`,
    { userId, sizeBytes, name: recordingName || filename, idempotencyKey },
  )
  return found && { ...found, minutesAgo: Math.floor((store.now() - Date.parse(found.uploadedAt)) / MINUTE) }
}
