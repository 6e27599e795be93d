import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { readIdleThresholds } from '@renderer/lib/live/cloud/capture/idle-watch'
import { idleDialogMinutes } from '@renderer/lib/live/idle-decision'
import { useDesktopSetting } from '@renderer/lib/settings'
import { type AutoEndWatch, watchAutoEnd } from '@renderer/meeting/session/auto-end'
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

function IdleBanner() {
  const { t } = useT(windowWords)
  const pausesSoon = useMeetingStore((meeting) => meeting.idleWarning)
  const hearsNothing = useMeetingStore((meeting) => meeting.idleCause === 'no-sound')
  if (!pausesSoon) return null
  return (
    <NotificationBanner
      intent="info"
      title={t('meetingIdleWarning', idleDialogMinutes(readIdleThresholds()))}
      body={hearsNothing && t('meetingIdleNoSound')}
    />
  )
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
