/**
 * Has the cloud transcribe recordings again that were made here, one at a time, and puts what it heard in the place of
 * the words and speakers here. From its begin to its end, a marker beside the recording leads back to the run.
 */
import {
  type CloudImproveCode,
  type CloudImproveEvent,
  type CloudImprovePhase,
  type CloudImproveQuote,
  type CloudImproveStatus,
  offlineCloudImprove,
} from '@bridge/namespaces/offline/cloud-improve'
import { runInBackground } from '@main/background'
import { pingHealth } from '@main/cloud/reachability'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import type { Service } from '@main/lifecycle'
import { pushToOwner } from '@main/offline/enrich/recording'
import type { BusyRecordings } from '@main/offline/recordings/busy'
import { readRedoBackup, restoreRedoBackup } from '@main/offline/recordings/redo-backup'
import { getCurrentAccessToken, getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { StagingId, UserId } from '@shared/ids'
import { type IpcFailure, refusal } from '@shared/results'
import { delay } from '@shared/time/delay'
import { MINUTE, type Milliseconds, SECOND, toMilliseconds } from '@shared/time/durations'
import { type LeaveRefusal, whyMayNotBeHeardInCloud } from '../may-leave'
import type { OfflineSyncService } from '../recordings/service'
import { transferEvents } from '../transfer-events'
import { applyCloudTranscript, CLOUD_UNDO, rowOf } from './apply'
import { listMarkers, type Marker, readMarker, removeMarker, writeMarker } from './markers'
import { type ImprovableRecording, resolveCloudImproveRecording } from './recording'
import { askForQuote, askForRun, findMediaId, readCopy, showCloudVersion } from './requests'
import { assertStillGoes, sendSound } from './send-sound'
import { ImproveStop } from './stop'
import { type CloudRun, waitForCloud } from './wait'

const log = createLogger('cloud-improve')

const POLL_MS = 10 * SECOND
/** The words may arrive between two looks, and the sound is then sent after them. */
const MOST_UPLOADS = 2

const ALREADY_RUNNING = refusal('BUSY', 'This recording is already being improved in the cloud')
const ALREADY_PLANNED = refusal('BUSY', 'Already planned or running')
const STARTED = refusal('BUSY', 'The cloud run has started and finishes on its own')
/**
 * Also the source of code and text where a run has to throw the same refusal as an ImproveStop.
 */
const NO_AUDIO = refusal('NO_AUDIO', 'The recording has no audio on this computer')
const NOBODY = refusal('NO_USER', 'No one is signed in')

/** Why a run is left whose recording is not wanted any more: it never goes on. */
const FORGOTTEN = new Error('The recording was deleted')

/**
 * A Record over the whole union: a new reason to refuse does not compile until it has a code here.
 */
const CODE_OF_REFUSAL: Record<LeaveRefusal, CloudImproveCode> = {
  owner_signed_out: 'NO_USER',
  deleted: 'NOT_FOUND',
  trashed: 'NOT_FOUND',
  level: 'PRIVATE',
  cloud_ai_off: 'PRIVATE',
  no_consent: 'PRIVATE',
}

type Refusal = IpcFailure<CloudImproveCode>

/**
 * One object per run, kept in #jobs from its planning or queueing to its end. Later steps compare
 * the object itself, not just the id, to see whether the run is still the current one.
 */
interface Job {
  recording: ImprovableRecording
  phase: CloudImprovePhase
  minutes: number | null
  /** The person asked for this very recording. Otherwise a setting did. */
  isWish: boolean
  /** Ends the run without an outcome. */
  leaving: AbortController
}

interface Needs {
  db: Db
  busy: BusyRecordings
  sync: Pick<OfflineSyncService, 'syncNow'>
  pollMs?: Milliseconds
}

export class CloudImproveRunner implements Service {
  /**
   * At most one job per recording. Being in this map is what makes a second request, plan or undo
   * refuse, and leaving it is what calls off a job that still waits in the chain.
   */
  readonly #jobs = new Map<StagingId, Job>()
  /**
   * Held in memory only, until the next run of the same recording is planned or queued.
   */
  readonly #failures = new Map<StagingId, NonNullable<CloudImproveStatus['lastFailure']>>()
  /** As last quoted. */
  readonly #minutes = new Map<StagingId, number>()
  readonly #pollMs: Milliseconds
  /**
   * Each queued job hangs its work on the end of this promise, which is what keeps runs one at a
   * time. The link catches the run's errors itself, since a rejected chain would skip every job
   * behind it.
   */
  #chain: Promise<unknown> = Promise.resolve()
  #isStopped = false

  constructor(private readonly needs: Needs) {
    this.#pollMs = needs.pollMs ?? POLL_MS
  }

  async status(id: StagingId): Promise<CloudImproveStatus | null> {
    const recording = await this.#own(id)
    // A refusal carries 'ok' and a recording does not, which tells the two results of #own apart
    // here and in the methods below.
    if ('ok' in recording) return null
    // A marker may be left from a run that is no longer in memory. It is taken up first, so that
    // the status already shows its phase.
    if (!this.#jobs.has(id)) await this.#resume(await readMarker(id))
    const job = this.#jobs.get(id)
    const backup = await readRedoBackup(id, CLOUD_UNDO)
    return {
      phase: job?.phase ?? null,
      minutes: job?.minutes ?? null,
      undo: backup && { savedAt: backup.savedAt },
      lastFailure: this.#failures.get(id) ?? null,
    }
  }

  /** What a run would take. Changes nothing. */
  async quote(id: StagingId): Promise<CloudImproveQuote | Refusal> {
    const recording = await this.#own(id)
    if ('ok' in recording) return recording
    if (this.#jobs.has(id)) return ALREADY_RUNNING
    try {
      const quote = await this.#quoteFor(recording)
      // Kept for #newJob, so that a run asked for after its quote shows the minutes at once.
      this.#minutes.set(id, quote.minutes)
      return quote
    } catch (error) {
      return asRefusal(error)
    }
  }

  async request(id: StagingId): Promise<Refusal | undefined> {
    const recording = await this.#own(id)
    if ('ok' in recording) return recording
    // Looked up after the await, and nothing below awaits before the job is in the map. Two
    // requests at the same time therefore cannot both pass.
    if (this.#jobs.has(id)) return ALREADY_RUNNING
    const refused = this.#refusalOf(recording, true)
    if (refused) return refused
    const job = this.#newJob(recording, true)
    // While the recording is still being finished here, the job only stands as planned.
    // startFinished picks it up later, because it is marked as the person's wish.
    if (this.#isBeingFinished(recording)) this.#plan(job)
    else this.#enqueue(job)
  }

  /** For a recording that is still being finished here: shows the run as its next step. */
  async plan(id: StagingId): Promise<{ ok: true } | Refusal> {
    const recording = await this.#own(id)
    if ('ok' in recording) return recording
    if (this.#jobs.has(id)) return ALREADY_PLANNED
    const refused = this.#refusalOf(recording, false)
    if (refused) return refused
    this.#plan(this.#newJob(recording, false))
    return { ok: true }
  }

  /** Returns whether the run was still planned. */
  async startPlanned(id: StagingId): Promise<boolean> {
    const job = this.#jobs.get(id)
    if (job?.phase !== 'planned') return false
    const recording = await this.#own(id)
    // During the await the job may have been cancelled, or started by another call, which has
    // moved it on to 'queued'. Going on would then queue it twice or bring it back.
    if (this.#jobs.get(id)?.phase !== 'planned') return false
    if ('ok' in recording) {
      this.#end(job, { state: 'failed', code: recording.code, error: recording.error })
      return false
    }
    // The job still holds what was read at planning time. What finishing has changed since, such
    // as the title or the length, comes in here.
    job.recording = recording
    this.#enqueue(job)
    return true
  }

  /** Starts the runs that the person asked for while their recording was being finished. */
  startFinished(): void {
    for (const { recording, phase, isWish } of this.#jobs.values()) {
      // Jobs that a setting planned are passed over: they wait for a call of startPlanned.
      if (phase !== 'planned' || !isWish || this.#isBeingFinished(recording)) continue
      runInBackground('[cloud-improve] the planned run', () => this.startPlanned(recording.clientStagingId))
    }
  }

  cancel(id: StagingId): Refusal | undefined {
    const job = this.#jobs.get(id)
    if (!job || job.recording.userId !== getCurrentUserId()) return refusal('NOTHING', 'Nothing to cancel')
    // Only a job that has sent nothing can be called off. A resumed one enters as 'transcribing'
    // even while it waits its turn, so it is refused here too.
    if (job.phase !== 'planned' && job.phase !== 'queued') return STARTED
    // Taking the job out of the map is enough: its link in the chain finds it gone and returns. No
    // marker has to go, as one is first written when the run starts.
    this.#end(job, { state: 'cancelled', code: 'CANCELLED' })
  }

  /** Puts back what the last run replaced, here and in the cloud, whose text is the one that pages show. */
  async undo(id: StagingId): Promise<Refusal | undefined> {
    const { db, busy } = this.needs
    const recording = await this.#own(id)
    if ('ok' in recording) return recording
    if (this.#jobs.has(id)) return ALREADY_RUNNING
    if (!(await readRedoBackup(id, CLOUD_UNDO))) return refusal('NOTHING', 'Nothing to undo')
    const reply = await busy.whileClaimed(id, 'undo', async () => {
      try {
        // The cloud comes first: if it refuses or does not answer, the words here are still
        // untouched and the undo can be tried again.
        await this.#showFirstTextInCloud(recording)
      } catch (error) {
        return asRefusal(error)
      }
      await restoreRedoBackup(db, rowOf(recording), CLOUD_UNDO)
    })
    return reply ?? undefined
  }

  /** Returns how many waits go on. */
  async resumeAll(stagingFolder: string): Promise<number> {
    let resumed = 0
    for (const marker of await listMarkers(stagingFolder)) if (await this.#resume(marker)) resumed++
    return resumed
  }

  /** For a recording that is not wanted any more. Nothing further is sent or stored. */
  forget(id: StagingId): void {
    const job = this.#jobs.get(id)
    if (!job) return
    // The reason decides what becomes of the marker. With FORGOTTEN the run's own catch removes
    // it, while an abort without that reason keeps it for a later resume.
    job.leaving.abort(FORGOTTEN)
    this.#end(job, { state: 'cancelled', code: 'CANCELLED' })
    // A job that still waits in the chain never reaches that catch, so its marker is removed from
    // here as well.
    runInBackground('[cloud-improve] the marker', () => removeMarker(id))
  }

  forgetCloudCopy(userId: UserId, transcriptId: string): void {
    for (const { recording } of this.#jobs.values()) {
      if (recording.userId === userId && recording.cloudTranscriptId === transcriptId) {
        // Deletes from the map that is being walked, which a JavaScript Map allows: the remaining
        // entries are still visited.
        this.forget(recording.clientStagingId)
      }
    }
  }

  /** Their waits go on when they sign in again. */
  leaveRunsOf(userId: UserId): void {
    for (const job of this.#jobs.values()) {
      if (job.recording.userId !== userId) continue
      // Aborted without FORGOTTEN, so the marker stays for the next sign-in.
      job.leaving.abort()
      this.#end(job, { state: 'cancelled', code: 'CANCELLED' })
    }
  }

  /** The markers stay, and the next start goes on from them. */
  async stop(): Promise<void> {
    this.#isStopped = true
    for (const { leaving } of this.#jobs.values()) leaving.abort()
    // With the map empty, waiting links return without work and #end tells nobody. Awaiting the
    // chain then lets the run in progress wind up.
    this.#jobs.clear()
    await this.#chain
  }

  async #own(id: StagingId): Promise<ImprovableRecording | Refusal> {
    const userId = getCurrentUserId()
    if (!userId) return NOBODY
    const recording = await resolveCloudImproveRecording(this.needs.db, userId, id)
    return recording ?? refusal('NOT_FOUND', `No recording on this computer for ${id}`)
  }

  #isBeingFinished({ userId, clientStagingId }: ImprovableRecording): boolean {
    return getSyncRowByStagingId(this.needs.db, userId, clientStagingId)?.state === 'enriching'
  }

  #refusalOf(recording: ImprovableRecording, isWish: boolean): Refusal | null {
    // Either source will do: the sound here can be sent, and a copy in the cloud may already have
    // it.
    if (!recording.audioPath && !recording.cloudTranscriptId) return NO_AUDIO
    const reason = whyMayNotBeHeardInCloud(this.needs.db, recording, isWish)
    return reason && refusal(CODE_OF_REFUSAL[reason], `The recording may not go to the cloud: ${reason}`)
  }

  /**
   * Asks the cloud for its own figure when it has the medium. If there is none, or its sound is
   * missing, the minutes are worked out here and an upload is announced.
   */
  async #quoteFor(recording: ImprovableRecording): Promise<CloudImproveQuote> {
    const { durationSec, audioPath, cloudTranscriptId } = recording
    const inCloud = cloudTranscriptId !== null
    const mediaId = await findMediaId(recording)
    try {
      if (mediaId) {
        return { durationSec, minutes: await askForQuote(recording, mediaId), needsUpload: false, inCloud }
      }
    } catch (error) {
      if (!lacksSound(error)) throw error
    }
    if (!audioPath) throw new ImproveStop(NO_AUDIO.code, NO_AUDIO.error)
    if (!(await pingHealth())) throw new ImproveStop('OFFLINE', 'The cloud service does not answer')
    // Rounded up to whole minutes and never below one: 90 seconds give 1.5 and so 2, and a length
    // of 0 gives 1.
    const minutes = Math.max(1, Math.ceil(toMilliseconds(durationSec) / MINUTE))
    return { durationSec, minutes, needsUpload: true, inCloud }
  }

  /**
   * A planned job stands outside the chain and has no marker yet. The estimate runs in the
   * background, so the page sees the plan before its minutes are known.
   */
  #plan(job: Job): void {
    const { clientStagingId: id } = job.recording
    this.#failures.delete(id)
    job.phase = 'planned'
    this.#jobs.set(id, job)
    this.#tell(job, { state: 'planned', phase: 'planned' })
    runInBackground('[cloud-improve] the estimate', () => this.#estimate(job))
  }

  async #estimate(job: Job): Promise<void> {
    const { minutes } = await this.#quoteFor(job.recording)
    job.minutes = minutes
    if (this.#jobs.get(job.recording.clientStagingId) === job) this.#tell(job, { state: 'planned', phase: 'planned' })
  }

  #newJob(recording: ImprovableRecording, isWish: boolean): Job {
    const minutes = this.#minutes.get(recording.clientStagingId) ?? null
    return { recording, phase: 'queued', minutes, isWish, leaving: new AbortController() }
  }

  /**
   * Puts the job in the map at once but runs it only after all earlier ones. With a marker it goes
   * on from there, without one it starts anew.
   */
  #enqueue(job: Job, resumed?: Marker): void {
    const { clientStagingId: id } = job.recording
    this.#failures.delete(id)
    this.#jobs.set(id, job)
    this.#enter(job, resumed ? 'transcribing' : 'queued')
    this.#chain = this.#chain.then(async () => {
      // Cancelled, forgotten or replaced while it waited: the run must not begin.
      if (this.#jobs.get(id) !== job) return
      try {
        await this.#run(job, resumed)
        this.#end(job, { state: 'done' })
      } catch (error) {
        // Its owner has signed out, or the application is quitting.
        const { aborted: isLeft, reason } = job.leaving.signal
        if (isLeft && reason !== FORGOTTEN) return this.#end(job, { state: 'cancelled' })
        // A run that failed for good must not be resumed at the next start. If the file cannot be
        // removed, that is only logged, so that the failure below is still told.
        await removeMarker(id).catch((cause: unknown) => log.warn(`marker not removed for ${id}:`, errorMessage(cause)))
        // forget has already told the page.
        if (isLeft) return
        const code = error instanceof ImproveStop ? error.code : 'CLOUD_FAILED'
        log.warn(`${id} stopped (${code}): ${errorMessage(error)}`)
        this.#end(job, { state: 'failed', code, error: errorMessage(error) })
      }
    })
  }

  async #resume(marker: Marker | null): Promise<boolean> {
    if (!marker || marker.userId !== getCurrentUserId() || this.#jobs.has(marker.clientStagingId)) return false
    const recording = await this.#own(marker.clientStagingId)
    // Asked again, because the application may have stopped, or another call may have queued the
    // same recording, while it was being looked up.
    if ('ok' in recording || this.#isStopped || this.#jobs.has(marker.clientStagingId)) return false
    // The marker's copy goes first: it is the one the run was asked for.
    const cloudTranscriptId = marker.transcriptId ?? recording.cloudTranscriptId
    this.#enqueue(this.#newJob({ ...recording, cloudTranscriptId }, marker.isWish), marker)
    return true
  }

  /**
   * There are three ways in. A marker with a transcriptId goes straight to waiting, so the cloud
   * is not asked twice. One with null waits for the network and starts over. Without a marker the
   * run starts at once.
   */
  async #run(job: Job, resumed?: Marker): Promise<void> {
    const { clientStagingId } = job.recording
    if (resumed && !isTaken(resumed)) await this.#waitUntilOnline(job)
    const run = isTaken(resumed) ? resumed : await this.#startInCloud(job, resumed !== undefined)
    const patience = { signal: job.leaving.signal, pollMs: this.#pollMs }
    const transcript = await waitForCloud(job.recording, run, patience)
    this.#enter(job, 'applying')
    await applyCloudTranscript(this.needs, job.recording, transcript, patience)
    // Only once the words are in place. If the application quits before this, the marker leads the
    // next start back to the same transcript.
    await removeMarker(clientStagingId)
  }

  /** A computer that has just started may have no network yet, and at a sign-in the token comes after the user. */
  async #waitUntilOnline({ leaving: { signal } }: Job): Promise<void> {
    while (!getCurrentAccessToken() || !(await pingHealth())) {
      await delay(this.#pollMs, signal)
      signal.throwIfAborted()
    }
  }

  /** Sends the sound first when the cloud lacks it. */
  async #startInCloud(job: Job, isResumed: boolean): Promise<CloudRun> {
    const { db, sync } = this.needs
    const { signal } = job.leaving
    this.#enter(job, 'transcribing')
    // Written before anything is sent. The null says that no run has been taken, so a restart
    // begins again instead of waiting for one.
    await remember(job, { transcriptId: null, requestedAt: Date.now() })
    let uploadsLeft = MOST_UPLOADS
    let hasAskedForSound = isResumed
    for (;;) {
      // Asked on each pass, since an upload can take long and the person may have changed their
      // mind meanwhile.
      const refused = this.#refusalOf(job.recording, job.isWish)
      if (refused) throw new ImproveStop(refused.code, refused.error)
      const { cloudTranscriptId: transcriptId } = job.recording
      const mediaId = await findMediaId(job.recording, signal)
      try {
        if (transcriptId && mediaId) {
          // The time is taken before the request goes out, so that a slow answer does not move it
          // past the run's own begin.
          const run = { transcriptId, requestedAt: Date.now() }
          await askForRun(job.recording, mediaId, signal)
          await remember(job, run)
          return run
        }
      } catch (error) {
        // Missing sound is no failure while an upload is left: control falls through to sending
        // it.
        if (!lacksSound(error) || uploadsLeft === 0) throw error
      }
      if (!job.recording.audioPath || uploadsLeft === 0) throw new ImproveStop(NO_AUDIO.code, NO_AUDIO.error)
      // A first try by a fresh run needs no such check. A resumed run may have asked for the sound
      // before the restart, so it is checked from its first try.
      if (hasAskedForSound) assertStillGoes(db, job.recording)
      hasAskedForSound = true
      const isSent = await sendSound(db, job.recording, { sync, signal, pollMs: this.#pollMs })
      // When the cloud still lacks it then, the person has lowered the recording's level, and that counts.
      uploadsLeft = isSent ? 0 : uploadsLeft - 1
      const { userId, clientStagingId } = job.recording
      const arrived = await resolveCloudImproveRecording(db, userId, clientStagingId)
      if (!arrived) throw new ImproveStop('NOT_FOUND', `No recording on this computer for ${clientStagingId}`)
      // The fresh look brings the cloudTranscriptId that the upload may have produced, without
      // which the next pass could not ask for the run.
      job.recording = arrived
    }
  }

  async #showFirstTextInCloud(recording: ImprovableRecording): Promise<void> {
    const { cloudTranscriptId: id } = recording
    const mediaId = id && (await findMediaId(recording))
    if (!id || !mediaId) return
    const { versions } = await readCopy(recording, id)
    // Switches only when the newer text is showing, so an undo repeated after a failure here does
    // no harm in the cloud.
    if (versions?.showing === 'latest') await showCloudVersion(recording, mediaId, 'original')
  }

  /**
   * The state is 'queued' in every phase of a run under way; the phase alone tells listeners how
   * far it is.
   */
  #enter(job: Job, phase: CloudImprovePhase): void {
    job.phase = phase
    this.#tell(job, { state: 'queued', phase })
  }

  /** The page that hears of it may ask for the status at once, so the job goes first. */
  #end(job: Job, event: Omit<CloudImproveEvent, 'clientStagingId'>): void {
    const { clientStagingId: id } = job.recording
    // Several paths may end the same job, such as forget and then the run's own catch. Only the
    // first one counts and is told.
    if (this.#jobs.get(id) !== job) return
    this.#jobs.delete(id)
    const { code = 'CLOUD_FAILED', error = '' } = event
    if (event.state === 'failed') this.#failures.set(id, { code, error, at: Date.now() })
    this.#tell(job, event)
  }

  /**
   * Tells two listeners: transferEvents, where planned and queued both read as 'running', and the
   * owner's pages, which get the event as it is.
   */
  #tell({ recording, phase }: Job, event: Omit<CloudImproveEvent, 'clientStagingId'>): void {
    const { clientStagingId, userId, name, stagingJsonPath, cloudTranscriptId } = recording
    const { state, code } = event
    transferEvents.emit('cloud-check', {
      ...{ clientStagingId, userId, name, phase, code },
      status: state === 'planned' || state === 'queued' ? 'running' : state,
      serverTranscriptId: cloudTranscriptId,
    })
    pushToOwner({ userId, clientStagingId, stagingJsonPath }, offlineCloudImprove.onChanged, {
      clientStagingId,
      ...event,
    })
  }
}

/**
 * False for no marker as well as for one whose transcriptId is still null.
 */
function isTaken(marker: Marker | undefined): marker is Marker & CloudRun {
  return typeof marker?.transcriptId === 'string'
}

async function remember({ recording, isWish }: Job, run: Pick<Marker, 'transcriptId' | 'requestedAt'>): Promise<void> {
  const { clientStagingId, userId } = recording
  try {
    await writeMarker({ ...run, clientStagingId, userId, isWish })
  } catch (error) {
    // The run goes on without its marker; what is lost is only the way back to it after a restart.
    log.warn(`marker not written for ${clientStagingId}:`, errorMessage(error))
  }
}

function lacksSound(error: unknown): boolean {
  return error instanceof ImproveStop && error.code === 'NO_AUDIO'
}

/** An expected failure as a value. */
function asRefusal(error: unknown): Refusal {
  // Anything else is unexpected and stays a thrown error.
  if (error instanceof ImproveStop) return refusal(error.code, error.message)
  throw error
}
