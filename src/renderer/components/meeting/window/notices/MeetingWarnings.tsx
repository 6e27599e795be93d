import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { playUrgentTone } from '@renderer/lib/audio/tones'
import { useT } from '@renderer/lib/i18n'
import { readIdleThresholds } from '@renderer/lib/live/cloud/capture/idle-watch'
import { idleDialogMinutes } from '@renderer/lib/live/idle-decision'
import { useDesktopSetting } from '@renderer/lib/settings'
import { type AutoEndWatch, watchAutoEnd } from '@renderer/meeting/session/auto-end'
import { setMeetingPaused } from '@renderer/meeting/session/capture-control'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useEffect, useRef, useState } from 'react'
import { LiveWarningGroup } from '../../live/warnings/LiveWarningGroup'
import { windowWords } from '../words'
import { AudioSilenceBanner } from './AudioSilenceBanner'
import { CallMicOffer } from './CallMicOffer'

export function MeetingWarnings() {
  return (
    <>
      <LiveWarningGroup kind="sound">
        <AudioSilenceBanner />
      </LiveWarningGroup>
      <CallMicOffer />
      <IdleBanner />
      <CallClosedBanner />
    </>
  )
}

/** A cloud meeting pauses itself when nobody speaks. From then on nothing is recorded, hence the tone. */
function IdleBanner() {
  const { t } = useT(windowWords)
  const pausesSoon = useMeetingStore((meeting) => meeting.idleWarning)
  const hasPaused = useMeetingStore((meeting) => meeting.idleAutoPaused)
  const hearsNothing = useMeetingStore((meeting) => meeting.idleCause === 'no-sound')
  useEffect(() => void (hasPaused && playUrgentTone()), [hasPaused])

  const minutes = idleDialogMinutes(readIdleThresholds())
  const body = hearsNothing && t('meetingIdleNoSound')
  if (!hasPaused)
    return pausesSoon && <NotificationBanner intent="info" title={t('meetingIdleWarning', minutes)} body={body} />
  const resume = { label: t('meetingControlsResume'), onClick: () => setMeetingPaused(false) }
  return <NotificationBanner intent="warning" title={t('meetingIdlePaused', minutes)} body={body} action={resume} />
}

function CallClosedBanner() {
  const { t } = useT(windowWords)
  const isOn = useDesktopSetting('meeting_auto_end') !== 'false'
  const [hasCallEnded, setHasCallEnded] = useState(false)
  const watch = useRef<AutoEndWatch>(null)

  useEffect(() => {
    if (!isOn) return
    watch.current = watchAutoEnd(setHasCallEnded)
    return watch.current.stop
  }, [isOn])

  if (!isOn || !hasCallEnded) return null
  const snooze = { label: t('exitKeepRecording'), onClick: () => watch.current?.snooze() }
  return <NotificationBanner intent="warning" title={t('meetingAppCallClosed')} action={snooze} />
}
