import { useFocusAfter } from '@renderer/components/page/use-focus-after'
import { Button } from '@renderer/components/ui/Button'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { playUrgentTone } from '@renderer/lib/audio/tones'
import { formatDate } from '@renderer/lib/dates'
import { logFailure } from '@renderer/lib/desktop'
import { useT, withElementAfter } from '@renderer/lib/i18n'
import type { CaptureState } from '@renderer/lib/live/capture-state'
import { readIdleThresholds } from '@renderer/lib/live/cloud/capture/idle-watch'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { idleDialogMinutes } from '@renderer/lib/live/idle-decision'
import { useToldOutside } from '@renderer/lib/notify/outside'
import { joinSentences } from '@shared/text/sentences'
import { useEffect } from 'react'
import { windowWords } from '../words'

type Silence = Pick<CaptureState, 'idleCause' | 'audioSourceDegradedReason'>

/** A microphone that is gone has a notice of its own, and can't be muted. */
export function isMicPerhapsMuted({ idleCause, audioSourceDegradedReason: lost }: Silence): boolean {
  return idleCause === 'no-sound' && (!lost || lost === 'system-ended')
}

interface PausedStripProps {
  capture: Pick<CaptureState, 'idleAutoPaused' | 'pauseEndsAt'> & Silence
  onResume(): void
}

/**
 * A recording may pause itself: in the cloud when nobody speaks, anywhere at the person's limit. From then on nothing is
 * recorded, hence the tone. In the cloud a long pause also ends by itself, whoever began it, so it asks in time.
 */
export function PausedStrip({ capture, onResume }: PausedStripProps) {
  const { idleAutoPaused, pauseEndsAt } = capture
  const { t, locale } = useT(windowWords)
  useEffect(() => void (idleAutoPaused && playUrgentTone()), [idleAutoPaused])
  const reason =
    capture.idleCause === 'length'
      ? t('meetingLengthPaused')
      : t('meetingIdlePaused', idleDialogMinutes(readIdleThresholds()))
  const title = idleAutoPaused ? reason : null
  useToldOutside(title)
  if (!title && !pauseEndsAt) return null

  const cause = isMicPerhapsMuted(capture) && t('meetingIdleNoSound')
  const end = pauseEndsAt && t('meetingPauseEnds', { time: formatDate(pauseEndsAt, 'time', locale) })
  return (
    <NotificationBanner
      intent={title ? 'warning' : 'info'}
      variant="strip"
      title={title ?? t('meetingStillPaused')}
      body={end ? withElementAfter(joinSentences(cause, end), <KeepPausedButton />) : cause}
      action={{ label: t('meetingControlsResume'), onClick: onResume }}
    />
  )
}

function KeepPausedButton() {
  const { t } = useT(windowWords)
  useFocusAfter()
  const keep = () => recordingManager.keepPaused().catch(logFailure('[Recording] the pause was not prolonged:'))
  return (
    <Button variant="link" size="sm" onClick={keep}>
      {t('meetingKeepPaused')}
    </Button>
  )
}
