/*
 * Redoes the speaker labels or the whole transcript of a recording on this computer, and takes
 * such a change back on request. A request passes the refusal checks, claims the recording as busy
 * and joins a promise chain. When its turn comes, the sound is turned into a WAV in a temporary
 * folder, the plan's work makes new lines from it, and these replace the old ones in the staging
 * file with the speaker names carried over. One map holds what waits or runs: the refusals,
 * `status`, `cancel` and `stop` go by it, and its entry must go before the last event is sent.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { offlineRedo, type RedoEvent, type RedoKind, type RedoStatus } from '@bridge/namespaces/offline/redo'
import type { speakersRedo, transcriptRedo } from '@bridge/schemas/editing'
import { findSyncedTranscriptIdForStagingId } from '@main/database/local/audio-paths'
import { markWritingChanged } from '@main/database/local/late-writing'
import { withTemporaryFolder } from '@main/files/temporary'
import { pushToOwner, recordingOfRow } from '@main/offline/enrich/recording'
import type { LocalWorkStep } from '@main/offline/jobs/local-work/tracker'
import type { FinalPassNeeds } from '@main/offline/live-session/final-pass/final-transcript-runner'
import { findStagingMedia } from '@main/offline/recordings/audio/find-media'
import { type BusyRecordings, RECORDING_BUSY } from '@main/offline/recordings/busy'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { findRecordingHere, type RecordingHere } from '@main/offline/recordings/here'
import {
  type RedoBackup,
  readRedoBackup,
  replaceLines,
  restoreRedoBackup,
  writeRedoBackup,
} from '@main/offline/recordings/redo-backup'
import { relabelWriting } from '@main/offline/recordings/relabel-writing'
import { changeStagingFile, readStagingFile } from '@main/offline/recordings/staging-file'
import { readVoiceAutoNamed, stillNamed } from '@main/offline/speakers/matching/auto-names'
import { resolveDiarizationModelPaths } from '@main/offline/speakers/model-paths'
import { diarizeMsPerAudioMinute } from '@main/offline/speakers/pace'
import { transcodeToWav } from '@main/offline/transcribe/audio/transcode'
import { createLogger } from '@node/log'
import { engineLanguage } from '@node/speech/language'
import { AppError, cancelledError, errorCode, errorMessage } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { nameFromFile } from '@shared/recordings/file-name'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { refusal } from '@shared/results'
import { carryLabels, carrySpeakerNames } from '@shared/speakers/carry-names'
import { speakersEstimateMs } from '@shared/speakers/progress'
import { SECOND } from '@shared/time/durations'
import type * as z from 'zod'
import { chooseRedoModel } from './speech-model'
import { findSpeakersAgain, type RedoWork, transcribeAgain } from './steps'

const log = createLogger('local-redo')

/**
 * Requests return these as values. Work that already runs throws an `AppError` with the same code
 * and text instead, so the page meets one wording either way.
 */
const ALREADY_RUNNING = refusal('BUSY', 'A redo is already running for this recording')
const STILL_FINISHING = refusal('BUSY', 'This recording is still being finished')
const IN_CLOUD = refusal('IN_CLOUD', 'This recording is in the cloud')
const NO_AUDIO = refusal('NO_AUDIO', 'The recording has no audio on this computer')
const NO_TRANSCRIPT = refusal('NO_TRANSCRIPT', 'The recording has no transcript')
const NO_SPEAKER_MODELS = refusal('NO_MODEL', 'Speaker labels are not set up on this computer')
const NO_SPEECH_MODEL = refusal('NO_MODEL', 'Local transcription is not set up on this computer')
const NOTHING = refusal('NOTHING', 'Nothing to undo')

interface RedoNeeds extends FinalPassNeeds {
  /**
   * Deleting a recording for good claims it through the `busy` of `LocalRecordings` too, so both
   * must be given the same object to keep out of each other's way.
   */
  busy: BusyRecordings
}

/**
 * Lives from the moment a request is accepted until its end. The state decides how an abort takes
 * effect: a queued redo is ended by the abort listener, a running one by the work that watches its
 * signal.
 */
interface Redo {
  kind: RedoKind
  state: 'queued' | 'running'
  controller: AbortController
}

interface Plan {
  kind: RedoKind
  /**
   * Only an explicit false drops the names. Left out, it counts as true.
   */
  keepNames?: boolean
  /** Returns the new lines, and whatever else changes with them. */
  work(
    work: RedoWork,
    file: StagingTranscript,
  ): Promise<Pick<StagingTranscript, 'segments'> & Partial<StagingTranscript>>
  /** How it is listed while it waits. */
  step: Pick<LocalWorkStep, 'task'> & Partial<LocalWorkStep>
}

/** Runs one redo at a time for the whole application, and none while a meeting records on this computer. */
export class LocalRedoRunner {
  /**
   * An entry here is what makes a second request for the same recording be refused.
   */
  readonly #redos = new Map<StagingId, Redo>()
  /**
   * Each run hangs on the one before it. A run that rejected would make `then` skip all that
   * follow, so a failing `#redo` has to end in `fail` and not in the chain.
   */
  #chain: Promise<unknown> = Promise.resolve()

  constructor(private readonly needs: RedoNeeds) {}

  async status(row: RecordingHere): Promise<RedoStatus> {
    const redo = this.#redos.get(row.client_staging_id)
    // A staging file that cannot be read becomes null and so counts as checked, while a failing
    // read of the backup rejects the whole status.
    const [backup, file] = await Promise.all([
      readRedoBackup(row.client_staging_id),
      readStagingFile(row.staging_json_path, row.client_staging_id).catch(() => null),
    ])
    return {
      running: redo?.kind ?? null,
      state: redo?.state ?? null,
      undo: backup && this.#mayUndo(row, backup) ? { kind: backup.kind, savedAt: backup.savedAt } : null,
      inCloud: this.#isInCloud(row),
      isUnchecked: row.state !== 'enriching' && file?.isUnchecked === true,
    }
  }

  /**
   * Answers with a refusal, or with undefined once the redo is queued. The outcome itself comes
   * later, as an event.
   */
  async requestSpeakers(row: RecordingHere, { numSpeakers, keepNames }: z.infer<typeof speakersRedo>) {
    const { db } = this.needs
    const refused = this.#refusalOf(row) ?? this.#refusalOfSound(row)
    if (refused) return refused
    if (!resolveDiarizationModelPaths(db)) return NO_SPEAKER_MODELS
    const file = await readStagingFile(row.staging_json_path, row.client_staging_id)
    if (file.segments.length === 0) return NO_TRANSCRIPT
    return this.#enqueue(row, file, {
      kind: 'speakers',
      keepNames,
      step: {
        task: 'speakers',
        estimateMs: speakersEstimateMs(file.durationSeconds ?? 0, diarizeMsPerAudioMinute()),
      },
      // These segments come from the file as it is read when the turn comes, not from the one read
      // above, which serves only for the checks, the estimate and the subject.
      work: async (work, { segments }) => ({
        segments: await findSpeakersAgain(this.needs, work, segments, numSpeakers),
      }),
    })
  }

  /**
   * The model is settled now and not when the turn comes, so a missing one is refused at once. The
   * model named in the file goes before the one in the row.
   */
  async requestTranscript(row: RecordingHere, request: z.infer<typeof transcriptRedo>) {
    const { accurate = false, keepNames } = request
    const language = engineLanguage(request.language)
    const refused = this.#refusalOf(row) ?? this.#refusalOfSound(row)
    if (refused) return refused
    const file = await readStagingFile(row.staging_json_path, row.client_staging_id)
    const model = chooseRedoModel(this.needs.db, file.sttModelId ?? row.stt_model_id, accurate)
    if (!model) return NO_SPEECH_MODEL
    return this.#enqueue(row, file, {
      kind: 'transcript',
      keepNames,
      step: { task: 'transcribe', followedBy: [{ task: 'speakers', subject: subjectOf(row, file) }] },
      // The model and the language are stored with the lines they belong to. With 'auto' the file
      // keeps the language it had: one marked 'de' stays 'de', while a chosen 'en' replaces it.
      work: async (work, before) => ({
        segments: await transcribeAgain(this.needs, work, before, { model, language }),
        sttModelId: model.modelId,
        language: language === 'auto' ? before.language : language,
      }),
    })
  }

  async undo(row: RecordingHere) {
    const refused = this.#refusalOf(row)
    if (refused) return refused
    // An undo does not join the chain, so it need not wait for the redo of another recording. The
    // backup is read inside the claim, so that no redo can replace it between the check and the
    // restoring.
    return this.needs.busy.whileClaimed(row.client_staging_id, 'undo', async () => {
      const { db } = this.needs
      const backup = await readRedoBackup(row.client_staging_id)
      const kind = backup && this.#mayUndo(row, backup) ? await restoreRedoBackup(db, row) : null
      if (!kind) return NOTHING
      // For a recording in the cloud only a summary gets this far, because `#mayUndo` holds back
      // the other kinds.
      if (kind === 'summary' && this.#isInCloud(row)) markWritingChanged(db, row.client_staging_id)
      this.#send(row, { kind: 'undo', state: 'done' })
      return { kind }
    })
  }

  /** Whether a new summary may be written now. The present one is kept for `undo` when it is replaced. */
  prepareSummary(row: RecordingHere) {
    // No refusal means that writing may begin, but nothing is claimed here.
    return this.#refusalOf(row) ?? (this.needs.busy.reasonFor(row.client_staging_id) ? RECORDING_BUSY : undefined)
  }

  /** For a recording that is not wanted any more. Its lines stay as they are. */
  cancel(stagingId: StagingId): void {
    // Does nothing for a recording without a redo. The entry stays until `end` has run, which for
    // running work is only after it has stopped.
    this.#redos.get(stagingId)?.controller.abort(cancelledError())
  }

  async stop(): Promise<void> {
    // Cancelling a waiting redo deletes its entry during this loop. A Map allows that: the
    // remaining keys are still visited.
    for (const id of this.#redos.keys()) this.cancel(id)
    await this.#chain
  }

  async #enqueue(row: RecordingHere, file: StagingTranscript, plan: Plan) {
    const { client_staging_id: id, user_id: userId } = row
    // Another request may have come while the file was read.
    const refused = this.#refusalOf(row)
    // Nothing awaits from this check to `#redos.set`, so of two requests that read the file
    // together, the second finds the entry of the first.
    if (refused) return refused
    const controller = new AbortController()
    const release = this.needs.busy.claim(id, 'redo', () => this.cancel(id))
    if (!release) return RECORDING_BUSY
    const redo: Redo = { kind: plan.kind, state: 'queued', controller }
    this.#redos.set(id, redo)
    const subject = subjectOf(row, file)
    // `endStep` is called as the redo starts running and again in `end`, so it has to bear a
    // second call.
    const endStep = this.needs.tracker.beginLocalWork({
      ...{ id: `redo-${plan.kind}:${id}`, userId, clientStagingId: id, subject, state: 'waiting' },
      ...plan.step,
    })
    this.#send(row, { kind: plan.kind, state: 'queued' })
    // Every accepted redo comes through here once, whether done, failed or cancelled. Without
    // `release` the recording would stay busy.
    const end = (outcome: Pick<RedoEvent, 'state' | 'error' | 'code'>) => {
      endStep()
      this.#redos.delete(id)
      release()
      // Last, so that a page that asks for the status now is told that none is running.
      this.#send(row, { kind: plan.kind, ...outcome })
      emitLocalRecordingsChanged()
    }
    // A cancel ends here as well: it is sent as failed, and its code tells it from a real failure.
    const fail = (error: unknown) => {
      log.warn(`${plan.kind} of ${id}: ${errorMessage(error)}`)
      end({ state: 'failed', error: errorMessage(error), code: errorCode(error) })
    }
    // One that still waits ends at once, not when its turn comes.
    controller.signal.addEventListener('abort', () => redo.state === 'queued' && fail(controller.signal.reason))
    const run = async () => {
      await this.#waitForMeeting(controller.signal)
      // The abort listener has already ended this one, and going on would call `end` a second
      // time.
      if (controller.signal.aborted) return
      // From now on the abort listener does nothing, and a cancel takes effect only through the
      // signal given to the work.
      redo.state = 'running'
      this.#send(row, { kind: plan.kind, state: 'running' })
      // From here on, each part of the work lists its own progress.
      endStep()
      await this.#redo(row, plan, controller.signal, subject).then(() => end({ state: 'done' }), fail)
    }
    this.#chain = this.#chain.then(run)
    return undefined
  }

  async #redo(row: RecordingHere, plan: Plan, signal: AbortSignal, subject: string | null): Promise<void> {
    const { db } = this.needs
    const { client_staging_id: id, user_id: userId, staging_json_path: path } = row
    // Looked up again, because the sound may have gone while the redo waited.
    const media = findStagingMedia(db, row)
    if (!media) throw new AppError(NO_AUDIO.code, NO_AUDIO.error)
    // This copy feeds the work. The file is read anew for writing, so changes made to it during
    // the work, such as a new name, are not lost.
    const before = await readStagingFile(path, id)
    const redone = await withTemporaryFolder(async (folder) => {
      const wavPath = await transcodeToWav(media, folder, { signal })
      return plan.work({ userId, clientStagingId: id, subject, wavPath, signal }, before)
    })
    // Runs at the moment of writing, on the file as it stands by then. A throw in here ends the
    // redo as failed, before a backup is written for the speakers.
    const change = (file: StagingTranscript) => {
      // A sync that overtook the redo has sent the old lines.
      const now = findRecordingHere(db, userId, id)
      if (!now || this.#refusalOfSound(now)) throw new AppError(IN_CLOUD.code, IN_CLOUD.error)
      const { segments, speakerNames = {} } = file
      const byVoice = readVoiceAutoNamed(file.voiceAutoNamed)
      // Who had their name by voice may get it so again. What the person took back stays so.
      const stillSo = plan.keepNames === false ? stillNamed(byVoice, speakerNames) : []
      // When names are kept, `stillSo` is empty and the whole list is carried. When they are
      // dropped, with A and B named by voice and only A still so, B alone remains in the list.
      const kept = byVoice.filter((each) => !stillSo.includes(each))
      // The fields after `redone` win over it. Names belong to the old labels, so they are matched
      // to the new ones by comparing the old lines with the new.
      return {
        ...redone,
        speakersPending: false,
        speakerNames: plan.keepNames === false ? {} : carrySpeakerNames(segments, speakerNames, redone.segments),
        voiceAutoNamed: kept.length > 0 ? carryLabels(segments, kept, redone.segments) : undefined,
      }
    }
    // A new transcript hands `change` over to `replaceLines`. Everything below is for the speakers
    // only.
    if (plan.kind === 'transcript') return replaceLines(db, row, change)
    let old: StagingTranscript['segments'] = []
    const { segments } = await changeStagingFile(path, id, async (file) => {
      // The order matters: `change` may throw, and must do so before the former backup is
      // replaced. The backup then takes the file with its old lines.
      const changes = change(file)
      old = file.segments
      await writeRedoBackup(db, userId, file, plan.kind)
      return { ...file, vocabularyAutoApplied: undefined, ...changes }
    })
    // Needs both sets of lines, which is why `old` is carried out of the callback, and comes after
    // the new ones are stored.
    relabelWriting(db, id, old, segments)
  }

  async #waitForMeeting(signal: AbortSignal): Promise<void> {
    const { activity } = this.needs
    // Looks once a second, so a cancel is noticed after a second at most. The timer does not keep
    // the process alive. Later redos wait too, since they hang on this one.
    while (activity.isLiveLocalTranscriptionActive() && !signal.aborted) await sleep(SECOND, undefined, { ref: false })
  }

  #refusalOf(row: RecordingHere) {
    if (this.#redos.has(row.client_staging_id)) return ALREADY_RUNNING
    if (row.state === 'enriching') return STILL_FINISHING
    if (row.state === 'uploading') return refusal('NOT_LOCAL', 'The recording is uploading')
    return null
  }

  #refusalOfSound(row: RecordingHere) {
    // The cloud is checked first, so a recording that is there and has no sound here is refused as
    // IN_CLOUD.
    if (this.#isInCloud(row)) return IN_CLOUD
    return findStagingMedia(this.needs.db, row) ? null : NO_AUDIO
  }

  /** The account has the words and the speakers as they are by now. */
  #mayUndo(row: RecordingHere, { kind }: RedoBackup): boolean {
    // A speakers backup of a recording in the cloud therefore shows no undo in `status`, and
    // `undo` answers NOTHING.
    return kind === 'summary' || !this.#isInCloud(row)
  }

  #isInCloud({ server_transcript_id, user_id, client_staging_id }: RecordingHere): boolean {
    const { db } = this.needs
    // The row may not have the id of the transcript, so the link kept with the local audio is
    // asked as well.
    return Boolean(server_transcript_id ?? findSyncedTranscriptIdForStagingId(db, user_id, client_staging_id))
  }

  #send(row: RecordingHere, event: Omit<RedoEvent, 'clientStagingId'>): void {
    pushToOwner(recordingOfRow(row), offlineRedo.onChanged, { clientStagingId: row.client_staging_id, ...event })
  }
}

function subjectOf(row: RecordingHere, file: StagingTranscript): string | null {
  return file.title ?? nameFromFile(row.source_filename)
}
