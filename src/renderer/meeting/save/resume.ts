/** Takes a save up again where its row says that it stopped. */
import type { SaveQueueRow } from '@bridge/namespaces/save-queue'
import { desktop } from '@renderer/lib/desktop'
import { statusOf } from '@renderer/lib/errors/friendly'
import { isCurrentSession } from '@renderer/lib/recovery/current-sessions'
import { isLiveSessionDiscardedOnDevice } from '@renderer/lib/upload/discard-guard'
import type { FinalizeResult } from '@shared/cloud/finalize'
import { errorMessage } from '@shared/errors'
import { markEndAsUnheard, readBackedUpMeeting } from './backed-up-meeting'
import { recoveryKeyOf, type SavePipelineInput } from './input'
import { saveBreadcrumb, shortened } from './log'
import { readEnhancedNotes, resendNotes } from './notes-storage'
import { RECOVERY_ENHANCE_ERROR } from './outcome'
import { transitionToFailed, writeNotes } from './pipeline'
import { releaseSavedSound } from './release-backups'
import { rowToInput } from './row-input'
import { deleteRow, MAX_FINALIZE_ATTEMPTS, markCompleted, updateRow } from './rows'
import { onceConnected } from './save-to-cloud'
import type { SaveContext } from './saved-recording'

/** Whether the row may be run without the person's asking. It deletes the row of a discarded session. */
export async function prepareAutomaticResume(row: SaveQueueRow): Promise<boolean> {
  const { id, status, streaming_session_id: streamingId } = row
  if (streamingId && (await isLiveSessionDiscardedOnDevice(streamingId))) {
    await discardRow(id, streamingId)
    return false
  }
  if (status === 'complete' || (status === 'failed' && row.retry_count >= MAX_FINALIZE_ATTEMPTS)) return false
  // A long meeting has its row while it is still being recorded.
  const recording = await desktop.recording.getState()
  if (recording.meetingSessionId === id || isCurrentSession(streamingId ?? id)) return false
  return Boolean(streamingId || row.offline_json) || (await desktop.meeting.getLocalModeHint(id)) !== 'unknown'
}

/** The row of a long meeting that crashed before its Stop has no content, but its backups have. */
export async function inputOfRow(row: SaveQueueRow): Promise<SavePipelineInput> {
  const input = rowToInput(row)
  if (!row.transcript_json && !row.media_id) {
    Object.assign(input, await readBackedUpMeeting(row.id))
    if (input.streamingSessionId) await markEndAsUnheard(input.streamingSessionId, input.transcriptTurns)
  }
  return input.notes ? input : { ...input, notes: (await desktop.notes.load(row.id))?.raw_content ?? '' }
}

/** The last check before a first phase: one sign that a meeting stays here outweighs what its input says. */
export async function withPlace(input: SavePipelineInput): Promise<SavePipelineInput> {
  const isKeptHere = input.isOfflineMode || (await desktop.meeting.getLocalModeHint(input.meetingSessionId)) === 'local'
  if (!isKeptHere) return input
  return { ...input, isOfflineMode: true, offlineSessionId: recoveryKeyOf(input), streamingSessionId: null }
}

/** For a row whose recording is in the library. Nothing is uploaded again. */
export async function resumeAfterUpload(context: SaveContext, row: SaveQueueRow, ids: FinalizeResult): Promise<void> {
  await releaseSavedSound(recoveryKeyOf(context.input), { ...ids, hasAudio: row.audio_path !== null })
  await updateRow(row.id, { status: 'enhancing' })
  if (context.input.skipEnhance) return void (await markCompleted(row.id))

  const problem = await writeMissingNotes(context, row, ids.transcriptId).catch((error: unknown) => {
    context.signal.throwIfAborted()
    return errorMessage(error)
  })
  if (problem === null) return
  const retryCount = row.retry_count + 1
  saveBreadcrumb('recoverPendingSaves: enhance failed', { sessionId: row.id, retryCount, error: shortened(problem) })
  // The recording is safe, and must not be listed as one to recover for ever. Its page can have notes written.
  if (retryCount >= MAX_FINALIZE_ATTEMPTS) return void (await markCompleted(row.id))
  const reason = `${RECOVERY_ENHANCE_ERROR} (${row.status}): ${shortened(problem)}`
  await transitionToFailed(context, retryCount, reason, 'inflight')
}

/** Notes that the recording has got since, from the person or from a model, stay. */
async function writeMissingNotes(context: SaveContext, row: SaveQueueRow, transcriptId: string) {
  const sendAndRead = async () => {
    // The person may have edited them after their first save had failed.
    const { enhanced } = await resendNotes(transcriptId)
    return enhanced ?? readEnhancedNotes(transcriptId)
  }
  let existing: string | null
  try {
    existing = await onceConnected(sendAndRead, context.signal)
  } catch (error) {
    if (statusOf(error) !== 404) throw error
    // The recording was deleted.
    await markCompleted(row.id)
    return null
  }
  if (!existing) return writeNotes(context, transcriptId, row.enhanced_markdown)
  await markCompleted(row.id, { enhancedMarkdown: existing })
  context.emit({ type: 'enhance-complete', transcriptId, enhancedMarkdown: existing })
  return null
}

/** A WAV whose discard could still have been undone is offered again, to be kept on this computer. */
async function discardRow(id: string, streamingId: string): Promise<void> {
  await deleteRow(id)
  const wavs = await desktop.audio.scanOrphans()
  if (wavs.some((wav) => wav.sessionId === streamingId && wav.isDiscardPending)) return
  await desktop.audio.discardBySession(streamingId)
}
