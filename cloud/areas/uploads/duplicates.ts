import type { Store } from '@cloud/store/store'
import type { PossibleDuplicate, UploadStartRequest } from '@shared/cloud/uploads'
import { MINUTE } from '@shared/time/durations'

type Found = Omit<PossibleDuplicate, 'possibleDuplicate'>

/** The newest upload of the user with that name and size, unless it was deleted or never arrived. */
export function findDuplicate(store: Store, userId: string, file: UploadStartRequest): Found | undefined {
  const found = store.get<Omit<Found, 'minutesAgo'>>(
    `SELECT media.id AS mediaId, transcripts.id AS transcriptId, created_at AS uploadedAt, name
     FROM media
     JOIN work_sessions AS session ON session.id = media.session_id
     LEFT JOIN transcripts ON transcripts.media_id = media.id
     WHERE user_id = ? AND deleted_at IS NULL AND name = ? AND size_bytes = ?
       AND media.status NOT IN ('uploading', 'failed')
     ORDER BY created_at DESC LIMIT 1`,
    userId,
    file.filename,
    file.sizeBytes,
  )
  return found && { ...found, minutesAgo: Math.floor((store.now() - Date.parse(found.uploadedAt)) / MINUTE) }
}
