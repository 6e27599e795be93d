import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { playUrgentTone } from '@renderer/lib/audio/tones'
import { useT } from '@renderer/lib/i18n'
import { readIdleThresholds } from '@renderer/lib/live/cloud/capture/idle-watch'
import { idleDialogMinutes } from '@renderer/lib/live/idle-decision'
import { setMeetingPaused } from '@renderer/meeting/session/capture-control'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useEffect } from 'react'
import { windowWords } from '../words'

/**
 * A cloud meeting pauses itself when nobody speaks. From then on nothing is recorded, hence the tone, and the strip on
 * whatever page the person is.
 */
export function IdlePausedStrip() {
  const { t } = useT(windowWords)
  const hasPaused = useMeetingStore((meeting) => meeting.idleAutoPaused)
  const hearsNothing = useMeetingStore((meeting) => meeting.idleCause === 'no-sound')
  useEffect(() => void (hasPaused && playUrgentTone()), [hasPaused])
  if (!hasPaused) return null
  return (
    <NotificationBanner
      intent="warning"
      variant="strip"
      title={t('meetingIdlePaused', idleDialogMinutes(readIdleThresholds()))}
      body={hearsNothing && t('meetingIdleNoSound')}
      action={{ label: t('meetingControlsResume'), onClick: () => setMeetingPaused(false) }}
    />
  )
}
