/** What the Stop menu, its shortcuts and the questions after them do. */

import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { type ExitChoice, resolveExitAction } from '@renderer/meeting/state/exit'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingNotes } from '@renderer/meeting/state/notes'
import { type Seconds, toMilliseconds } from '@shared/time/durations'
import { type ExitOrigin, useMeetingSession } from './session-store'
import { handleStopAndEnhance, handleStopAndSave } from './stop-meeting'

const SHORT_ENHANCEMENT_SECONDS: Seconds = 30

interface ExitOptions {
  from?: ExitOrigin
  /** The Record page has one Stop, which asks nothing. */
  isSingleStop?: boolean
  /** Only in the notes panel's window. In the main window, the recording's own page has Delete. */
  canDiscard?: boolean
}

export function handleStopMenuSelect(
  choice: ExitChoice,
  { from = 'pill', isSingleStop, canDiscard }: ExitOptions = {},
): void {
  const { stoppedAt, isDiscarding } = useMeetingSession.getState()
  const { action, reason } = resolveExitAction(stoppedAt !== null || isDiscarding, choice)
  const { duration } = useMeetingStore.getState()

  if (action === 'ignore') {
    console.info('[Meeting] Exit choice ignored:', choice, 'reason:', reason)
  } else if (action === 'confirm-discard') {
    if (canDiscard) useMeetingSession.setState({ question: { kind: 'discard', from } })
    else console.warn('[Meeting] Discard is not part of Stop in the main window; Delete is on the recording page')
  } else if (isSingleStop || action === 'stop-save') {
    trackExit('exit_stop_save', from)
    void (isSingleStop ? handleStopAndEnhance() : handleStopAndSave())
  } else if (duration > 0 && duration < SHORT_ENHANCEMENT_SECONDS) {
    useMeetingSession.setState({ question: { kind: 'short-recording', from } })
  } else {
    confirmStopAndEnhance(from)
  }
}

export function confirmStopAndEnhance(from: ExitOrigin): void {
  trackExit('exit_stop_enhance', from)
  void handleStopAndEnhance()
}

/** A breadcrumb and no usage event, so that nothing of a meeting kept on this computer is sent. */
function trackExit(name: string, from: ExitOrigin): void {
  const durationMs = toMilliseconds(useMeetingStore.getState().duration)
  recordingBreadcrumb(name, { durationMs, hadNotes: getMeetingNotes().trim() !== '', from })
}
