/**
 * Stores a finished transcript. The words go first, so that no failure with the media can cost them. The job is marked
 * as storing meanwhile, so that `interrupted.ts` can do the rest after a crash.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { TranscriptionResult } from '@bridge/namespaces/offline/transcribe'
import { markJobStored, markJobStoring } from '@main/database/local/transcribe-queue'
import type { Db } from '@main/database/statements'
import { clearLocalRowTrashed, getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { parkRowForRetranscribe } from '@main/database/sync/pending-sync-states'
import { computeSha256 } from '@main/files/sha256'
import type { EnrichedRecording } from '@main/offline/enrich/recording'
import { findStagingMedia } from '@main/offline/recordings/audio/find-media'
import { resolveStagingIdentity } from '@main/offline/recordings/identity'
import { replaceLines } from '@main/offline/recordings/redo-backup'
import { getStagingPath, readStagingFile, writeStagingFile } from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import { isDiskFull } from '@shared/errors'
import { asStagingId, type StagingId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import type { RunningJob } from '../queue/job'
import { enterRecording } from './enter-recording'
import type { WorkerNeeds } from './needs'
import type { JobOptions } from './options'
import { type SourceFacts, storeMedia } from './store-media'

const log = createLogger('hub-transcribe')

export interface TranscribedFile {
  job: RunningJob
  options: JobOptions
  result: TranscriptionResult
  source: SourceFacts
  /** The job's temporary folder, and the copy of the sound in it. */
  folder: string
  workingAudioPath: string | null
}

/** The recording's row is `enriching` afterwards. */
export async function storeRecording(needs: WorkerNeeds, file: TranscribedFile) {
  const { db, recordings } = needs
  const contentId = deriveStagingId(file)
  const earlier = getSyncRowByStagingId(db, file.job.userId, contentId)
  const isReplaceable = earlier !== null && (await isLocalRecordingOf(db, earlier, file))
  const releaseEarlier = isReplaceable ? recordings.busy.claim(contentId, 'transcribe') : null
  const isIdTaken = earlier !== null || existsSync(getStagingPath(contentId, '.json'))
  const id = releaseEarlier || !isIdTaken ? contentId : asStagingId(randomUUID())
  const release = releaseEarlier ?? recordings.busy.claim(id, 'transcribe')
  try {
    const recording = { userId: file.job.userId, clientStagingId: id, stagingJsonPath: getStagingPath(id, '.json') }
    const { job, options, source } = file
    const transcript = transcriptOf(file)
    // An earlier recording is listed already, so after a crash its job would count as completed with the old lines.
    if (releaseEarlier) {
      const replacement = { ...transcript, surface: options.surface }
      await retryWithoutWorkingAudio(file, () => replaceTranscript(needs, recording, replacement))
    }
    await retryWithoutWorkingAudio(file, () => markJobStoring(db, job.jobId, id, source.version))
    if (!releaseEarlier) await retryWithoutWorkingAudio(file, () => writeNewTranscript(id, file))
    const failedCollectionIds = await retryWithoutWorkingAudio(file, () =>
      enterRecording(needs, recording, options, { ...transcript, initialState: 'enriching' }),
    )
    await storeMedia(db, recording, { ...file, sourcePath: job.audioPath })
    await needs.completeRecording(job.userId, job.jobId)
    endStoring(db, job.jobId)
    return { recording, failedCollectionIds }
  } finally {
    release?.()
  }
}

function deriveStagingId({ job, options, result, source }: TranscribedFile): StagingId {
  return resolveStagingIdentity({
    userId: job.userId,
    surface: options.surface,
    sttModelId: options.sttModelId,
    language: result.language,
    translatedTo: options.translateTo,
    durationSeconds: result.duration_seconds,
    sourceBytes: source.bytes,
  }).clientStagingId
}

/**
 * An id knows only the length and the size of its file, which the parts of one long recording have in common. So the
 * bytes decide whether this is the same file again. A recording that the cloud has is never rewritten.
 */
async function isLocalRecordingOf(db: Db, row: OfflineSyncRow, { job, options }: TranscribedFile): Promise<boolean> {
  if (!isOnlyHere(row)) return false
  try {
    await readStagingFile(row.staging_json_path, row.client_staging_id)
    const media = findStagingMedia(db, row)
    if (!media) return row.source_filename === options.sourceFilename
    const isSameFile = (await computeSha256(media)) === (await computeSha256(job.audioPath))
    // Two films take seconds to compare, in which the recording can be deleted or sent.
    return isSameFile && isOnlyHere(getSyncRowByStagingId(db, row.user_id, row.client_staging_id))
  } catch {
    return false
  }
}

function isOnlyHere(row: OfflineSyncRow | null): boolean {
  return row !== null && !row.server_transcript_id && row.state !== 'uploading'
}

function transcriptOf({ result, options }: TranscribedFile) {
  const { segments, duration_seconds: durationSeconds, language } = result
  return { segments, durationSeconds, language: language || 'en', sttModelId: options.sttModelId, translatedTo: null }
}

async function writeNewTranscript(clientStagingId: StagingId, file: TranscribedFile): Promise<void> {
  const { surface, sourceFilename, sourceUrl = null } = file.options
  const { userId } = file.job
  await writeStagingFile({ clientStagingId, userId, surface, sourceFilename, sourceUrl, ...transcriptOf(file) })
}

/** The recording is whole, so a mark that cannot be cleared must not fail its job. The next start clears it. */
function endStoring(db: Db, jobId: string): void {
  try {
    markJobStored(db, jobId)
  } catch (error) {
    log.warn(`could not mark job ${jobId} as stored:`, error)
  }
}

/** On a full disk the working copy of the sound makes room for the words. */
async function retryWithoutWorkingAudio<Result>(
  { workingAudioPath }: TranscribedFile,
  write: () => Result | Promise<Result>,
): Promise<Result> {
  try {
    return await write()
  } catch (error) {
    if (!isDiskFull(error) || !workingAudioPath) throw error
    await rm(workingAudioPath, { force: true })
    return write()
  }
}

/** The same file was transcribed again. Its title and speaker names stay, and it leaves the Trash. */
async function replaceTranscript(
  { db, recordings }: WorkerNeeds,
  { userId, clientStagingId, stagingJsonPath }: EnrichedRecording,
  transcript: Pick<StagingTranscript, 'segments' | 'surface'>,
): Promise<void> {
  const row = { user_id: userId, client_staging_id: clientStagingId, staging_json_path: stagingJsonPath }
  await replaceLines(db, row, () => ({ ...transcript, speakersPending: undefined, trashedAt: undefined }))
  parkRowForRetranscribe(db, userId, clientStagingId)
  const parked = getSyncRowByStagingId(db, userId, clientStagingId)
  if (!parked?.trashed_at) return
  clearLocalRowTrashed(db, userId, clientStagingId)
  recordings.events.emit('restored', parked)
}
