/** Makes a recording of an orphaned WAV on this computer. The WAV is deleted only once that recording has its sound. */
import type { FinishRecoverResult } from '@bridge/namespaces/meeting'
import type { QueueJobUpdate, SavedJobMatch } from '@bridge/namespaces/offline/hub'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { describeJobFailure, describeJobRefusal } from '@renderer/lib/local-mode/job-failure'
import { captureAudioRecoveryFault } from '@renderer/lib/reports/recording'
import { AppError, errorMessage } from '@shared/errors'
import type { LocalRecoverModels } from './models'
import { orphanWords } from './words'

const AREA = 'orphan-recover'

/** The code of the errors whose message is a sentence for the person. */
export const ORPHAN_NOT_RECOVERED = 'ORPHAN_NOT_RECOVERED'

interface OrphanToRecover extends LocalRecoverModels {
  filePath: string
  title: string
  /** Not even its text may be synced. */
  mustStayHere?: boolean
}

/** What is known of the meeting that was recovered. */
export type FinishedRecovery = Extract<FinishRecoverResult, { ok: true }>

/** `problem` is a sentence. After anything but `recovered` the WAV is still there. */
type JobEnding =
  { type: 'recovered'; finished: FinishedRecovery } | { type: 'cancelled' } | { type: 'failed'; problem: string }

export interface OrphanRecovery {
  status: 'queued' | 'in-progress' | 'ended'
  ending: Promise<JobEnding>
}

export function recoveredTitle(meetingTitle: string | null | undefined, fallback: string): string {
  return meetingTitle?.trim() ? meetingTitle : fallback
}

/** Throws when nothing could be queued. */
export async function recoverOrphanOnDevice(orphan: OrphanToRecover): Promise<OrphanRecovery> {
  const { filePath, title, mustStayHere = false, sttModelId, ...speakerModels } = orphan
  const earlier = await resumeOrphanRecovery(filePath)
  if (earlier) return earlier

  const { t } = getT(orphanWords)
  if (!sttModelId) throw new AppError(ORPHAN_NOT_RECOVERED, t('orphanNoModel'))
  const repair = await desktop.audio.repairOrphanWav(filePath)
  if (!repair.ok) {
    console.warn(`[${AREA}] the header was not repaired:`, repair.reason)
    throw new AppError(
      ORPHAN_NOT_RECOVERED,
      t(repair.reason === 'recording' ? 'orphanStillRecording' : 'orphanUnreadable'),
    )
  }
  const reply = await desktop.offline.hub.transcribeFile({
    ...speakerModels,
    audioPath: filePath,
    sttModelId,
    cloudSyncOptedOut: mustStayHere,
    sourcePanel: 'screen-recording',
    sourceFilename: title,
    // The person may have deleted the recording that an earlier job has made of this file.
    force: true,
  })
  if (!reply.ok) throw new AppError(ORPHAN_NOT_RECOVERED, t('orphanRefused', { reason: describeJobRefusal(reply) }))
  return { status: 'queued', ending: discardWhenJobCompletes(reply.jobId, filePath) }
}

/** Takes up a recovery that began before this page was loaded. Null when there is none to take up. */
export async function resumeOrphanRecovery(filePath: string): Promise<OrphanRecovery | null> {
  const job = await savedJobForThisFile(filePath)
  if (!job) return null
  if (job.status !== 'completed') {
    return { status: 'in-progress', ending: discardWhenJobCompletes(job.jobId, filePath) }
  }
  const finished = await finishRecoveredMeeting(job.jobId)
  return finished && { status: 'ended', ending: discardIfWhole(finished, filePath) }
}

/** A job that cannot be tied to this very file is never trusted with deleting it. */
export async function savedJobForThisFile(orphanPath: string): Promise<SavedJobMatch | null> {
  const job = await desktop.offline.hub.savedJobForRecording(orphanPath).catch(() => null)
  if (!job || (job.path && comparable(job.path) === comparable(orphanPath))) return job
  const { jobId, status: jobStatus, path: jobPath } = job
  console.warn(
    `[${AREA}] local job ${jobId} (${jobStatus}) is on ${jobPath || 'an unknown path'}, not this orphan; keeping the WAV and queueing it`,
  )
  const details = { jobId, jobStatus, jobPath, orphanPath }
  captureAudioRecoveryFault('orphan recover refused a saved job on a different file', AREA, details)
  return null
}

/** Never rejects. */
async function discardWhenJobCompletes(jobId: string, filePath: string): Promise<JobEnding> {
  const end = await new Promise<QueueJobUpdate>((resolve) => {
    const unsubscribe = desktop.offline.hub.onJobUpdate((event) => {
      if (event.jobId !== jobId || !['completed', 'failed', 'cancelled'].includes(event.type)) return
      unsubscribe()
      resolve(event)
    })
  })
  // Who cancels the summary already has the recording.
  const isSaved = end.type === 'completed' || (await savedJobForThisFile(filePath))?.status === 'completed'
  if (isSaved) return discardIfWhole(await finishRecoveredMeeting(jobId), filePath)
  console.warn(`[${AREA}] local job ${jobId} ended (${end.type}); the orphan WAV is kept for another try`)
  return end.type === 'failed'
    ? { type: 'failed', problem: describeJobFailure(end.errorMessage) }
    : { type: 'cancelled' }
}

async function discardIfWhole(finished: FinishedRecovery | null, filePath: string): Promise<JobEnding> {
  const { t } = getT(orphanWords)
  if (!finished) return { type: 'failed', problem: t('orphanNotChecked') }
  if (!finished.hasAudio) return { type: 'failed', problem: t('orphanSoundNotCopied') }
  await desktop.audio.discardOrphan(filePath).catch(logFailure(`[${AREA}] the recovered WAV was not deleted:`))
  return { type: 'recovered', finished }
}

/** Never rejects. Null when it is not known whether the library has the recording. */
export async function finishRecoveredMeeting(jobId: string): Promise<FinishedRecovery | null> {
  try {
    const reply = await desktop.meeting.finishRecover(jobId)
    if (!reply.ok) {
      console.warn(`[${AREA}] the recovered meeting of job ${jobId} was not finished (${reply.code}): ${reply.error}`)
      captureAudioRecoveryFault('orphan recover could not finish the recovered meeting', AREA, {
        jobId,
        code: reply.code,
      })
      return null
    }
    if (reply.namesError) {
      const details = { jobId, clientStagingId: reply.clientStagingId, error: reply.namesError }
      captureAudioRecoveryFault('orphan recover could not carry the live speaker names', AREA, details)
    }
    return reply
  } catch (error) {
    console.error(`[${AREA}] finishing the recovered meeting of job ${jobId} failed:`, error)
    const details = { jobId, error: errorMessage(error) }
    captureAudioRecoveryFault('orphan recover finishing the recovered meeting threw', AREA, details)
    return null
  }
}

function comparable(path: string): string {
  return path.replaceAll('\\', '/').toLowerCase()
}
