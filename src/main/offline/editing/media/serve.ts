/*
 * Answers the request for the silent stretches of a recording. The reference leads to a media
 * file, either through the recording on this computer or through its transcript, and getSilences
 * supplies the list. A file that isn't found and an error on the way both come back as refusals,
 * not as exceptions.
 */
import { offlineMedia } from '@bridge/namespaces/offline/media'
import { mediaReference } from '@bridge/schemas/editing'
import { forUser } from '@main/database/for-user'
import type { Db } from '@main/database/statements'
import { findStagingMedia, findTranscriptMedia } from '@main/offline/recordings/audio/find-media'
import { findRecordingHere } from '@main/offline/recordings/here'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type { UserId } from '@shared/ids'
import { refusal } from '@shared/results'
import type * as z from 'zod'
import { getSilences } from './silences'

const NO_MEDIA = refusal('NO_MEDIA', 'The recording file is not on this computer')

export function serveSilences(): Unsubscribe {
  return serve(offlineMedia, { silenceMap: { args: [mediaReference], run: okReply(forUser(mapSilences)) } })
}

/**
 * The caller sends only the reference; forUser puts the database and the user in front of it.
 */
async function mapSilences(db: Db, userId: UserId, reference: z.infer<typeof mediaReference>) {
  const { stagingId, transcriptId } = reference
  const row = stagingId ? findRecordingHere(db, userId, stagingId) : null
  // A staging id takes precedence. If its recording isn't found, the transcript id is not tried
  // instead.
  const media = stagingId ? row && findStagingMedia(db, row) : findTranscriptMedia(db, userId, transcriptId ?? '')
  if (!media) return NO_MEDIA
  try {
    return { silences: await getSilences(media) }
  } catch (error) {
    return refusal('FAILED', errorMessage(error))
  }
}
