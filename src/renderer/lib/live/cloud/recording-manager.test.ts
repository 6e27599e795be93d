/*
 * Runs the recording manager against fakes of the cloud, the relay socket, the capture graph and
 * the desktop bridge, which the rig from `cloudRecorder` holds together. A test starts a
 * recording, lets seconds of sound pass, ends it in one of several ways and then compares what
 * each side saw: the manager's state, the socket's messages, the bytes of the WAV and the backups
 * in recovery. Much of it turns on ownership: whether a session still counts as current, which
 * hides it from recovery, or has been released to it.
 */
import { audio } from '@bridge/namespaces/audio'
import { offlineSpeakers } from '@bridge/namespaces/offline/speakers'
import { recording } from '@bridge/namespaces/recording'
import { smartPause } from '@bridge/namespaces/smart-pause'
import { loadPendingUploads } from '@renderer/lib/recovery/backups/changes'
import { isCurrentSession } from '@renderer/lib/recovery/current-sessions'
import { isSessionStoredOnServer } from '@renderer/lib/recovery/stored-on-server'
import { HOUR, MINUTE } from '@shared/time/durations'
import { cloudRecorder } from '@test/pages/cloud-recorder'
import { json, unreachable } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { turnFrame } from '@test/pages/fake-relay-socket'
import { watchMediaRecorder } from '@test/pages/sound'
import { expect, onTestFinished, test, vi } from 'vitest'
import { STOP_WAITS_FOR_START_MS } from './start-latch'

/**
 * Holds for the chunks sent to the writer and for the finished WAV alike, so both can be checked
 * against the seconds recorded.
 */
const BYTES_PER_SECOND = 32_000

const wavBytes = () => fakeDesktop.callsOf(audio.writeChunk).reduce((sum, [pcm]) => sum + pcm.length, 0)
/**
 * Filters by session, so a backup of another recording can't satisfy or break a check.
 */
const backupsOf = async (id: string) => (await loadPendingUploads()).filter(({ sessionId }) => sessionId === id)

test('a pause closes every output together, and Stop saves with the last words', async () => {
  const rig = await cloudRecorder()
  const { manager, sessionId } = rig
  // A set keeps the first sighting of each step, in order. The repeated updates while recording,
  // and the return to 'recording' after the pause, therefore add nothing to the list compared
  // below.
  const steps = new Set<string>()
  manager.setOnStateChange(({ status, startPhase }) => steps.add(startPhase ?? status))

  await rig.start()
  await rig.pass(60)
  manager.pause()
  // The second call finds the status 'paused' and returns, which is why the main process is told
  // `paused: true` once.
  manager.pause()
  await rig.pass(40)
  expect(manager.getState()).toMatchObject({ status: 'paused', duration: 60, audioLevel: 0 })
  manager.resume()
  await rig.pass(30)
  // Turn times count recorded sound, not wall time: 60 s before the pause and 30 s after it make
  // 90 s, so 89,000 ms falls in the last second.
  rig.socket.lastFrames = [turnFrame(0, 'Goodbye.', { at: 89_000 })]
  // The first call claims the recording and the second waits for the same promise, so one save has
  // to answer both.
  const [ids, again] = await Promise.all([manager.stop(), manager.stop()])

  expect([ids, again]).toEqual(Array(2).fill({ transcriptId: 'transcript', mediaId: 'media' }))
  expect([...steps]).toEqual(['microphone', 'connecting', 'recording', 'paused', 'processing', 'complete'])
  // 900 frames are 90 s at ten a second. The 40 paused seconds add none, and the single entry
  // shows that resuming after a short pause kept the same socket.
  expect(rig.sockets).toMatchObject([{ frameCount: 900, texts: ['ForceEndpoint', 'ForceEndpoint', 'Terminate'] }])
  expect(wavBytes()).toBe(90 * BYTES_PER_SECOND)
  expect(manager.getState()).toMatchObject({ duration: 90, transcript: 'Goodbye.', audioCaptureStopped: false })
  expect(await backupsOf(sessionId)).toMatchObject([{ status: 'pending-deletion', segments: [{ text: 'Goodbye.' }] }])
  expect([rig.graph.isClosed, isSessionStoredOnServer(sessionId), manager.getSessionId()]).toEqual([true, true, null])
  expect(fakeDesktop.callsOf(recording.setState).flat()).toMatchObject([
    { kind: 'live', sessionId },
    { startedAt: expect.any(Number) },
    { paused: true },
    { paused: false },
    { kind: 'none', endedSessionId: sessionId },
  ])
})

test('the main process gets the sound and the words also when it tells no voices apart', async () => {
  // The refusal must not stop the feed: sound and final turns go to the main process whatever this
  // start answered.
  fakeDesktop.handle(offlineSpeakers.cloudStart, () => ({ ok: false }))
  const rig = await cloudRecorder()
  await rig.start()
  await rig.pass(2)
  rig.socket.lastFrames = [turnFrame(0, 'Forget my voice.', { at: 1000 })]
  await rig.manager.stop()
  expect(fakeDesktop.callsOf(offlineSpeakers.cloudPcm).length).toBeGreaterThan(1)
  expect(fakeDesktop.callsOf(offlineSpeakers.cloudTurns).at(-1)?.[1]).toMatchObject([{ text: 'Forget my voice.' }])
})

test('a failed save keeps both backups and lets recovery offer them', async () => {
  const rig = await cloudRecorder()
  // The backup is written in `finish`, before the request that fails here. The failed stop then
  // unregisters the session, without which recovery would go on hiding it.
  rig.cloud.answer(rig.route('finalize'), unreachable)
  await rig.start()
  await rig.pass(1)

  expect(await rig.manager.stop()).toBeNull()
  expect(rig.manager.getState()).toMatchObject({ status: 'error', error: expect.stringMatching(/connect/i) })
  expect(await backupsOf(rig.sessionId)).toMatchObject([{ status: 'pending-upload' }])
  expect(fakeDesktop.callsOf(audio.cleanupCompletedWav)).toEqual([])
  expect([isCurrentSession(rig.sessionId), rig.manager.hasUnclaimedCapture()]).toEqual([false, false])
})

test('a recording is saved although neither backup can be written', async () => {
  const rig = await cloudRecorder()
  fakeDesktop.handle(audio.startWriter, () => Promise.reject(new Error('ENOSPC')))
  await rig.start()
  await rig.pass(1)
  await vi.waitFor(
    () => expect(rig.manager.getState()).toMatchObject({ status: 'recording', localBackupStalled: true }),
    { timeout: 30_000 },
  )

  // Replaced only now, when the recording is already running, so that the failure hits the backup
  // written at Stop. `finish` catches it and goes on with a null `backupId`, and the upload still
  // has the blob.
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  onTestFinished(() => put.mockRestore())
  expect(await rig.manager.stop()).toMatchObject({ transcriptId: 'transcript' })
  expect(await backupsOf(rig.sessionId)).toEqual([])
})

test('after a recorder error the recording is handed over whole, as a WAV', async () => {
  const getRecorder = watchMediaRecorder()
  const rig = await cloudRecorder()
  await rig.start()
  await rig.pass(1)
  getRecorder().dispatchEvent(new BlobEvent('dataavailable', { data: new Blob(['the first second']) }))
  getRecorder().dispatchEvent(new ErrorEvent('error'))
  expect(rig.manager.getState().audioCaptureStoppedReason).toBe('recorder-error')
  await rig.pass(70)

  // The 44 bytes are the WAV header. One second before the error and 70 after it make 71 s, so the
  // size is 44 + 2,272,000 = 2,272,044 bytes: nothing after the error is missing.
  expect(await rig.manager.stopAndGetBlob()).toMatchObject({ type: 'audio/wav', size: 44 + 71 * BYTES_PER_SECOND })
  expect(rig.manager.getIncrementalUploader(rig.sessionId)?.getState()).toBe('failed')
  // The session stays current after a handover, because the caller has yet to save the sound and
  // recovery must not offer it meanwhile.
  expect([rig.manager.getState().status, isCurrentSession(rig.sessionId)]).toEqual(['complete', true])
})

test('a sleep of the computer counts as no time', async () => {
  const rig = await cloudRecorder()
  await rig.start()
  await rig.pass(10)
  // Bound before the spy is installed. Otherwise the mock would call itself without end.
  const awake = performance.now.bind(performance)
  const now = vi.spyOn(performance, 'now').mockImplementation(() => awake() + HOUR)
  onTestFinished(() => now.mockRestore())
  await rig.pass(2)
  expect(rig.manager.getState()).toMatchObject({ status: 'recording', duration: 12 })
})

test('a Stop before any sound says so and leaves no session behind', async () => {
  const rig = await cloudRecorder()
  await rig.start()

  // With no frame fed there is no blob, so the save ends in an error state before any request to
  // finalize, and the session is unregistered.
  expect(await rig.manager.stop()).toBeNull()
  expect([rig.manager.getState().error, isCurrentSession(rig.sessionId)]).toEqual([
    expect.stringContaining('No sound was recorded'),
    false,
  ])
})

// The 5 is the length of 'sound', the one chunk handed to the recorder's handler below. Without a
// meeting the same chunk arrives, but nothing of it is buffered.
test.each([
  { kind: 'meeting' as const, bufferedBytes: 5 },
  { kind: 'none' as const, bufferedBytes: 0 },
])('only a meeting uploads while it records (announced: $kind)', async ({ kind, bufferedBytes }) => {
  const getRecorder = watchMediaRecorder()
  const rig = await cloudRecorder()
  fakeDesktop.handle(recording.getState, () => ({ kind, isOwner: true, interrupted: null }))
  await rig.start()
  await rig.pass(1)
  const recorder = getRecorder()
  const { ondataavailable } = recorder
  // The handler is taken off and called by hand, so that chunks from the recorder itself can't
  // change the count.
  recorder.ondataavailable = null
  ondataavailable?.call(recorder, new BlobEvent('dataavailable', { data: new Blob(['sound']) }))

  await rig.manager.stopAndGetBlob()
  expect(rig.manager.getIncrementalUploader(rig.sessionId)?.getBufferedBytes()).toBe(bufferedBytes)
})

test('a refused start releases the microphone and says why', async () => {
  const rig = await cloudRecorder()
  rig.cloud.answer('POST /streaming/session', json({ error: 'LANGUAGE_NOT_LIVE', message: 'Not in Latin' }, 400))

  await expect(rig.start()).rejects.toMatchObject({ code: 'LANGUAGE_NOT_LIVE' })
  expect(rig.manager.getState()).toMatchObject({ status: 'error', error: 'Not in Latin' })
  // The devices were opened before the refusal was seen, so the failed start has to close the
  // graph. No recording was created, which leaves `stop` nothing to claim.
  expect([rig.graph.isClosed, rig.manager.hasUnclaimedCapture(), await rig.manager.stop()]).toEqual([true, false, null])
  expect(fakeDesktop.callsOf(audio.startWriter)).toEqual([])
})

test.each([
  { start: 'ends in time', waitMs: 1000, isHandedOver: true },
  { start: 'takes too long', waitMs: STOP_WAITS_FOR_START_MS, isHandedOver: false },
])('Stop during a start that $start leaves no microphone open', async ({ waitMs, isHandedOver }) => {
  const rig = await cloudRecorder()
  let openDevices = () => {}
  // Holds the devices back until the test calls `openDevices`, so that Stop arrives while the
  // start is still in flight.
  rig.openGraph.mockReturnValue(new Promise((resolve) => (openDevices = () => resolve(rig.graph))))
  // Feeds sound as soon as recording begins, since a Stop that was waiting for the start takes
  // over right after. Without sound there would be no blob and no backup. The check of `duration`
  // keeps later updates from feeding again.
  rig.manager.setOnStateChange(({ status, duration }) => status === 'recording' && !duration && rig.graph.feed(10))

  // The second start sees the first in flight and returns with a warning, so the devices are
  // opened once.
  const started = Promise.all([rig.start(), rig.start()])
  const stopped = rig.manager.stopAndGetBlob()
  await vi.advanceTimersByTimeAsync(waitMs)
  openDevices()
  await started

  expect((await stopped) !== null).toBe(isHandedOver)
  expect(rig.openGraph).toHaveBeenCalledOnce()
  expect([rig.graph.isClosed, isCurrentSession(rig.sessionId)]).toEqual([true, isHandedOver])
  // One backup in both cases. When Stop has given up waiting, the manager ends the late recording
  // itself and unregisters it, so that recovery can offer the sound.
  expect(await backupsOf(rig.sessionId)).toHaveLength(1)
})

test('a stream that ends for good leaves its sound unclaimed, and the next start backs it up first', async () => {
  const rig = await cloudRecorder()
  await rig.start()
  await expect(rig.start()).rejects.toMatchObject({ code: 'RECORDER_BUSY' })
  await rig.pass(2)
  rig.socket.drop(1008)
  expect([rig.manager.getState().status, rig.manager.hasUnclaimedCapture()]).toEqual(['error', true])
  // The error is published at once, while the devices are released in the background, hence the
  // wait.
  await vi.waitFor(() => expect(rig.graph.isClosed).toBe(true), { timeout: 30_000 })

  // Makes the next start fail at the devices. The backup found afterwards proves that the
  // unclaimed sound was stored before they were opened.
  rig.openGraph.mockRejectedValue(new Error('no microphone'))
  await expect(rig.start()).rejects.toThrow('no microphone')
  expect(await backupsOf(rig.sessionId)).toMatchObject([{ status: 'pending-upload' }])
  expect(isCurrentSession(rig.sessionId)).toBe(false)
})

test('a long pause ends its stream and later saves the recording, but not on the word of another', async () => {
  const rig = await cloudRecorder()
  const settings = { pausedIdleTerminateMin: 10, pausedTerminatedFinalizeMin: 60 }
  const push = (state: string, streamingSessionId: string = rig.sessionId, times = {}) =>
    fakeDesktop.push(smartPause.subscribe, { state, streamingSessionId, settings, ...times } as never)
  await rig.start()
  await rig.pass(1)
  // Sent before there is a pause, so it must not end the stream. The next one, during the pause,
  // names another session and must be ignored too.
  push('PAUSED_TERMINATED')
  rig.manager.pause()
  push('PAUSED_TERMINATED', 'another')
  expect(rig.socket.texts).not.toContain('Terminate')

  push('PAUSED_WAITING_CONFIRMATION', rig.sessionId, { pauseStartedAt: 1000 })
  // While the stream is still open both limits lie ahead: 10 minutes until it ends and 60 more
  // until the save, counted from the start of the pause.
  expect(rig.manager.getState().pauseEndsAt).toBe(1000 + 70 * MINUTE)
  push('PAUSED_TERMINATED', rig.sessionId, { terminatedAt: 5000 })
  expect([rig.socket.texts.at(-1), rig.manager.getState().status]).toEqual(['Terminate', 'paused'])
  // Once the stream has ended, only the 60 minutes remain, counted from `terminatedAt`.
  expect(rig.manager.getState().pauseEndsAt).toBe(5000 + 60 * MINUTE)
  // Its stream has ended, so that only a new pause puts off the end.
  fakeDesktop.handle(smartPause.confirmStillThere, () => ({ state: 'PAUSED_TERMINATED' }) as never)
  await rig.manager.keepPaused()
  expect(fakeDesktop.callsOf(smartPause.start)).toHaveLength(2)
  push('AUTO_FINALIZED')
  await vi.waitFor(() => expect(rig.manager.getState().status).toBe('complete'), { timeout: 30_000, interval: 1 })
  expect(fakeDesktop.callsOf(smartPause.resume)).toHaveLength(1)
})

test('at quit the backup is written before the answer, without waiting long for the relay', async () => {
  const rig = await cloudRecorder()
  await rig.start()
  await rig.pass(1)
  // The relay never sends its last words, so only the time limit at quit can end the wait.
  rig.socket.lastFrames = null
  const backupsAtAnswer = new Promise((resolve) => {
    // Reads the backups inside the handler, at the moment of the answer. Reading them later would
    // also pass if the backup came too late.
    fakeDesktop.handle(recording.ackTerminate, () => resolve(backupsOf(rig.sessionId)))
  })

  fakeDesktop.push(recording.onTerminateForQuit, 'user-quit-anyway')
  await vi.advanceTimersByTimeAsync(2000)

  expect(await backupsAtAnswer).toMatchObject([{ status: 'pending-upload' }])
  // Quitting claims the recording with `stopAndGetBlob`, which uploads nothing. The sound is left
  // to recovery.
  expect(rig.cloud.requestsOf(rig.route('finalize'))).toEqual([])
})

test('a discard sends none of the held sound and keeps no backup', async () => {
  const rig = await cloudRecorder()
  await rig.start()
  rig.socket.drop(1006)
  // Fed while the socket is down, so the stream has to hold it. The five seconds after the discard
  // would give a reconnect time to send it.
  rig.graph.feed(5)
  await rig.manager.discard()
  await rig.pass(5)

  expect(rig.sockets).toMatchObject([{ sent: [] }])
  expect([await backupsOf(rig.sessionId), rig.manager.getState().status]).toEqual([[], 'idle'])
})

test("turns that the microphone alone heard are marked as the owner's", async () => {
  const rig = await cloudRecorder(['microphone', 'system'])
  await rig.start()
  rig.graph.levels.microphone = 0.1
  await rig.pass(2)
  // The microphone keeps its level, so from 2 s on both sources are heard and the second turn
  // can't be put down to the owner.
  rig.graph.levels.system = 0.1
  await rig.pass(2)
  rig.socket.receive(turnFrame(0, 'This is mine.'))
  rig.socket.receive(turnFrame(1, 'That is theirs.', { at: 2000 }))

  expect(rig.manager.getState().segments.map(({ ownerByMic }) => ownerByMic === true)).toEqual([true, false])
})
