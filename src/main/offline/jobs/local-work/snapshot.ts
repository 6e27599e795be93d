/** The list of what this computer is doing for a user. It names no model and holds no words of a transcript. */

import { win32 } from 'node:path'
import type { LocalWorkJob, LocalWorkSnapshot } from '@bridge/namespaces/offline/local-work'
import { type LlmJobOutline, listFinishedLlmJobOutlines, listOpenLlmJobOutlines } from '@main/database/local/llm-queue'
import { listOpenTranscribeJobs } from '@main/database/local/transcribe-queue'
import type { Db } from '@main/database/statements'
import { findRecordingHere } from '@main/offline/recordings/here'
import { createLogger } from '@node/log'
import type { StagingId, UserId } from '@shared/ids'
import { nameFromFile } from '@shared/recordings/file-name'
import { LOCAL_ID_PREFIX, localIdOf } from '@shared/recordings/ids'
import { estimateAiJobMs, type FinishedAiJob, localWorkTaskForJob } from './ai-jobs'
import type { LocalWorkTracker } from './tracker'

const log = createLogger('local-work')

export const EMPTY_LOCAL_WORK: LocalWorkSnapshot = { jobs: [], waitingForMeeting: false }
const LOCAL_WORK_RECORDING_ID_MAX = 200

const HISTORY_LENGTH = 20
/** The first steps of a run say nothing about its speed. */
const MIN_PERCENT_FOR_ESTIMATE = 15
const NO_PROGRESS = { startedAt: null, estimateMs: null, percent: null }

interface Sources {
  db: Db
  tracker: LocalWorkTracker
  userId: UserId
  now: number
}

export function buildLocalWorkSnapshot(sources: Sources, waitingForMeeting: boolean): LocalWorkSnapshot {
  const jobs = [listAiJobs, listTranscriptions, listSteps].flatMap((list) => {
    try {
      return list(sources)
    } catch (error) {
      log.warn('a part of the list could not be read:', error)
      return []
    }
  })
  const inState = (state: LocalWorkJob['state']) => jobs.filter((job) => job.state === state)
  return { jobs: [...inState('running'), ...inState('waiting')], waitingForMeeting }
}

export function cleanLocalWorkRecordingId(value: unknown): string | null {
  const id = typeof value === 'string' ? value.trim() : ''
  const isFit = /^[a-z0-9][\w:.-]*$/i.test(id) && id.length <= LOCAL_WORK_RECORDING_ID_MAX && id !== LOCAL_ID_PREFIX
  return isFit ? id : null
}

function listAiJobs(sources: Sources): LocalWorkJob[] {
  const open = listOpenLlmJobOutlines(sources.db, sources.userId)
  const history = open.length > 0 ? readHistory(sources.db) : []
  return open.map((job) => {
    const recording = describeRecording(sources, job.clientStagingId)
    return {
      id: job.id,
      kind: 'ai',
      task: localWorkTaskForJob(job),
      subject: job.subject || recording.fileName,
      recordingId: recording.id,
      state: job.state === 'in_flight' ? 'running' : 'waiting',
      cancellable: true,
      ...progressOfAiJob(sources, job, history),
    }
  })
}

function progressOfAiJob({ tracker, now }: Sources, job: LlmJobOutline, history: FinishedAiJob[]) {
  const group = job.progressGroup && tracker.workGroupProgress.get(job.progressGroup)
  if (group) return measuredProgress(group.startedAt, group.percent, now)
  const { startedAt = job.updated_at, percent } = tracker.aiJobProgress.get(job.id) ?? {}
  return {
    startedAt: job.state === 'in_flight' ? startedAt : null,
    estimateMs: estimateAiJobMs(localWorkTaskForJob(job), job.transcriptChars, history),
    percent: percent === undefined ? null : Math.round(percent),
  }
}

function readHistory(db: Db): FinishedAiJob[] {
  return listFinishedLlmJobOutlines(db, HISTORY_LENGTH).map((job) => ({
    task: localWorkTaskForJob(job),
    chars: job.transcriptChars,
    elapsedMs: job.elapsed_ms ?? 0,
  }))
}

function listTranscriptions(sources: Sources): LocalWorkJob[] {
  const { db, tracker, userId, now } = sources
  return listOpenTranscribeJobs(db, userId).map((job) => {
    const percent = tracker.transcribeJobProgress.get(job.job_id)?.percent ?? 0
    return {
      id: job.job_id,
      kind: 'transcribe',
      task: 'transcribe',
      // The rules of Windows know both kinds of slash.
      subject: job.display_name || win32.basename(job.audio_path),
      recordingId: describeRecording(sources, job.client_staging_id).id,
      state: job.status === 'running' ? 'running' : 'waiting',
      cancellable: true,
      ...(job.started_at === null ? NO_PROGRESS : measuredProgress(job.started_at, percent, now)),
    }
  })
}

function listSteps(sources: Sources): LocalWorkJob[] {
  const steps = [...sources.tracker.steps.values()].filter((step) => step.userId === sources.userId)
  return steps.flatMap(({ id, task, subject, state, startedAt, estimateMs, percent, clientStagingId, followedBy }) => {
    const recordingId = describeRecording(sources, clientStagingId).id
    const common = { kind: 'transcribe', recordingId, cancellable: false } as const
    const followers = followedBy.map(
      (next, index): LocalWorkJob => ({
        ...common,
        ...next,
        ...NO_PROGRESS,
        id: `${id}:then:${index}`,
        state: 'waiting',
      }),
    )
    return [{ ...common, id, task, subject, state, startedAt, estimateMs, percent }, ...followers]
  })
}

function measuredProgress(startedAt: number, percent: number, now: number) {
  const estimateMs = percent >= MIN_PERCENT_FOR_ESTIMATE ? Math.round(((now - startedAt) * 100) / percent) : null
  return { startedAt, estimateMs, percent: Math.round(percent) }
}

function describeRecording({ db, userId }: Sources, stagingId: StagingId | null) {
  const row = stagingId && findRecordingHere(db, userId, stagingId)
  if (!row) return { id: null, fileName: null }
  const id = cleanLocalWorkRecordingId(row.server_transcript_id) ?? cleanLocalWorkRecordingId(localIdOf(stagingId))
  return { id, fileName: nameFromFile(row.source_filename) }
}
