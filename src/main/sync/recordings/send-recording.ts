import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { CloudError } from '@main/cloud/client'
import type { Db } from '@main/database/statements'
import { getSyncRow } from '@main/database/sync/pending-sync'
import { persistAudioMediaId } from '@main/database/sync/pending-sync-states'
import { createLogger } from '@node/log'
import {
  type LocalRecordingUpload,
  RECOVER_OFFLINE_PATH,
  type RecoveredRecording,
  SOUND_NOT_FOUND,
} from '@shared/cloud/local-recordings'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import type { Media } from '@shared/cloud/uploads'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import { isNonEmptyText, isRecord } from '@shared/json'
import { atLeast, normalizeSyncLevel } from '@shared/recordings/levels'
import { MINUTE } from '@shared/time/durations'
import { planCloudMedia } from './cloud-media'
import { classifyFailure } from './failures'
import { readWords } from './read-words'
import { MayNotLeave, type RecordingRequests } from './requests'
import { toCloudUpload } from './transcript-upload'
import { uploadStagingMedia, withdrawMedia } from './upload-media'

const log = createLogger('OfflineSyncService')

/** A whole day's words over a slow line. */
const RECOVER_POST_TIMEOUT_MS = 5 * MINUTE

const API = '/api/v1/protected'

export type SentRecording = RecoveredRecording & { syncScope: LocalRecordingUpload['syncScope'] }

export interface SentSound {
  /** Null when the level sends none, or there is none. */
  mediaId: string | null
  /** Why the sound is still owed. The words go all the same. */
  problem: unknown
}

type OnMediaProgress = (sentBytes: number, totalBytes: number) => void

/** Sends the sound that the level allows, and then the words. Rejects when the words could not be sent. */
export async function sendRecording(
  db: Db,
  row: OfflineSyncRow,
  requests: RecordingRequests,
  onProgress: OnMediaProgress,
): Promise<{ sent: SentRecording; soundProblem: unknown }> {
  await readWords(db, row)
  const sound = await sendSound(db, row, requests, onProgress)
  const present = getSyncRow(db, row.id) ?? row
  if (present.audio_media_id && !sendsMedia(present)) {
    await withdrawSound(db, present, present.audio_media_id)
    sound.mediaId = null
  }
  return { sent: await sendWords(db, present, requests, sound.mediaId), soundProblem: sound.problem }
}

export function sendsMedia({ sync_scope }: OfflineSyncRow): boolean {
  return atLeast(normalizeSyncLevel(sync_scope, 'local'), 'audio')
}

/** Uploads the recording's sound, unless an earlier attempt has. Rejects only when nothing more may be sent now. */
export async function sendSound(
  db: Db,
  row: OfflineSyncRow,
  requests: RecordingRequests,
  onProgress: OnMediaProgress,
): Promise<SentSound> {
  if (!sendsMedia(row)) return { mediaId: null, problem: null }
  if (row.audio_media_id) return { mediaId: row.audio_media_id, problem: null }

  let startedId: string | null = null
  try {
    const heldId = row.server_transcript_id && (await findSoundInCloud(row.server_transcript_id, requests))
    if (heldId) {
      persistAudioMediaId(db, row.id, heldId)
      return { mediaId: heldId, problem: null }
    }
    const media = await requests.whileMayLeave('audio', (signal) => planCloudMedia(db, row, signal))
    if (!media) return { mediaId: null, problem: null }
    const onStarted = (mediaId: string) => {
      startedId = mediaId
    }
    const upload = { requests, row, media, onStarted, onProgress }
    const mediaId = await uploadStagingMedia(upload).finally(() => media.cleanup())
    persistAudioMediaId(db, row.id, mediaId)
    return { mediaId, problem: null }
  } catch (error) {
    if (error instanceof MayNotLeave && error.reason === 'level') {
      if (startedId) await withdrawSound(db, row, startedId)
      requests.assertMayLeave('text')
      return { mediaId: null, problem: null }
    }
    requests.assertMayLeave('text')
    if (classifyFailure(error) === 'signed-out') throw error
    return { mediaId: null, problem: error }
  }
}

/** Its level may have been lowered and raised again, or the cloud has had the sound from elsewhere. */
async function findSoundInCloud(transcriptId: string, requests: RecordingRequests): Promise<string | null> {
  const { transcript } = (await requests.send(
    `${API}/transcripts/${encodeURIComponent(transcriptId)}`,
    {},
  )) as TranscriptReply
  const media = (await requests.send(`${API}/media/${encodeURIComponent(transcript.mediaId)}`, {})) as Media
  return media.downloadUrl ? transcript.mediaId : null
}

/** The words are read at the last moment, so that they hold what the person changed while the sound went up. */
async function sendWords(
  db: Db,
  row: OfflineSyncRow,
  requests: RecordingRequests,
  mediaId: string | null,
): Promise<SentRecording> {
  const words = await readWords(db, row)
  requests.assertMayLeave(mediaId ? 'audio' : 'text')
  const level = normalizeSyncLevel(row.sync_scope)
  const syncScope = level === 'local' ? 'text' : level
  const body = toCloudUpload(row, words, syncScope, mediaId)
  const request = { method: 'POST', body, timeoutMs: RECOVER_POST_TIMEOUT_MS } as const
  const reply = await requests.send(RECOVER_OFFLINE_PATH, request).catch((error: unknown) => {
    if (errorCode(error) === SOUND_NOT_FOUND) persistAudioMediaId(db, row.id, null)
    throw error
  })
  return { ...readArrival(reply), syncScope }
}

/** The page of a hotel's network answers with 200 too. */
export function readArrival(reply: unknown): RecoveredRecording {
  if (!isRecord(reply) || !isNonEmptyText(reply.transcriptId)) {
    throw new AppError('BAD_REPLY', 'The cloud service did not name the recording')
  }
  return { transcriptId: reply.transcriptId, mediaId: String(reply.mediaId ?? '') }
}

/** Of a recording that stays here by now. Asks by its id alone. */
export async function findCloudCopy(
  row: OfflineSyncRow,
  requests: RecordingRequests,
): Promise<RecoveredRecording | null> {
  const path = `/api/v1/protected/local-transcripts/${encodeURIComponent(row.client_staging_id)}` as const
  try {
    return (await requests.send(path, {}, 'local')) as RecoveredRecording
  } catch (error) {
    if (error instanceof CloudError && error.status === 404) return null
    throw error
  }
}

/** When the cloud can't be told now, the id stays with the row, and the next run tries again. */
export async function withdrawSound(db: Db, row: OfflineSyncRow, mediaId: string): Promise<void> {
  try {
    await withdrawMedia(row, mediaId)
    persistAudioMediaId(db, row.id, null)
  } catch (error) {
    log.warn(`the sound of ${row.client_staging_id} is still in the cloud:`, errorMessage(error))
    persistAudioMediaId(db, row.id, mediaId)
  }
}
