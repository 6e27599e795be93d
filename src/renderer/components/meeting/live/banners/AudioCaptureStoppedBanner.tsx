/*
 * Tells that sound capture has stopped and offers a button that tries to take it up again. The
 * outer component decides whether the strip is mounted, and the inner one holds the state of the
 * attempt, so that state lives no longer than one stop.
 */
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import type { CaptureStoppedReason } from '@renderer/lib/live/capture-state'
import type { LiveRecorder } from '@renderer/lib/live/live-recorder'
import { useState } from 'react'
import { captureWords } from './words'

const REASON_KEYS = {
  'recorder-error': 'captureStoppedRecorderError',
  'context-suspended': 'captureStoppedContextSuspended',
  unknown: 'captureStoppedUnknown',
} as const

/**
 * The recorder is fetched through a function when the button is clicked, not when the strip is
 * drawn.
 */
interface StoppedCapture {
  reason?: CaptureStoppedReason
  getRecorder(): Pick<LiveRecorder, 'tryResumeAudioCapture'>
}

export function AudioCaptureStoppedBanner({ visible, ...capture }: StoppedCapture & { visible: boolean }) {
  // Unmounted between two stops, so that the second does not begin as a failed recovery.
  return visible && <StoppedStrip {...capture} />
}

function StoppedStrip({ reason = 'unknown', getRecorder }: StoppedCapture) {
  const { t } = useT(captureWords)
  const [recovery, setRecovery] = useState<'none' | 'running' | 'failed'>('none')

  async function recover() {
    setRecovery('running')
    // A rejected attempt becomes false, so the button leaves its loading state and the failure
    // text appears with the reason filled in.
    const hasResumed = await getRecorder()
      .tryResumeAudioCapture()
      .catch(() => false)
    // Success does not hide the strip by itself: it stays until the caller sets `visible` to
    // false.
    setRecovery(hasResumed ? 'none' : 'failed')
  }

  const explanation = t(REASON_KEYS[reason])
  const loading = recovery === 'running'
  return (
    <NotificationBanner
      intent="error"
      variant="strip"
      title={t('captureStoppedTitle')}
      body={recovery === 'failed' ? t('captureStoppedRecoveryFailed', { reason: explanation }) : explanation}
      action={{ label: t(loading ? 'captureStoppedRecovering' : 'captureStoppedRecover'), onClick: recover, loading }}
    />
  )
}
