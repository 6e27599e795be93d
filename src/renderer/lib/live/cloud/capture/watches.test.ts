/*
 * Drives whole cloud recordings through a rig with a fake clock, graph, cloud and desktop, and
 * checks the state that the manager publishes. `pass` moves time on by seconds; its second
 * argument sets the samples of the frames, and `null` holds the frames back. The tests cover
 * missing frames, frozen levels, stalled backups, idle and length limits, lost devices and
 * heartbeats. Exact seconds matter: many tests check one second before a limit and again at it.
 */
import { notifications } from '@bridge/namespaces/notifications'
import { powerMonitor } from '@bridge/namespaces/power-monitor'
import { recording } from '@bridge/namespaces/recording'
import { smartPause } from '@bridge/namespaces/smart-pause'
import type { WavStallReport } from '@bridge/namespaces/wav-backups'
import { useDesktopSettingsStore } from '@renderer/lib/settings'
import { cloudRecorder } from '@test/pages/cloud-recorder'
import { json } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, onTestFinished, test, vi } from 'vitest'

/**
 * Starts the recording as well. A test that has to change the rig before the start calls
 * `cloudRecorder` itself.
 */
async function recordingRig(...legs: Parameters<typeof cloudRecorder>) {
  const rig = await cloudRecorder(...legs)
  await rig.start()
  return rig
}

/** The fake clock moves by a millisecond for each look. */
const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 30_000, interval: 1 })

/**
 * The cast allows a partial report: with one append error, the number of pending appends is not
 * looked at.
 */
const reportStall = (sessionId: string) =>
  fakeDesktop.push(recording.onWavWriterStalled, { sessionId, appendErrorCount: 1 } as WavStallReport)

test('silence is sound: only frames that stay away raise the banner, and one of them takes it away', async () => {
  const rig = await recordingRig()
  // A minute of zero samples: the frames arrive, so no banner may come.
  await rig.pass(60, 0)
  await rig.pass(3, null)
  expect(rig.manager.getState()).toMatchObject({ audioCaptureStopped: false, pcmStallSec: 4, duration: 60 })
  // The fourth second without a frame is the one that raises the banner.
  await rig.pass(1, null)
  expect(rig.manager.getState()).toMatchObject({ audioCaptureStopped: true, audioCaptureStoppedReason: 'unknown' })
  // Reported while the sound is away, the stall is put off by 15 seconds, so the frame that
  // follows leaves neither a banner nor a soft warning.
  reportStall(rig.sessionId)
  await rig.pass(1)
  expect(rig.manager.getState()).toMatchObject({ audioCaptureStopped: false, localBackupStalled: false })
})

test('a capture ends by itself only when both the banner and the last frame are 30 s old', async () => {
  const rig = await recordingRig()

  rig.setContextState('suspended')
  await rig.pass(20, null)
  // One second of sound makes the last frame young again but leaves the banner, since the context
  // is still suspended.
  await rig.pass(1)
  // The banner is well over 30 seconds old by now, but the last frame is not, so the recording
  // goes on.
  await rig.pass(28, null)
  expect(rig.manager.getState()).toMatchObject({ status: 'recording', audioCaptureStoppedReason: 'context-suspended' })
  // One notification, although the capture has been stopped for many checks.
  expect(fakeDesktop.callsOf(notifications.show)).toHaveLength(1)

  await rig.pass(1, null)
  expect(rig.manager.getState()).toMatchObject({
    status: 'error',
    error: expect.stringContaining('Audio capture stopped'),
  })
  expect(rig.manager.hasUnclaimedCapture()).toBe(true)
  // The claim counts from the call, before the blob is ready.
  const blob = rig.manager.stopAndGetBlob()
  expect(rig.manager.hasUnclaimedCapture()).toBe(false)
  expect(await blob).not.toBeNull()
})

test('Recover takes the banner away only when the context runs again', async () => {
  const rig = await recordingRig()
  // `resume` succeeds here without changing the state, which shows that the answer rests on the
  // state of the context and not on the promise.
  const resume = vi.spyOn(rig.graph.context, 'resume').mockResolvedValue()
  rig.setContextState('suspended')
  await rig.pass(1, null)
  expect(await rig.manager.tryResumeAudioCapture()).toBe(false)
  expect(rig.manager.getState().audioCaptureStopped).toBe(true)

  resume.mockImplementation(async () => rig.setContextState('running'))
  expect(await rig.manager.tryResumeAudioCapture()).toBe(true)
  // Longer than the 30 seconds of the automatic stop, so a banner that had stayed would have had
  // time to end the recording.
  await rig.pass(40)
  expect(rig.manager.getState()).toMatchObject({ status: 'recording', audioCaptureStopped: false })
})

test('levels that stand still over silent frames raise the banner, and sound takes it away', async () => {
  const rig = await recordingRig()
  // The meter stands at 0.05 while the samples are zero, a mix that a working microphone does not
  // keep up.
  rig.graph.levels.microphone = 0.05
  await rig.pass(25, 0)
  expect(rig.manager.getState()).toMatchObject({ audioCaptureStopped: true, audioCaptureStoppedReason: 'unknown' })

  await rig.pass(1)
  expect(rig.manager.getState().audioCaptureStopped).toBe(false)
})

test('a stalled backup is a soft warning while the cloud gets the sound, and a banner when nothing does', async () => {
  const rig = await recordingRig()
  // The report of another session must change nothing.
  reportStall('another')
  expect(rig.manager.getState().localBackupStalled).toBe(false)
  reportStall(rig.sessionId)
  expect(rig.manager.getState()).toMatchObject({ localBackupStalled: true, audioCaptureStopped: false })

  // The sound reaches the cloud by the socket and by the upload. Both have to go before the banner
  // may come, so the recorder reads as inactive and the socket closes.
  const recorderState = vi.spyOn(MediaRecorder.prototype, 'state', 'get').mockReturnValue('inactive')
  // Restores the getter even when an expectation fails, as the prototype is shared with the other
  // tests.
  onTestFinished(() => recorderState.mockRestore())
  rig.socket.close()
  // Lets the check of the next second run, for nothing reports the closed socket to the stall
  // watch.
  await rig.pass(1)
  expect(rig.manager.getState()).toMatchObject({ audioCaptureStopped: true, audioCaptureStoppedReason: 'unknown' })

  // Recovery takes back both warnings at once, without waiting for a tick.
  fakeDesktop.push(recording.onWavWriterRecovered, { sessionId: rig.sessionId, stalledForMs: 16_000 })
  expect(rig.manager.getState()).toMatchObject({ localBackupStalled: false, audioCaptureStopped: false })
  recorderState.mockRestore()
})

test('a stall that is reported in a pause counts only 15 s after Resume', async () => {
  const rig = await recordingRig()
  rig.manager.pause()
  reportStall(rig.sessionId)
  // The minute in the pause does not count towards the 15 seconds, which begin at `resume`.
  await rig.pass(60)
  rig.manager.resume()
  await rig.pass(14)
  expect(rig.manager.getState()).toMatchObject({ localBackupStalled: false, audioCaptureStopped: false })

  await rig.pass(1)
  expect(rig.manager.getState().localBackupStalled).toBe(true)
})

test('a quiet room warns after ten minutes and pauses after fifteen, and Resume starts the count again', async () => {
  const rig = await recordingRig()
  // Samples of 3 are not digital silence, so the room counts as quiet and the capture as working.
  const passQuietly = (seconds: number) => rig.pass(seconds, 3)
  // With no setting stored the limit is 900 seconds and the warning is due at 600, so 599 is the
  // last second without it.
  await passQuietly(599)
  expect(rig.manager.getState().idleWarning).toBe(false)
  await passQuietly(1)
  expect(rig.manager.getState()).toMatchObject({ idleWarning: true, idleCause: 'quiet', silenceDurationSec: 600 })

  // 600 and 300 seconds make up the limit of 900.
  await passQuietly(300)
  expect(rig.manager.getState()).toMatchObject({ status: 'paused', idleAutoPaused: true })
  expect(fakeDesktop.callsOf(smartPause.start)).toMatchObject([[{ trigger: 'idle' }]])

  rig.manager.resume()
  await passQuietly(2)
  // The count starts again at Resume: 2 seconds, not 902.
  expect(rig.manager.getState()).toMatchObject({ status: 'recording', idleAutoPaused: false, silenceDurationSec: 2 })
})

test('a recording pauses at the length that the person allows, also while somebody speaks, and again after as long', async () => {
  // One minute is the greatest length here. The store is shared, so it is emptied again
  // afterwards.
  useDesktopSettingsStore.setState({ values: { recording_max_duration_min: '1' } })
  onTestFinished(() => useDesktopSettingsStore.setState({ values: {} }))
  const rig = await recordingRig()
  await rig.pass(59)
  expect(rig.manager.getState().status).toBe('recording')
  await rig.pass(1)
  expect(rig.manager.getState()).toMatchObject({ status: 'paused', idleAutoPaused: true, idleCause: 'length' })

  rig.manager.resume()
  // The next pause is due after another full minute, at 120 recorded seconds and not right after
  // Resume.
  await rig.pass(59)
  expect(rig.manager.getState()).toMatchObject({ status: 'recording', idleAutoPaused: false, idleCause: undefined })
  await rig.pass(1)
  expect(rig.manager.getState().status).toBe('paused')
})

test.each([
  { leg: 'microphone', reopen: 'switchMicDevice', audioSourceDegradedReason: 'mic-ended' },
  { leg: 'system', reopen: 'reacquireSystemLoopback', audioSourceDegradedReason: 'system-ended' },
] as const)('an unplugged $leg shows as degraded until another one opens', async (source) => {
  const { leg, reopen, audioSourceDegradedReason } = source
  const rig = await recordingRig(['microphone', 'system'])
  // Only the first attempt to reopen fails. That keeps the degraded state long enough to be seen,
  // and a later attempt ends it.
  vi.spyOn(rig.graph, reopen).mockResolvedValueOnce({ ok: false, reason: 'no device' })
  rig.graph.endSource(leg)
  await rig.pass(2)
  expect(rig.manager.getState()).toMatchObject({ audioSourceDegraded: true, audioSourceDegradedReason })

  await rig.pass(3)
  expect(rig.manager.getState()).toMatchObject({ status: 'recording', audioSourceDegraded: false })
})

test('a microphone that could not be opened at the start shows as gone until it opens', async () => {
  const rig = await cloudRecorder(['microphone', 'system'])
  // Set before the start, so the recording begins without a microphone track.
  rig.graph.tracks.microphone = null
  vi.spyOn(rig.graph, 'switchMicDevice').mockResolvedValueOnce({ ok: false, reason: 'in use' })
  await rig.start()
  expect(rig.manager.getState()).toMatchObject({ audioSourceDegraded: true, audioSourceDegradedReason: 'mic-ended' })

  await rig.pass(4)
  expect(rig.manager.getState()).toMatchObject({ status: 'recording', audioSourceDegraded: false })
})

test('the chosen microphone takes its place again while another one records', async () => {
  const rig = await recordingRig()
  await rig.pass(4)
  expect(rig.graph.micSwitches).toEqual([])
  rig.graph.micFellBack = true
  await rig.pass(4)
  // One switch within four seconds, and without the name of a device.
  expect(rig.graph.micSwitches).toEqual([undefined])
})

test('heartbeats go on through a pause, the beacon does not, and a stale stream is replaced', async () => {
  const rig = await recordingRig()
  // A body can be read once, so a clone is read and the request stays usable for the next look.
  const bodies = (action: string) =>
    Promise.all(rig.cloud.requestsOf(rig.route(action)).map((request) => request.clone().json()))
  rig.cloud.answer(rig.route('heartbeat'), json({ success: true, streamStale: true }))

  // 3277 of 32768 is about 0.1, the mean level that the beacon must report below.
  await rig.pass(5, 3277)
  await eventually(() => expect(rig.manager.getState().isReconnecting).toBe(true))
  await rig.pass(25, 3277)
  fakeDesktop.push(powerMonitor.subscribe, { event: 'lock-screen', at: 0 })
  rig.manager.pause()
  // Another 30 seconds, now paused: heartbeats must go on, while the single beacon comes from the
  // 30 seconds recorded before.
  await rig.pass(30)

  await eventually(async () => expect((await bodies('state-heartbeat')).length).toBeGreaterThanOrEqual(12))
  expect(await bodies('state-heartbeat')).toContainEqual({ status: 'paused', lockState: 'locked' })
  expect(await bodies('pcm-beacon')).toMatchObject([{ audioRmsAvg: expect.closeTo(0.1), trackReadyState: 'live' }])
  // The first socket and the one that replaced it.
  expect(rig.sockets).toHaveLength(2)
})
