/**
 * The folder with the smaller copies of screen videos. Each copy has its row, which tells what it was made of. Whoever
 * makes one, for the upload or ahead of it, does so here, so that there is one at a time for each recording.
 */
import { existsSync } from 'node:fs'
import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Db } from '@main/database/statements'
import {
  deletePrecompress,
  getPrecompress,
  listPrecompress,
  setRow,
  type VideoCopyRow,
} from '@main/database/sync/video-copies'
import { getOwnFolder } from '@main/files/own-folders'
import { OWNER_ONLY_FOLDER } from '@main/files/whole-file'
import { combineStops } from '@main/lifecycle'
import { onLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { isRecording, onRecordingActivityChanged } from '@main/recording/is-recording'
import { createLogger } from '@node/log'
import { AppError, errorMessage } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { SYNC_VIDEO_QUALITIES, type SyncVideoQuality } from '@shared/recordings/sync-video'
import { DAY } from '@shared/time/durations'
import { compress } from './compress'

const log = createLogger('sync-video-precompress')

/** How long a copy stays that nobody fetches. */
const PRECOMPRESS_KEEP_MS = 7 * DAY

const MAX_ERROR_LENGTH = 1000

interface ReadyCopy {
  path: string
  bytes: number
}

/** The encoder would take what a recording needs, and its lost frames never come back. */
export class RecordingBegan extends AppError {
  constructor() {
    super('RECORDING', 'something is being recorded')
  }
}

const beingMade = new Map<StagingId, { stop: AbortController; ended: Promise<unknown> }>()

/** Named like the recording's other files, so that it is deleted with them. */
export function compressedVideoPathFor(stagingId: StagingId, quality: SyncVideoQuality): string {
  return join(getOwnFolder('sync-video'), `${stagingId}.${quality}.mp4`)
}

/**
 * Makes the copy for a row that is `running`, and returns its path. However it ends, the row tells: `done`, `failed`, or
 * `pending` after a stop. It also ends when the row is deleted with its recording.
 */
export async function makeCopy(
  db: Db,
  { client_staging_id: stagingId, video_path: videoPath }: VideoCopyRow,
  quality: SyncVideoQuality,
  { signal, onProgress }: { signal: AbortSignal; onProgress?(fraction: number): void },
): Promise<ReadyCopy> {
  const stop = new AbortController()
  const check = () => {
    if (isRecording()) stop.abort(new RecordingBegan())
    else if (!getPrecompress(db, stagingId)) stop.abort(copyUnwanted())
  }
  const unsubscribe = combineStops(onRecordingActivityChanged(check), onLocalRecordingsChanged(check))
  const stopping = AbortSignal.any([signal, stop.signal])
  const encoding = encode(db, { stagingId, videoPath, quality, signal: stopping, onProgress })
  beingMade.set(stagingId, { stop, ended: encoding.catch(() => {}) })
  check()
  try {
    return await encoding
  } catch (error) {
    const wasStopped = stopping.aborted
    const errorText = wasStopped ? null : errorMessage(error).slice(0, MAX_ERROR_LENGTH)
    setRow(db, stagingId, { state: wasStopped ? 'pending' : 'failed', error_text: errorText }, 'running')
    stopping.throwIfAborted()
    throw error
  } finally {
    unsubscribe()
    beingMade.delete(stagingId)
  }
}

async function encode(
  db: Db,
  job: {
    stagingId: StagingId
    videoPath: string
    quality: SyncVideoQuality
    signal: AbortSignal
    onProgress?(fraction: number): void
  },
): Promise<ReadyCopy> {
  const { stagingId, videoPath, quality } = job
  const path = compressedVideoPathFor(stagingId, quality)
  // Before the first byte: the sweep spares what a row names.
  if (!setRow(db, stagingId, { output_path: path, quality }, 'running')) throw copyUnwanted()
  const source = await stat(videoPath)
  await mkdir(getOwnFolder('sync-video'), { recursive: true, mode: OWNER_ONLY_FOLDER })
  await compress({ ...job, outputPath: path })
  const { size: bytes } = await stat(path)
  const facts = { source_size: source.size, source_mtime_ms: Math.round(source.mtimeMs), output_bytes: bytes }
  if (!setRow(db, stagingId, { state: 'done', ...facts, made_at: Date.now() }, 'running')) {
    await rm(path, { force: true })
    throw copyUnwanted()
  }
  return { path, bytes }
}

/** Null unless the copy is whole, of that quality, and of the video as it is now. */
export async function findValidPrecompressed(
  db: Db,
  stagingId: StagingId,
  { quality, videoPath, now = Date.now() }: { quality: SyncVideoQuality; videoPath: string; now?: number },
): Promise<ReadyCopy | null> {
  const job = getPrecompress(db, stagingId)
  if (job?.state !== 'done' || !job.output_path || isExpired(job, now)) return null
  if (job.quality !== quality || job.video_path !== videoPath) return null
  try {
    const [source, copy] = await Promise.all([stat(videoPath), stat(job.output_path)])
    const isOfThisVideo = source.size === job.source_size && Math.round(source.mtimeMs) === job.source_mtime_ms
    return isOfThisVideo && copy.size > 0 && copy.size === job.output_bytes
      ? { path: job.output_path, bytes: copy.size }
      : null
  } catch {
    return null
  }
}

/** Deletes what there is of the recording's copies, also one that is being made. */
export async function discardPrecompressed(db: Db, stagingId: StagingId): Promise<void> {
  deletePrecompress(db, stagingId)
  const running = beingMade.get(stagingId)
  running?.stop.abort(copyUnwanted())
  await running?.ended
  await discardSyncVideo(stagingId)
}

async function discardSyncVideo(stagingId: StagingId): Promise<void> {
  const paths = SYNC_VIDEO_QUALITIES.map((quality) => compressedVideoPathFor(stagingId, quality))
  for (const path of paths.flatMap((path) => [path, `${path}.part`])) await rm(path, { force: true })
}

/** Deletes what is old, what has lost its video and what no row names. Returns how many files that were. */
export async function sweepPrecompressCache(db: Db): Promise<number> {
  const folder = getOwnFolder('sync-video')
  const kept = new Set<string>()
  for (const job of listPrecompress(db)) {
    const isWanted = job.state === 'running' || (!isExpired(job, Date.now()) && existsSync(job.video_path))
    if (!isWanted) deletePrecompress(db, job.client_staging_id)
    else if (job.output_path) kept.add(basename(job.output_path))
  }
  let deleted = 0
  try {
    const names = existsSync(folder) ? await readdir(folder) : []
    for (const name of names.filter((name) => !kept.has(name.replace(/\.part$/, '')))) {
      await rm(join(folder, name), { force: true })
      deleted++
    }
  } catch (error) {
    log.warn('cache folder sweep failed:', errorMessage(error))
  }
  if (deleted > 0) log.info(`swept ${deleted} old video ${deleted === 1 ? 'copy' : 'copies'}`)
  return deleted
}

function isExpired({ state, made_at, updated_at }: VideoCopyRow, now: number): boolean {
  return now - (state === 'done' ? (made_at ?? 0) : updated_at) >= PRECOMPRESS_KEEP_MS
}

function copyUnwanted(): AppError {
  return new AppError('UNWANTED', 'The copy of the screen video is no longer wanted')
}
