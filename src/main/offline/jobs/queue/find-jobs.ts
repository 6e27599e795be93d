/** Finds jobs by the files that they use. Paths are compared without regard to case or to the kind of slash. */
import { posix } from 'node:path'
import type { PriorCompletedJob, QueueJobStatus, SavedJobMatch } from '@bridge/namespaces/offline/hub'
import { listTranscribeJobsByStatus, type TranscribeJobRow } from '@main/database/local/transcribe-queue'
import type { Db } from '@main/database/statements'
import { parseRecord } from '@main/database/stored-json'
import { findRecordingHere } from '@main/offline/recordings/here'
import type { StagingId, UserId } from '@shared/ids'
import { isNonEmptyText } from '@shared/json'
import { isTestPanel } from './job'

const ACTIVE: readonly QueueJobStatus[] = ['queued', 'running']
export const SAVED: readonly QueueJobStatus[] = [...ACTIVE, 'completed']

/** The latest job that made a recording of this file for the user. */
export function findCompletedJobForSourcePath(db: Db, userId: UserId, path: string): PriorCompletedJob | null {
  const wanted = normalize(path)
  const job = listTranscribeJobsByStatus(db, ['completed']).find(
    (each) =>
      each.user_id === userId && !isTestPanel(each.source_panel) && pathsOf(each).map(normalize).includes(wanted),
  )
  if (!job) return null
  return {
    jobId: job.job_id,
    enqueuedAt: job.enqueued_at,
    completedAt: job.completed_at,
    displayName: job.display_name,
  }
}

/** Among the jobs of all users. */
function findJobWithPath(
  db: Db,
  statuses: readonly QueueJobStatus[],
  matches: (normalizedPath: string) => boolean,
): SavedJobMatch | null {
  for (const job of listTranscribeJobsByStatus(db, statuses)) {
    const path = pathsOf(job).find((each) => matches(normalize(each)))
    if (path) return { jobId: job.job_id, status: job.status, path }
  }
  return null
}

/** Where a recording has a folder of its own under `root`, a job on any file in that folder counts. */
export function findJobForRecording(db: Db, audioPath: string, root: string, statuses: readonly QueueJobStatus[]) {
  const file = normalize(audioPath)
  const folder = posix.dirname(file)
  return findJobWithPath(db, statuses, isPerRecordingDir(folder, root) ? isInside(folder) : (path) => path === file)
}

export function findActiveJobUsingDir(db: Db, folder: string): SavedJobMatch | null {
  return findJobWithPath(db, ACTIVE, isInside(folder))
}

/** The recording that the latest job on a file in the folder has made, while it is here, whether or not it is in the account too. */
export function findRecordingMadeInDir(db: Db, userId: UserId, folder: string): StagingId | null {
  const isHere = isInside(folder)
  const made = listTranscribeJobsByStatus(db, ['completed']).find(
    (job) =>
      job.user_id === userId &&
      job.client_staging_id &&
      pathsOf(job).map(normalize).some(isHere) &&
      findRecordingHere(db, userId, job.client_staging_id),
  )
  return made?.client_staging_id ?? null
}

function isPerRecordingDir(folder: string, root: string): boolean {
  const path = normalize(folder)
  return normalize(root) !== '' && !/(^|\/)\.\.?(\/|$)/.test(path) && isInside(root)(path)
}

function isInside(folder: string): (normalizedPath: string) => boolean {
  return (path) => path.startsWith(`${normalize(folder)}/`)
}

function pathsOf(job: TranscribeJobRow): string[] {
  const opts = parseRecord(job.opts)
  return [job.audio_path, opts?.sourceAudioPath, opts?.workingAudioPath].filter(isNonEmptyText)
}

function normalize(path: string): string {
  return path.replaceAll('\\', '/').replace(/\/+$/, '').toLowerCase()
}
