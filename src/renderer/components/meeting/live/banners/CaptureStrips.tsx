/*
 * Runs the capture watches of a meeting and stacks the strips that tell of lost or paused sound.
 * The session's state decides first: a discard in progress shows only its undo toast, and a
 * stopped session shows nothing. The effects of `CaptureStrips` itself stand above those returns,
 * so they stay mounted in both cases, while the sound watch belongs to `MeetingCaptureBar` and
 * goes with it.
 */
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { desktop } from '@renderer/lib/desktop'
import { useToldOutside } from '@renderer/lib/notify/outside'
import { watchMacSystemAudio } from '@renderer/meeting/capture/mac-system-audio-watch'
import { watchSilence } from '@renderer/meeting/capture/silence-watch'
import { meetingSoundWarningText, useMeetingSoundStore, watchMeetingSound } from '@renderer/meeting/capture/sound-watch'
import { setMeetingPaused } from '@renderer/meeting/session/capture-control'
import { preserveDiscard } from '@renderer/meeting/session/discard'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { useMeetingPageCount } from '@renderer/meeting/state/meeting-page'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingRecorder } from '@renderer/meeting/state/state-handler'
import { useEffect } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { DiscardUndoToast } from '../../window/exit/DiscardUndoToast'
import { ForgottenStrips } from '../../window/notices/ForgottenStrips'
import { PausedStrip } from '../../window/notices/PausedStrip'
import { AudioCaptureStoppedBanner } from './AudioCaptureStoppedBanner'
import { LostSourceBanners } from './CaptureBanners'

/**
 * For the top of the window: nothing is recorded, or sound is being lost. What the meeting's own page warns of is watched
 * here too, because it counts on every page.
 */
export default function CaptureStrips() {
  const meetingSessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  const visible = useMeetingStore((meeting) => meeting.audioCaptureStopped)
  const reason = useMeetingStore((meeting) => meeting.audioCaptureStoppedReason)
  // The selector builds a new object at each call. `useShallow` hands back the earlier one while
  // its fields are equal, so other changes in the meeting cause no render through it.
  const pause = useMeetingStore(
    useShallow(({ idleAutoPaused, idleCause, audioSourceDegradedReason, pauseEndsAt }) => ({
      idleAutoPaused,
      idleCause,
      audioSourceDegradedReason,
      pauseEndsAt,
    })),
  )
  const hasSystem = useMeetingStore((meeting) => meeting.source === 'both')
  useEffect(watchSilence, [])
  // The effect itself does nothing; the call is its cleanup, so it runs when the strips are
  // unmounted.
  useEffect(() => () => void preserveDiscard(), [])
  // Runs again when `hasSystem` changes, and returns undefined, which means no cleanup, where
  // there is nothing to watch.
  useEffect(() => (desktop.platform === 'darwin' && hasSystem ? watchMacSystemAudio() : undefined), [hasSystem])
  // A capture that is being stopped or discarded must not be taken up again.
  const isStopped = useMeetingSession((session) => session.stoppedAt !== null)
  const isDiscarding = useMeetingSession((session) => session.isDiscarding)
  // While a meeting page is counted, the lost source strips are left out, so that they do not
  // repeat what the page itself warns of.
  const isPageShown = useMeetingPageCount((count) => count > 0)
  if (isDiscarding) return <DiscardUndoToast />
  if (isStopped) return null
  return (
    <>
      <AudioCaptureStoppedBanner visible={visible} reason={reason} getRecorder={getMeetingRecorder} />
      {!isPageShown && <LostSourceBanners variant="strip" />}
      <PausedStrip capture={pause} onResume={() => setMeetingPaused(false)} />
      <ForgottenStrips />
      {meetingSessionId && <MeetingCaptureBar meetingSessionId={meetingSessionId} />}
    </>
  )
}

/** One line above a running meeting, about sound that its recording has lost. Nothing on it changes the meeting. */
function MeetingCaptureBar({ meetingSessionId }: { meetingSessionId: string }) {
  // An event of another session reads as null, so one left in the store by an earlier meeting is
  // not shown in this one.
  const event = useMeetingSoundStore((sound) => (sound.meetingSessionId === meetingSessionId ? sound.event : null))
  useEffect(() => watchMeetingSound(meetingSessionId), [meetingSessionId])
  const warning = event && meetingSoundWarningText(event)
  const isBack = event?.status === 'recovered'
  // A recovery appears on the strip but is not told outside.
  useToldOutside(warning && !isBack ? warning.text : null)
  if (!warning) return null

  // Only a recovered event can be dismissed, which clears it from the store. While the loss lasts,
  // the strip gets no `onDismiss`.
  const dismiss = isBack ? () => useMeetingSoundStore.setState({ event: null }) : undefined
  return <NotificationBanner variant="strip" intent={warning.severity} title={warning.text} onDismiss={dismiss} />
}
