import { meetingRecovery } from '@bridge/namespaces/meeting'
import { meetingVideo } from '@bridge/namespaces/offline/queue'
import { recorder } from '@bridge/namespaces/recorder'
import { recording } from '@bridge/namespaces/recording'
import { type SaveQueueRow, saveQueue } from '@bridge/namespaces/save-queue'
import { transcript } from '@bridge/namespaces/transcript'
import { offlineRecordingManager } from '@renderer/lib/live/device/manager'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { markSessionDiscarded } from '@renderer/meeting/state/discard-signal'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { asStagingId } from '@shared/ids'
import { refusal } from '@shared/results'
import { SECOND } from '@shared/time/durations'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeScreenCapture, SCREEN } from '@test/pages/fake-screen-capture'
import { constantStream } from '@test/pages/sound'
import { watchToasts } from '@test/pages/toasts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { joinRecoveredMeetingVideo, runMeetingVideoAttach } from './attach'
import { MeetingScreenCapture } from './capture'
import { claimMeetingVideo } from './claims'
import { meetingVideoLinkFor, putMeetingVideoLink } from './links'
import { useMeetingScreenLive } from './live-store'
import { handleMeetingVideoSaveEvent, settleMeetingVideoLinksAtLaunch } from './use-meeting-video-attach'

const ID = asStagingId('talk')
const SAVED = {
  type: 'upload-complete',
  sessionId: 'm1',
  transcriptId: 'local-staging:talk',
  mediaId: 'local:talk',
} as const
const ATTACHED = { ok: true as const, clientStagingId: ID, alreadyAttached: false, screenshotCount: 0, offsetSec: 0 }

/** A meeting that records here, with its sound open. */
function startMeeting() {
  localStorage.clear()
  const screen = fakeScreenCapture()
  fakeDesktop.handle(recording.getState, () => ({ kind: 'none' as const, isOwner: false, interrupted: null }))
  fakeDesktop.handle(meetingRecovery.saveLiveState, () => ({ saved: true as const }))
  fakeDesktop.handle(recorder.showBorder, () => ({ success: true as const }))
  fakeDesktop.handle(recorder.hideBorder, () => ({ success: true as const }))
  fakeDesktop.handle(recorder.discardRecording, () => ({ discarded: 'stored' as const }))
  fakeDesktop.handle(meetingVideo.attachMeetingVideo, () => ATTACHED)
  const sound = vi.spyOn(offlineRecordingManager, 'getSavedRecordingStream').mockReturnValue(constantStream(0.1))
  const capture = new MeetingScreenCapture()
  useMeetingStore.setState({ meetingSessionId: 'm1', status: 'recording', isOfflineMode: true, title: 'Budget' })
  onTestFinished(async () => {
    useMeetingStore.getState().reset()
    await capture.stop()
    sound.mockRestore()
  })
  return { ...screen, capture, sound }
}

const attached = () => fakeDesktop.callsOf(meetingVideo.attachMeetingVideo).flat()

test('the video waits for the meeting’s sound, follows its pauses and Stop, and joins its recording', async () => {
  const { capture, sound } = startMeeting()
  sound.mockReturnValue(null)
  const starting = capture.startBeside('m1', SCREEN)
  expect(await capture.startBeside('m1', SCREEN)).toBe(false)
  sound.mockReturnValue(constantStream(0.1))
  const soundCameAt = performance.now()
  useMeetingStore.setState({ duration: 2 })
  expect(await starting).toBe(true)
  expect(useMeetingScreenLive.getState()).toMatchObject({ live: 'm1', startingFor: null })
  expect(fakeDesktop.callsOf(meetingRecovery.saveLiveState)).toEqual([['m1', { screenSessionId: 's1' }]])

  useMeetingStore.setState({ duration: 3 })
  const longestFilm = (performance.now() - soundCameAt) / SECOND
  useMeetingStore.getState().pauseMeeting()
  expect(useMeetingScreenLive.getState().isPaused).toBe(true)
  useMeetingStore.getState().resumeMeeting()
  expect(await capture.captureScreenshot()).toMatch(/^data:image\/png/)
  // The editor may have another recording open, whose screenshots these are.
  expect([useMeetingScreenLive.getState().screenshotCount, useScreenRecordingStore.getState().screenshots]).toEqual([
    1,
    [],
  ])

  useMeetingSession.setState({ stoppedAt: Date.now() })
  expect(await capture.captureScreenshot()).toBeNull()
  expect(await capture.shotRecorder.sampleChangeFrame()).toEqual({
    ok: false,
    transient: true,
    reason: 'not recording',
  })
  await Promise.all([capture.stop(), capture.stop()])
  expect(fakeDesktop.callsOf(recorder.convertToMp4)).toEqual([['s1']])
  expect(meetingVideoLinkFor('m1')).toMatchObject({ state: 'ready', screenSessionId: 's1', title: 'Budget' })

  expect(handleMeetingVideoSaveEvent({ ...SAVED, nothingSaved: 'EMPTY_AUDIO' })).toBe(false)
  expect(handleMeetingVideoSaveEvent(SAVED)).toBe(true)
  await Promise.all([runMeetingVideoAttach(), runMeetingVideoAttach()])
  const startsAtSec = expect.toSatisfy((second: number) => second <= 3 && second >= 3 - longestFilm)
  expect(attached()).toEqual([{ clientStagingId: 'talk', screenSessionId: 's1', startsAtSec }])
  expect(meetingVideoLinkFor('m1')?.localAttach).toBe('attached')
})

test('a window that closes ends only the video, and a discarded meeting takes its video along', async () => {
  const { capture, closeWindow } = startMeeting()
  const toasts = watchToasts()
  await capture.startBeside('m1', SCREEN)
  closeWindow()
  await expect.poll(() => meetingVideoLinkFor('m1')?.state).toBe('ready')
  expect(toasts()).toEqual([expect.stringMatching(/no longer being recorded.*The meeting goes on/)])
  expect(useMeetingStore.getState().status).toBe('recording')

  markSessionDiscarded('m1')
  useMeetingStore.getState().reset()
  await expect.poll(() => fakeDesktop.callsOf(recorder.discardRecording)).toEqual([['s1']])
  expect(meetingVideoLinkFor('m1')).toBeNull()
})

test.each(['opened', 'being opened'])('a start that fails when its screen is %s leaves no video', async (when) => {
  const { capture } = startMeeting()
  useMeetingStore.setState({ awaitingCapture: true })
  const opening = capture.startBeside('m1', SCREEN)
  if (when === 'opened') await opening
  useMeetingStore.getState().reset()
  expect(await opening).toBe(when === 'opened')
  await expect.poll(() => fakeDesktop.callsOf(recorder.discardRecording)).toEqual([['s1']])
  expect(meetingVideoLinkFor('m1')).toBeNull()
})

const LINK = {
  meetingSessionId: 'm1',
  screenSessionId: 's1',
  engine: 'local' as const,
  streamingSessionId: null,
  title: '',
  state: 'recording' as const,
  mediaId: null,
  transcriptId: null,
  createdAt: 1,
  updatedAt: 1,
}

test.each([
  { now: 'here', transcript_id: SAVED.transcriptId },
  { now: 'in the account', transcript_id: 't1' },
])('a video whose link has missed the save joins its recording, which is $now', async ({ transcript_id }) => {
  startMeeting()
  putMeetingVideoLink({ ...LINK, state: 'ready' })
  const row = { transcript_id: null, media_id: null } as SaveQueueRow
  fakeDesktop.handle(saveQueue.get, () => row)
  await runMeetingVideoAttach()
  expect(attached()).toEqual([])
  Object.assign(row, { transcript_id, media_id: SAVED.mediaId })
  await runMeetingVideoAttach()
  expect(attached()).toMatchObject([{ clientStagingId: 'talk', screenSessionId: 's1' }])
})

test('after a restart a video is taken as it is, unless a window still works on it, and waits for a busy recording', async () => {
  startMeeting()
  putMeetingVideoLink(LINK)
  const release = claimMeetingVideo('m1')
  await settleMeetingVideoLinksAtLaunch()
  expect(meetingVideoLinkFor('m1')?.state).toBe('recording')
  release()
  const settle = async () => {
    await settleMeetingVideoLinksAtLaunch()
    return meetingVideoLinkFor('m1')?.state
  }
  await expect.poll(settle).toBe('ready')

  const recovered = { meetingSessionId: 'm1', clientStagingId: ID, screenSessionId: 's1' }
  fakeDesktop.handle(meetingVideo.attachMeetingVideo, () => refusal('BUSY', 'still being finished'))
  expect(await joinRecoveredMeetingVideo(recovered)).toBe('pending')
  fakeDesktop.handle(meetingVideo.attachMeetingVideo, () => ATTACHED)
  expect(await joinRecoveredMeetingVideo(recovered)).toBe('attached')
  expect(await joinRecoveredMeetingVideo(recovered)).toBe('attached')
  expect(attached()).toHaveLength(2)

  // It went to the cloud meanwhile, and its video follows it there.
  const sent = { kind: 'staging' as const, transcriptId: 't1', stagingId: ID }
  fakeDesktop.handle(meetingVideo.attachMeetingVideo, () => refusal('NOT_FOUND', 'No local transcript found'))
  fakeDesktop.handle(transcript.resolveTranscriptId, () => sent)
  fakeDesktop.handle(recorder.getSession, () => null)
  const cloud = fakeCloud()
  await storeSession()
  cloud.answer(
    'GET /transcripts/t1',
    json({ transcript: { syncScope: 'text', mediaId: 'sound' } }),
    json({ transcript: { syncScope: 'everything', mediaId: 'sound' } }),
  )
  expect(await joinRecoveredMeetingVideo({ ...recovered, meetingSessionId: 'm4' })).toBe('skipped')
  expect(await joinRecoveredMeetingVideo({ ...recovered, meetingSessionId: 'm5' })).toBe('pending')
  expect(meetingVideoLinkFor('m5')).toMatchObject({ engine: 'cloud', transcriptId: 't1', mediaId: 'sound' })

  fakeDesktop.handle(meetingVideo.attachMeetingVideo, () => refusal('TRIMMED', 'was trimmed'))
  expect(await joinRecoveredMeetingVideo({ ...recovered, meetingSessionId: 'm2' })).toBe('skipped')
  expect(await joinRecoveredMeetingVideo({ ...recovered, meetingSessionId: 'm3', screenSessionId: null })).toBe('none')
  expect(await joinRecoveredMeetingVideo({ ...recovered, clientStagingId: asStagingId('../x') })).toBe('none')
})
