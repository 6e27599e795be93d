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
  /** The Record page has one Stop, which asks nothing and can't discard. */
  isSingleStop?: boolean
}

export function handleStopMenuSelect(choice: ExitChoice, { from = 'pill', isSingleStop }: ExitOptions = {}): void {
  const { stoppedAt, isDiscarding } = useMeetingSession.getState()
  const { action, reason } = resolveExitAction(stoppedAt !== null || isDiscarding, choice)
  const { duration } = useMeetingStore.getState()

  if (action === 'ignore') {
    console.info('[Meeting] Exit choice ignored:', choice, 'reason:', reason)
  } else if (action === 'confirm-discard') {
    if (!isSingleStop) useMeetingSession.setState({ question: { kind: 'discard', from } })
    else console.warn('[Meeting] Discard is not part of Stop on the Record page; Delete is on the recording page')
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
