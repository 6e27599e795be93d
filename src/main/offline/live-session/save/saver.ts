import { dirname, join } from 'node:path'
import type { PersistReply, PersistRequest } from '@bridge/namespaces/offline/streaming'
import { listSyncedStagingIds } from '@main/database/local/audio-paths'
import { readSetting } from '@main/database/settings'
import { getRecordingOwnerId, getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { createTemporaryFolder, removeTemporaryFolder } from '@main/files/temporary'
import type { LocalRecordingLedger } from '@main/offline/recordings/ledger'
import { transcodeToWav } from '@main/offline/transcribe/audio/transcode'
import type { WavBackups } from '@main/recording/wav-backups'
import { getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import { renameWithRetry } from '@node/rename-with-retry'
import { errorMessage } from '@shared/errors'
import { asStagingId, type StagingId, type UserId } from '@shared/ids'
import type { IpcFailure } from '@shared/results'
import { type FinishNeeds, finishRecording } from './finish-recording'
import type { SavedRecording } from './saved-recording'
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

  constructor(private readonly needs: SaverNeeds) {}

  setCloudImproveRunner(runner: CloudImproveRunner | null): void {
    this.#cloudImprove = runner
  }

  /** A session is saved once: a second save would put the live text back in place of the checked one. */
  async persistLiveLocalRecording(request: PersistRequest, session: SessionFacts = {}): Promise<PersistReply> {
    const id = asStagingId(request.sessionId)
    const userId = getCurrentUserId()
    if (request.durationSeconds <= 0) return { ...NOTHING_KEPT, code: 'EMPTY_AUDIO' }
    if (request.segments.length === 0) return { ...NOTHING_KEPT, code: 'NO_SEGMENTS' }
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

  async stop(): Promise<void> {
    await Promise.allSettled(this.#saving.values())
    for (const id of this.#finishing.keys()) this.cancelSteps(id)
    await Promise.all([...this.#finishing.values()].map(({ ended }) => ended))
  }

  /** A recording that the sync has finished with has no row any more. */
  #isSaved(id: StagingId): boolean {
    return getRecordingOwnerId(this.needs.db, id) !== null || listSyncedStagingIds(this.needs.db).has(id)
  }

  async #save(id: StagingId, userId: UserId, request: PersistRequest, session: SessionFacts): Promise<PersistReply> {
    const { db, ledger, wavBackups } = this.needs
    const wavPath = await this.#snapshotWav(id)
    const context = { ...session, userId, wavPath, hasGaps: wavBackups.hasGaps(id) }
    const { recording, hasAudio } = await storeLiveRecording(ledger, request, context).catch(async (error: unknown) => {
      await removeSnapshot(wavPath)
      throw error
    })
    const steps = this.#startSteps({ ...recording, wavPath })
    if (request.surface === 'meeting-live' && readSetting(db, 'local_cloud_check_after_meeting') === 'true') {
      void planCloudCheckAfterMeeting(this.#cloudImprove, id, steps)
    }
    return { ok: true, enqueued: true, hasAudio }
  }

  #startSteps(recording: Omit<SavedRecording, 'signal'>): Promise<unknown> {
    const controller = new AbortController()
    const saved = { ...recording, signal: controller.signal }
    const ended = this.#fillGapsOfSnapshot(saved)
      .then(() => finishRecording(this.needs, saved))
      .then(() => removeSnapshot(recording.wavPath))
      .finally(() => this.#finishing.delete(recording.clientStagingId))
    this.#finishing.set(recording.clientStagingId, { controller, ended })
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
