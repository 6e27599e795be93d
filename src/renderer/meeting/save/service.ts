import { desktop, logFailure } from '@renderer/lib/desktop'
import { isLockHeld, withLock } from '@renderer/lib/locks'
import { markSaveFinished, markSaveRunning } from '@renderer/lib/recording/save-heartbeat'
import { unregisterCurrentSession } from '@renderer/lib/recovery/current-sessions'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { isSessionDiscarded } from '@renderer/meeting/state/discard-signal'
import { deferred } from '@shared/deferred'
import { errorMessage } from '@shared/errors'
import type { Milliseconds } from '@shared/time/durations'
import { confirmAudioDemotion } from './audio-questions'
import { type EnhanceResult, enhanceNotes } from './enhance'
import { type SaveEventBody, saveEvents } from './events'
import { recoveryKeyOf, type SavePipelineInput } from './input'
import { LOG_TAG, saveBreadcrumb } from './log'
import { saveEnhancedNotes } from './notes-storage'
import { AUDIO_DEMOTED_DISCARD } from './outcome'
import { saveRecording, transitionToFailed, writeNotes } from './pipeline'
import { inputOfRow, prepareAutomaticResume, resumeAfterUpload, withPlace } from './resume'
import { rowToInput } from './row-input'
import { deleteRow, MAX_FINALIZE_ATTEMPTS, markCompleted, openRow, savedIdsOf, updateRow } from './rows'
import type { SaveContext } from './saved-recording'

interface Run {
  controller: AbortController
  /** False while it is still finding out whether there is anything to do. */
  hasStarted: boolean
  /** Resolves when the recording is saved, or its save has failed. */
  firstPhase: Promise<void>
  ended: Promise<void>
}

/** Runs the saves of this window, outside any view. Follow them through `saveEvents`. */
export class MeetingSaveService {
  readonly #runs = new Map<string, Run>()
  /** The inputs whose save failed. After a full disk their sound and their notes are nowhere else. Emptied at sign-out. */
  readonly #unsaved = new Map<string, SavePipelineInput>()

  readonly confirmAudioDemotion = confirmAudioDemotion

  /** Resolves when the recording is saved or has failed, which the events tell. The notes are written afterwards. */
  async startPipeline(input: SavePipelineInput): Promise<void> {
    const id = input.meetingSessionId
    if (isSessionDiscarded(id)) return
    const running = this.#runs.get(id)
    await (running ?? this.#start(id, async () => input)).firstPhase
    if (running && !running.hasStarted) await this.startPipeline(input)
  }

  /** Does nothing unless the save has failed. */
  async manualRetry(sessionId: string): Promise<void> {
    if (this.#runs.has(sessionId)) return
    const run = this.#start(sessionId, async () => {
      const row = await desktop.saveQueue.get(sessionId)
      if (row?.status === 'failed') await updateRow(sessionId, { retry_count: 0 })
      return this.#unsaved.get(sessionId) ?? (row?.status === 'failed' ? inputOfRow(row) : null)
    })
    await run.firstPhase
  }

  /** The meeting whose save failed in this window, and whose sound is still in memory. */
  findUnsavedMeeting(recoveryKey: string): string | undefined {
    const inputs = [...this.#unsaved.values()]
    return inputs.find((input) => input.audioBlob && recoveryKeyOf(input) === recoveryKey)?.meetingSessionId
  }

  /** Takes up every unfinished save of the signed-in user that no window is running. */
  async recoverPendingSaves(): Promise<void> {
    const rows = await desktop.saveQueue.getPending()
    // A meeting kept here must not wait behind a service that does not answer.
    const keptHere = rows.filter((row) => row.offline_json)
    for (const { id } of new Set([...keptHere, ...rows])) await this.#resume(id)
  }

  /** Tries one failed save again, unless this window is busy with one. */
  async runReconcilerTick(): Promise<void> {
    if (this.#runs.size > 0) return
    const rows = await desktop.saveQueue.getPending()
    const [row] = rows.filter(({ status, retry_count }) => status === 'failed' && retry_count < MAX_FINALIZE_ATTEMPTS)
    if (!row) return
    saveBreadcrumb('reconciler: re-fire', { id: row.id, retryCount: row.retry_count })
    await this.#resume(row.id)
  }

  /** After `enhance-failed`. The outcome comes as events, like the first time. */
  async retryEnhance(sessionId: string): Promise<void> {
    await this.#runs.get(sessionId)?.ended
    if (this.#runs.has(sessionId)) return
    const readInput = async () => {
      const row = await desktop.saveQueue.get(sessionId)
      return row && rowToInput(row)
    }
    await this.#start(sessionId, readInput, async (context) => {
      const row = await desktop.saveQueue.get(sessionId)
      const saved = row && savedIdsOf(row)
      if (saved) await writeNotes(context, saved.transcriptId)
    }).ended
  }

  /** Writes other notes for a saved meeting, with the model of its save. The caller stores them. */
  async enhanceAgain(
    sessionId: string,
    changes: Partial<Pick<SavePipelineInput, 'templateId' | 'modelId' | 'notes'>>,
  ): Promise<EnhanceResult> {
    const { row, transcriptId } = await requireSaved(sessionId)
    const { signal } = new AbortController()
    return enhanceNotes({ ...rowToInput(row), ...changes }, transcriptId, signal, { isRequested: true })
  }

  /** Stores the text as the enhanced notes and ends the save, so that no later start writes over the person's choice. */
  async completeWithNotes(sessionId: string, markdown: string): Promise<void> {
    const { row, transcriptId } = await requireSaved(sessionId)
    // Should storing fail, recovery stores this text and asks no model.
    if (row.status !== 'complete') await updateRow(sessionId, { status: 'enhancing', enhanced_markdown: markdown })
    await saveEnhancedNotes(sessionId, transcriptId, markdown, {}, '')
    await markCompleted(sessionId, { enhancedMarkdown: markdown })
  }

  /** Forgets a save that the person discarded, and cancels its job on the language model. */
  async abortSession(sessionId: string): Promise<void> {
    this.#runs.get(sessionId)?.controller.abort()
    await deleteRow(sessionId)
    if (!this.#unsaved.delete(sessionId)) return
    // Whoever still shows its failure would go on offering another try.
    saveEvents.emit('save-event', { type: 'upload-failed', sessionId, error: AUDIO_DEMOTED_DISCARD, retryCount: 0 })
  }

  forgetUnsaved(): void {
    this.#unsaved.clear()
  }

  async #resume(id: string): Promise<void> {
    if (this.#runs.has(id) || (await isLockHeld(lockOf(id))) || this.#runs.has(id)) return
    const run = this.#start(id, async () => {
      const row = await desktop.saveQueue.get(id)
      return row && (await prepareAutomaticResume(row)) ? inputOfRow(row) : null
    })
    await run.firstPhase
  }

  /** One window at a time runs a save. `readInput` is called inside that lock, and null means nothing to do. */
  #start(
    id: string,
    readInput: () => Promise<SavePipelineInput | null>,
    work?: (context: SaveContext) => Promise<void>,
  ) {
    const controller = new AbortController()
    const { promise: firstPhase, resolve: endFirstPhase } = deferred()
    const ended = withLock(lockOf(id), async () => {
      const input = await readInput()
      if (!input) return
      run.hasStarted = true
      await this.#track(input, controller.signal, work ?? ((context) => this.#save(context, endFirstPhase)))
    })
      .catch((error: unknown) => {
        if (!controller.signal.aborted) console.error(`${LOG_TAG} the save of ${id} stopped:`, error)
      })
      .finally(() => {
        this.#runs.delete(id)
        if (run.hasStarted) saveEvents.emit('save-event', { type: 'pipeline-complete', sessionId: id })
        endFirstPhase()
      })
    const run: Run = { controller, hasStarted: false, firstPhase, ended }
    this.#runs.set(id, run)
    return run
  }

  /** Shows the save as running to every window, so that recovery does not offer its sound meanwhile. */
  async #track(input: SavePipelineInput, signal: AbortSignal, work: (context: SaveContext) => Promise<void>) {
    const { meetingSessionId: sessionId, title } = input
    let phase: 'done' | 'failed' = 'done'
    const emit = (event: SaveEventBody) => {
      if (event.type === 'upload-failed') phase = 'failed'
      // Also when there was nothing to save: another try would end the same way.
      if (event.type === 'upload-complete') this.#unsaved.delete(sessionId)
      saveEvents.emit('save-event', { ...event, sessionId })
    }
    markSaveRunning(sessionId, [recoveryKeyOf(input)], title)
    try {
      await work({ input, emit, signal })
    } finally {
      unregisterCurrentSession(recoveryKeyOf(input))
      markSaveFinished(sessionId, phase)
    }
  }

  async #save(given: SaveContext, endFirstPhase: () => void): Promise<void> {
    const id = given.input.meetingSessionId
    this.#unsaved.set(id, given.input)
    const opened = await open(given)
    if (!opened) return
    const { context, row } = opened

    const earlier = savedIdsOf(row)
    const saved = earlier ?? (await saveRecording(context, row))
    if (!saved) return
    endFirstPhase()
    if (earlier) {
      context.emit({ type: 'upload-complete', ...earlier })
      if (row.status !== 'complete') await resumeAfterUpload(context, row, earlier)
    } else if (context.input.skipEnhance || hasNoWordsHere(context.input)) await markCompleted(id)
    else await writeNotes(context, saved.transcriptId)
  }
}

export const meetingSaveService = new MeetingSaveService()

onSignOutCleanup(() => meetingSaveService.forgetUnsaved())

/** A meeting that was saved for what the person wrote: nobody expects more notes. The cloud may still find words. */
function hasNoWordsHere({ isOfflineMode, transcriptText }: SavePipelineInput): boolean {
  return isOfflineMode === true && !transcriptText.trim()
}

function lockOf(sessionId: string): string {
  return `meeting-save:${sessionId}`
}

/** The save goes on with what its row holds, which after an earlier try may be more than the input has. */
async function open(given: SaveContext) {
  try {
    const row = await openRow(await withPlace(given.input))
    const { audioBlob, hasOnlyNotes, endedAt = await findEnd(given.input) } = given.input
    return { row, context: { ...given, input: { ...rowToInput(row), audioBlob, hasOnlyNotes, endedAt } } }
  } catch (error) {
    await transitionToFailed(given, MAX_FINALIZE_ATTEMPTS, errorMessage(error), 'row')
    return null
  }
}

/** After a restart. A recording is dated by its end, however long its save had to wait. */
async function findEnd({ meetingSessionId }: SavePipelineInput): Promise<Milliseconds | undefined> {
  const isUnknown = logFailure(`${LOG_TAG} the meeting is dated by its save:`)
  return (await desktop.meeting.findEnd(meetingSessionId).catch(isUnknown)) ?? undefined
}

async function requireSaved(sessionId: string) {
  const row = await desktop.saveQueue.get(sessionId)
  const ids = row && savedIdsOf(row)
  if (!row || !ids) throw new Error(`The meeting ${sessionId} is not saved`)
  return { row, ...ids }
}
