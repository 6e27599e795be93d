/** The one way from a running meeting to its save. It needs no view. */

import { desktop, logFailure } from '@renderer/lib/desktop'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { offlineRecordingManager } from '@renderer/lib/live/device/manager'
import { finishBeforeQuit, pushRecordingStateToMain } from '@renderer/lib/live/main-state'
import { unregisterCurrentSession } from '@renderer/lib/recovery/current-sessions'
import { loadDesktopSettings } from '@renderer/lib/settings'
import { useAfterStopStore } from '@renderer/meeting/after-stop/store'
import { saveEvents } from '@renderer/meeting/save/events'
import type { SavePipelineInput } from '@renderer/meeting/save/input'
import { describeFailedSave } from '@renderer/meeting/save/outcome'
import { meetingSaveService } from '@renderer/meeting/save/service'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { takeUnwrittenMarks } from '@renderer/meeting/state/moments'
import { addToClosedNotes, awaitPictures, hasTypedNotes } from '@renderer/meeting/state/notes'
import { deferred } from '@shared/deferred'
import { errorMessage } from '@shared/errors'
import { writeNotesMarkdown } from '@shared/notes/markdown'
import { markCaptureEnded } from './capture-control'
import { endWithNothingRecorded, followSave } from './follow-save'
import { buildSaveInput } from './save-input'
import { isCurrentMeeting, useMeetingSession } from './session-store'

/** Resolves when the recording is saved or has failed. Never rejects, and a second call does nothing. */
export async function handleStopAndEnhance({ skipEnhance = false } = {}): Promise<void> {
  const { meetingSessionId, status, streamingSessionId } = useMeetingStore.getState()
  const { stoppedAt, isDiscarding } = useMeetingSession.getState()
  if (!meetingSessionId || !isLiveMeetingStatus(status) || stoppedAt !== null || isDiscarding) return

  useMeetingSession.setState({ stoppedAt: Date.now(), question: null })
  pushRecordingStateToMain({ kind: 'none', endedSessionId: meetingSessionId })
  const endHold = holdQuitUntilStored(meetingSessionId)
  try {
    await stopAndSave(meetingSessionId, skipEnhance)
  } catch (error) {
    console.error('[Meeting] Stop & Enhance failed:', error)
    // From here on recovery offers the WAV.
    unregisterCurrentSession(streamingSessionId ?? '')
    if (!isCurrentMeeting(meetingSessionId)) return
    writeMarksWithoutEditor()
    useMeetingStore.getState().stopMeeting()
    useMeetingStore.getState().setError(describeFailedSave(errorMessage(error)))
  } finally {
    endHold()
  }
}

/** Whoever quits right after Stop would have to recover the meeting. Once its save is stored, the next start goes on with it. */
function holdQuitUntilStored(meetingSessionId: string): () => void {
  const stored = deferred<void>()
  const stopFollowing = saveEvents.on('save-event', ({ type, sessionId }) => {
    if (type === 'upload-start' && sessionId === meetingSessionId) stored.resolve()
  })
  const forgetTask = finishBeforeQuit(() => stored.promise)
  return () => {
    stopFollowing()
    forgetTask()
    stored.resolve()
  }
}

export function handleStopAndSave(): Promise<void> {
  return handleStopAndEnhance({ skipEnhance: true })
}

async function stopAndSave(meetingSessionId: string, skipEnhance: boolean): Promise<void> {
  const [sound] = await Promise.all([stopRecorder(), loadDesktopSettings(), awaitPictures()]).finally(markCaptureEnded)
  // A start that failed meanwhile has taken the meeting away.
  if (!isCurrentMeeting(meetingSessionId)) return

  // Only now, because the last words and speaker labels arrive while the recorder stops.
  if (sound) writeMarksWithoutEditor()
  const endedAt = useMeetingSession.getState().stoppedAt ?? undefined
  const input = { ...buildSaveInput(meetingSessionId, skipEnhance), endedAt, ...sound }
  const { stopMeeting, duration, isOfflineMode } = useMeetingStore.getState()
  const hasNotesLeft = !sound && hasTypedNotes()
  if (hasNotesLeft) await keepNotesForNextMeeting(input)
  stopMeeting()
  if (!sound) return endWithNothingRecorded({ hasNotesLeft })

  useAfterStopStore.getState().begin({
    meetingSessionId,
    engine: isOfflineMode ? 'local' : 'cloud',
    title: input.title,
    durationSec: duration,
    stoppedAt: endedAt,
  })
  followSave(meetingSessionId)
  await meetingSaveService.startPipeline(input)
}

/** Who marks moments on the floating card and stops there too never sees the editor that would write them. */
function writeMarksWithoutEditor(): void {
  addToClosedNotes(writeNotesMarkdown({ type: 'doc', content: takeUnwrittenMarks() }))
}

/** As after a start that failed. The row keeps the first of its ends. */
async function keepNotesForNextMeeting({ meetingSessionId, notes }: SavePipelineInput): Promise<void> {
  const ignore = logFailure('[Meeting] The notes are not offered again:')
  await desktop.notes.save(meetingSessionId, notes).catch(ignore)
  await desktop.meeting.stop(meetingSessionId, 'failed').catch(ignore)
}

/** Null when there is nothing to save: the meeting has no sound, and in the cloud no notes either. */
async function stopRecorder(): Promise<Partial<SavePipelineInput> | null> {
  if (!useMeetingStore.getState().isOfflineMode) {
    const audioBlob = await recordingManager.stopAndGetBlob()
    if (audioBlob || useMeetingStore.getState().duration > 0) return { audioBlob }
    return hasTypedNotes() ? { hasOnlyNotes: true, skipEnhance: true } : null
  }
  const result = await offlineRecordingManager.stop()
  // Devices can open and then never make a sound.
  if (!result?.durationSec) return null
  return {
    audioBlob: result.audioBlob,
    offlineSessionId: result.sessionId,
    offlineDurationSec: result.durationSec,
    offlineLanguage: result.language,
    offlineSttModelId: result.sttModelId,
  }
}
