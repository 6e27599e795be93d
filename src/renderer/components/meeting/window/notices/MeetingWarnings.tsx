import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { findCommunicationsMicOffer } from '@renderer/lib/audio/devices/communications-offer'
import type { AudioInputDevice } from '@renderer/lib/audio/devices/inputs'
import { cleanDeviceLabel } from '@renderer/lib/audio/devices/labels'
import { useMicChoice } from '@renderer/lib/audio/devices/use-mic-choice'
import { logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingRecorder } from '@renderer/meeting/state/state-handler'
import { Mic } from 'lucide-react'
import { useEffect, useState } from 'react'
import { create } from 'zustand'
import { windowWords } from '../words'
import { AudioSilenceBanner } from './AudioSilenceBanner'

export function MeetingWarnings() {
  return (
    <>
      <AudioSilenceBanner />
      <CallMicOffer />
    </>
  )
}

/** The device that was taken or turned down. That holds for the whole meeting, whatever page is opened meanwhile. */
const useAnsweredOffer = create<{ meetingSessionId: string | null; deviceId: string } | null>(() => null)

/** Offers the microphone that Windows uses for calls. Accepting it changes this meeting only. */
function CallMicOffer() {
  const { t } = useT(windowWords)
  const offer = useCallMicOffer()
  const meetingSessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  const answered = useAnsweredOffer()
  if (!offer || (offer.deviceId === answered?.deviceId && meetingSessionId === answered.meetingSessionId)) return null

  const name = cleanDeviceLabel(offer.label)
  const setAnswered = () => useAnsweredOffer.setState({ meetingSessionId, deviceId: offer.deviceId })
  const accept = async () => {
    setAnswered()
    const graph = getMeetingRecorder().getCaptureGraph()
    const result = await graph?.switchMicDevice(offer.deviceId)
    if (!result?.ok || graph?.micFellBack) notify('error', t('meetingCallMicFailed', { name }))
  }
  return (
    <NotificationBanner
      intent="info"
      icon={Mic}
      title={t('meetingCallMicOffer', { name })}
      action={{ label: t('meetingCallMicUse'), onClick: accept }}
      onDismiss={setAnswered}
    />
  )
}

function useCallMicOffer(): AudioInputDevice | null {
  const usingSystemDefault = useMicChoice().deviceId === undefined
  const liveMicLabel = useMeetingStore((meeting) => meeting.micDeviceLabel)
  const [devices, setDevices] = useState<MediaDeviceInfo[]>([])

  useEffect(() => {
    const { mediaDevices } = navigator
    const refresh = () => mediaDevices.enumerateDevices().then(setDevices, logFailure('[Meeting] devices not listed:'))
    void refresh()
    mediaDevices.addEventListener('devicechange', refresh)
    return () => mediaDevices.removeEventListener('devicechange', refresh)
  }, [])

  return liveMicLabel ? findCommunicationsMicOffer(devices, { usingSystemDefault, liveMicLabel }) : null
}
