/** A discard first only pauses and marks the meeting. It is deleted when the time for Undo has run out. */

import { desktop, logFailure } from '@renderer/lib/desktop'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { offlineRecordingManager } from '@renderer/lib/live/device/manager'
import { pushRecordingStateToMain } from '@renderer/lib/live/main-state'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import {
  cancelLiveDiscard,
  flushPendingLiveDiscards,
  forgetDiscardedSession,
  performLiveSessionDiscard,
  UNDO_MARGIN_MS,
} from '@renderer/lib/upload/live-discard'
import { closeMeetingRow } from '@renderer/meeting/state/close-meeting-row'
import {
  clearUserConfirmedDiscard,
  discardArtifactIds,
  markDiscardUserConfirmed,
  resolveHardDeleteDiscard,
} from '@renderer/meeting/state/discard-gate'
import { clearDiscardSignal, markSessionDiscarded } from '@renderer/meeting/state/discard-signal'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingRecorder } from '@renderer/meeting/state/state-handler'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { markCaptureEnded, setMeetingPaused } from './capture-control'
import { isCurrentMeeting, useMeetingSession } from './session-store'
import { handleStopAndEnhance } from './stop-meeting'

interface DiscardSnapshot {
  sessionId: string
  /** The id of the sound's backups. */
  streamingSessionId: string | null
  /** Null for a meeting kept on this computer, of which the cloud knows nothing. */
  cloudSessionId: string | null
  startedAt: Milliseconds
  wasRecording: boolean
  /** Resolves once the marks are stored. */
  wavBackupPath: Promise<string | null>
}

/** Undo, the delete and the closing window each take it, so only the first of them acts. */
let pending: DiscardSnapshot | null = null

export function startDiscard(): void {
  const { meetingSessionId: sessionId, streamingSessionId, isOfflineMode, status } = useMeetingStore.getState()
  const { stoppedAt, isDiscarding } = useMeetingSession.getState()
  if (!sessionId || !isLiveMeetingStatus(status) || stoppedAt !== null || isDiscarding) return

  const cloudSessionId = isOfflineMode ? null : streamingSessionId
  setMeetingPaused(true)
  markSessionDiscarded(sessionId)
  markDiscardUserConfirmed(sessionId)
  pending = {
    sessionId,
    streamingSessionId,
    cloudSessionId,
    startedAt: performance.now(),
    wasRecording: status === 'recording',
    wavBackupPath: storeMarks(cloudSessionId),
  }
  useMeetingSession.setState({ isDiscarding: true, question: null })
}

/** The notes need no restoring: nothing has touched them. */
export async function undoDiscard(): Promise<void> {
  const snapshot = takePending()
  if (!snapshot) return
  const { sessionId, cloudSessionId, wasRecording, startedAt } = snapshot
  clearDiscardSignal(sessionId)
  clearUserConfirmedDiscard(sessionId)
  if (wasRecording) setMeetingPaused(false)

  const wavPath = await snapshot.wavBackupPath
  if (cloudSessionId) await cancelLiveDiscard(cloudSessionId).catch(logFailure('[Meeting] cancelLiveDiscard failed:'))
  if (wavPath)
    await desktop.audio.clearDiscardPending(wavPath).catch(logFailure('[Meeting] clearDiscardPending failed:'))
  recordingBreadcrumb('exit_discard_undone', { elapsedMs: Math.round(performance.now() - startedAt) })
  useMeetingSession.setState({ isDiscarding: false })
  // A capture that ended by itself meanwhile has not been saved yet.
  if (getMeetingRecorder().getState().status === 'error') await handleStopAndEnhance()
}

export async function hardDeleteDiscard(): Promise<void> {
  if (!resolveHardDeleteDiscard('undo-timer', pending?.sessionId ?? null).allowed) return
  const snapshot = takePending()
  if (!snapshot) return
  const { sessionId } = snapshot
  const { streamingSessionId, cloudSessionId } = await dropCapture(snapshot)

  for (const id of discardArtifactIds(sessionId, streamingSessionId)) await forgetDiscardedSession(id)
  await desktop.meeting.discard(sessionId).catch(logFailure('[Meeting] meeting:discard failed:'))
  leaveMeeting(sessionId)
  if (cloudSessionId) await performLiveSessionDiscard(cloudSessionId)
}

/** For a window that goes away while Undo is offered: the capture ends, and recovery offers its sound again. */
export async function preserveDiscard(): Promise<void> {
  const snapshot = takePending()
  if (!snapshot) return
  const { sessionId } = snapshot
  console.warn(
    '[Meeting] Unmounted during the discard Undo window - PRESERVING session',
    sessionId,
    '(recoverable; no rows, WAV or backups deleted)',
  )
  recordingBreadcrumb('unmount-during-undo-window-preserved', { sessionId }, 'warning')
  clearDiscardSignal(sessionId)
  setTimeout(flushPendingLiveDiscards, UNDO_MARGIN_MS + SECOND)
  await dropCapture(snapshot)
  closeMeetingRow(sessionId)
  leaveMeeting(sessionId)
}

function takePending(): DiscardSnapshot | null {
  const snapshot = pending
  pending = null
  return snapshot
}

/** Returns the path of the marked WAV. The WAV goes first: a recorded discard deletes an unmarked one after a crash. */
async function storeMarks(cloudSessionId: string | null): Promise<string | null> {
  const logged = logFailure('[Meeting] could not mark the discard:')
  const backup = await desktop.audio.getBackupStatus().catch(logged)
  const wavPath = backup?.isOpen ? backup.filePath : null
  if (wavPath) await desktop.audio.markDiscardPending(wavPath).catch(logged)
  if (cloudSessionId) await desktop.liveDiscard.record(cloudSessionId).catch(logged)
  return wavPath
}

/** Releases the devices and closes the WAV, without saving. A start that was under way has its ids only now. */
async function dropCapture(snapshot: DiscardSnapshot) {
  await snapshot.wavBackupPath
  const { isOfflineMode } = useMeetingStore.getState()
  const stopping: Promise<unknown> = isOfflineMode ? offlineRecordingManager.stop() : recordingManager.discard()
  await stopping.catch(logFailure('[Meeting] could not stop the discarded capture:'))
  const streamingSessionId = snapshot.streamingSessionId ?? useMeetingStore.getState().streamingSessionId
  return { streamingSessionId, cloudSessionId: isOfflineMode ? null : streamingSessionId }
}

function leaveMeeting(sessionId: string): void {
  clearUserConfirmedDiscard(sessionId)
  pushRecordingStateToMain({ kind: 'none', endedSessionId: sessionId })
  markCaptureEnded()
  if (isCurrentMeeting(sessionId)) useMeetingStore.getState().reset()
}
