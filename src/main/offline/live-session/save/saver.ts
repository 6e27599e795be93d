import { dirname, join } from 'node:path'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { PersistReply, PersistRequest } from '@bridge/namespaces/offline/streaming'
import { listSyncedStagingIds } from '@main/database/local/audio-paths'
import { readSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { getRecordingOwnerId, getSyncRowByStagingId, isTrashedSyncRow } from '@main/database/sync/pending-sync'
import { markReadyForSync, parkRowForRetranscribe } from '@main/database/sync/pending-sync-states'
import { createTemporaryFolder, removeTemporaryFolder, withTemporaryFolder } from '@main/files/temporary'
import type { LocalRecordingLedger } from '@main/offline/recordings/ledger'
import { readStagingFile } from '@main/offline/recordings/staging-file'
import { transcodeToWav } from '@main/offline/transcribe/audio/transcode'
import type { WavBackups } from '@main/recording/wav-backups'
import { getCurrentUserId, untilSignedIn } from '@main/session'
import { resyncVoiceprints } from '@main/voice/voiceprint-sync'
import { createLogger } from '@node/log'
import { renameWithRetry } from '@node/rename-with-retry'
import { errorMessage } from '@shared/errors'
import { asStagingId, type StagingId, type UserId } from '@shared/ids'
import type { IpcFailure } from '@shared/results'
import { type FinishNeeds, finishRecording } from './finish-recording'
import { changeWhileEnriching, PAUSED, type SavedRecording } from './saved-recording'
import { type SessionFacts, storeLiveRecording } from './store-live-recording'

const log = createLogger('persistLiveLocalRecording')

const NOTHING_KEPT = { ok: true, enqueued: false, hasAudio: false }

interface SaverNeeds extends FinishNeeds {
  ledger: LocalRecordingLedger
  wavBackups: Pick<WavBackups, 'linkFinished' | 'hasGaps'>
}

/** Has the cloud transcribe a recording again. */
export interface CloudImproveRunner {
  plan(id: StagingId): Promise<{ ok: true } | IpcFailure<string>>
  /** Does nothing when the plan was cancelled meanwhile. */
  startPlanned(id: StagingId): unknown
}

/** Keeps a live recording at once, and then has it checked, labelled, summarised and handed to the sync. */
export class LiveRecordingSaver {
  readonly #saving = new Map<StagingId, Promise<unknown>>()
  readonly #finishing = new Map<StagingId, { controller: AbortController; ended: Promise<unknown> }>()
  #cloudImprove: CloudImproveRunner | null = null
  #isStopped = false

  constructor(private readonly needs: SaverNeeds) {}

  setCloudImproveRunner(runner: CloudImproveRunner | null): void {
    this.#cloudImprove = runner
  }

  /** A session is saved once: a second save would put the live text back in place of the checked one. */
  async persistLiveLocalRecording(request: PersistRequest, session: SessionFacts = {}): Promise<PersistReply> {
    const id = asStagingId(request.sessionId)
    const userId = getCurrentUserId()
    if (request.durationSeconds <= 0) return { ...NOTHING_KEPT, code: 'EMPTY_AUDIO' }
    if (request.segments.length === 0 && !request.isKeptWithoutWords) return { ...NOTHING_KEPT, code: 'NO_SEGMENTS' }
    if (!userId) return { ...NOTHING_KEPT, code: 'NO_USER' }

    while (this.#saving.has(id)) await Promise.allSettled([this.#saving.get(id)])
    if (this.#isSaved(id)) {
      return {
        ...NOTHING_KEPT,
        hasAudio: Boolean(getSyncRowByStagingId(this.needs.db, userId, id)?.staging_audio_path),
      }
    }
    const saving = this.#save(id, userId, request, session).finally(() => this.#saving.delete(id))
    this.#saving.set(id, saving)
    return saving
  }

  /** For a recording that is being deleted. */
  cancelSteps(id: StagingId): void {
    this.#finishing.get(id)?.controller.abort()
  }

  /** For a recording that is in the Trash now. `resume` goes on with it. */
  pauseSteps(id: StagingId): void {
    this.#finishing.get(id)?.controller.abort(PAUSED)
  }

  /** For somebody who signs out. Returns their recordings, with which `resume` goes on. */
  pauseStepsOf(userId: UserId): OfflineSyncRow[] {
    const rows = [...this.#finishing.keys()].flatMap((id) => getSyncRowByStagingId(this.needs.db, userId, id) ?? [])
    for (const row of rows) this.pauseSteps(row.client_staging_id)
    return rows
  }

  /** For a live recording that an earlier run has not finished. The sync waits for it from now on. */
  claimUnfinished({ user_id: userId, client_staging_id: id }: OfflineSyncRow): boolean {
    return parkRowForRetranscribe(this.needs.db, userId, id).parked
  }

  /** Does the steps that a quit, a crash, a sign-out or the Trash has cut off, once their owner is signed in. */
  async resume({ user_id: userId, client_staging_id: id }: OfflineSyncRow): Promise<void> {
    // Known voices and cloud AI are only there for whoever is signed in.
    do {
      await untilSignedIn(userId)
      // A sign-out has deleted them.
      await resyncVoiceprints()
      await this.#finishing.get(id)?.ended
    } while (getCurrentUserId() !== userId || this.#finishing.has(id))
    const row = getSyncRowByStagingId(this.needs.db, userId, id)
    if (this.#isStopped || row?.state !== 'enriching' || isTrashedSyncRow(row)) return
    const steps = this.#run(id, async (signal) => {
      try {
        await withTemporaryFolder(async (folder) => {
          const recording = await readUnfinished(this.needs.db, row, folder, signal)
          log.info(`going on with ${id}: ${recording.isChecked ? 'its text was checked' : 'its text is as heard live'}`)
          await finishRecording(this.needs, recording)
        })
      } catch (error) {
        if (signal.aborted) return
        log.warn(`${id} can't be finished, so it stays as it is: ${errorMessage(error)}`)
        markReadyForSync(this.needs.db, userId, id)
      }
    })
    this.#planCloudCheck(id, row.surface, steps)
    await steps
  }

  async stop(): Promise<void> {
    this.#isStopped = true
    await Promise.allSettled(this.#saving.values())
    for (const { controller } of this.#finishing.values()) controller.abort(PAUSED)
    await Promise.all([...this.#finishing.values()].map(({ ended }) => ended))
  }

  /** A recording that the sync has finished with has no row any more. */
  #isSaved(id: StagingId): boolean {
    return getRecordingOwnerId(this.needs.db, id) !== null || listSyncedStagingIds(this.needs.db).has(id)
  }

  async #save(id: StagingId, userId: UserId, request: PersistRequest, session: SessionFacts): Promise<PersistReply> {
    const { ledger, wavBackups } = this.needs
    const wavPath = await this.#snapshotWav(id)
    const context = { ...session, userId, wavPath, hasGaps: wavBackups.hasGaps(id) }
    const { recording, hasAudio } = await storeLiveRecording(ledger, request, context).catch(async (error: unknown) => {
      await removeSnapshot(wavPath)
      throw error
    })
    const steps = this.#startSteps({ ...recording, wavPath })
    this.#planCloudCheck(id, request.surface, steps)
    return { ok: true, enqueued: true, hasAudio }
  }

  #startSteps(recording: Omit<SavedRecording, 'signal'>): Promise<unknown> {
    return this.#run(recording.clientStagingId, async (signal) => {
      const saved = { ...recording, signal }
      await this.#fillGapsOfSnapshot(saved)
      await finishRecording(this.needs, saved)
      await removeSnapshot(recording.wavPath)
    })
  }

  #planCloudCheck(id: StagingId, surface: string | null | undefined, steps: Promise<unknown>): void {
    if (surface !== 'meeting-live' || readSetting(this.needs.db, 'local_cloud_check_after_meeting') !== 'true') return
    void planCloudCheckAfterMeeting(this.#cloudImprove, id, steps)
  }

  #run(id: StagingId, steps: (signal: AbortSignal) => Promise<void>): Promise<unknown> {
    const controller = new AbortController()
    const ended = steps(controller.signal).finally(() => this.#finishing.delete(id))
    this.#finishing.set(id, { controller, ended })
    return ended
  }

  /** The page deletes the backup when it gets the reply, so the steps read it under a name of their own. */
  async #snapshotWav(id: StagingId): Promise<string | null> {
    let path: string | null = null
    try {
      path = join(await createTemporaryFolder(), 'recording.wav')
      if (await this.needs.wavBackups.linkFinished(id, path)) return path
    } catch (error) {
      log.warn(`the WAV backup of ${id} can't be read, so its live text stays: ${errorMessage(error)}`)
    }
    await removeSnapshot(path)
    return null
  }

  /**
   * While the disk is full the backup stays silent and the engine, which reads files, hears nothing. The page's own
   * recording has that sound, so the steps read it instead. Never rejects.
   */
  async #fillGapsOfSnapshot({ clientStagingId: id, userId, wavPath, signal }: SavedRecording): Promise<void> {
    if (!wavPath || !this.needs.wavBackups.hasGaps(id)) return
    try {
      const audioPath = getSyncRowByStagingId(this.needs.db, userId, id)?.staging_audio_path
      if (audioPath) await renameWithRetry(await transcodeToWav(audioPath, dirname(wavPath), { signal }), wavPath)
    } catch (error) {
      log.warn(`the sound of ${id} can't be converted, so its backup is checked with its gaps: ${errorMessage(error)}`)
    }
  }
}

/**
 * Once the speakers are known, the final pass is over too, however much it left unchecked. The person may have corrected
 * its lines since, so it does not run again.
 */
async function readUnfinished(
  db: Db,
  row: OfflineSyncRow,
  folder: string,
  signal: AbortSignal,
): Promise<SavedRecording> {
  const { client_staging_id: clientStagingId, staging_json_path: stagingJsonPath } = row
  const file = await readStagingFile(stagingJsonPath, clientStagingId)
  const recording = {
    clientStagingId,
    userId: row.user_id,
    stagingJsonPath,
    segments: file.segments,
    liveLines: file.liveLines ?? file.segments,
    durationSeconds: file.durationSeconds ?? row.duration_seconds ?? 0,
    language: file.language ?? 'auto',
    sttModelId: file.sttModelId ?? 'unknown',
    title: file.title ?? null,
    attendees: file.attendees ?? [],
    wavPath: file.speakersPending ? await convertSound(row, folder, signal) : null,
    isChecked: !file.isUnchecked,
    signal,
  }
  // Names given live stay hidden while the speakers are pending, and without sound nobody will find those.
  if (file.speakersPending && !recording.wavPath) {
    await changeWhileEnriching(db, recording, () => ({ speakersPending: false, liveLines: undefined }))
  }
  return recording
}

/** Null when there is no sound that can be read. The summary can still be written. */
async function convertSound(row: OfflineSyncRow, folder: string, signal: AbortSignal): Promise<string | null> {
  if (!row.staging_audio_path) return null
  try {
    return await transcodeToWav(row.staging_audio_path, folder, { signal })
  } catch (error) {
    if (signal.aborted) throw error
    log.warn(`the sound of ${row.client_staging_id} can't be read, so its live text stays: ${errorMessage(error)}`)
    return null
  }
}

async function removeSnapshot(wavPath: string | null): Promise<void> {
  if (wavPath) await removeTemporaryFolder(dirname(wavPath))
}

/** Shows the cloud check as the recording's next step at once, and starts it after `steps`. Never rejects. */
async function planCloudCheckAfterMeeting(
  runner: CloudImproveRunner | null,
  id: StagingId,
  steps: Promise<unknown>,
): Promise<void> {
  if (!runner) return log.warn(`cloud check for ${id} not planned: Improve in the cloud is not ready`)
  try {
    const plan = await runner.plan(id)
    if (!plan.ok) return log.warn(`cloud check for ${id} not planned: ${plan.code} ${plan.error}`)
    await Promise.allSettled([steps])
    await runner.startPlanned(id)
  } catch (error) {
    log.warn(`cloud check for ${id} failed to plan:`, error)
  }
}
