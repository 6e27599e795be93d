import { audio } from '@bridge/namespaces/audio'
import { liveCaptions } from '@bridge/namespaces/live-captions'
import { type LiveStartReply, offlineStreaming, type PersistReply } from '@bridge/namespaces/offline/streaming'
import { recording } from '@bridge/namespaces/recording'
import type { WavStallReport } from '@bridge/namespaces/wav-backups'
import { isCurrentSession } from '@renderer/lib/recovery/current-sessions'
import { useDesktopSettingsStore } from '@renderer/lib/settings'
import { deferred } from '@shared/deferred'
import type { PreviewPaceReason } from '@shared/recordings/live-events'
import { HOUR, SECOND } from '@shared/time/durations'
import { FakeCaptureGraph } from '@test/pages/fake-capture-graph'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { watchMediaRecorder } from '@test/pages/sound'
import { watchToasts } from '@test/pages/toasts'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { ENGINE_STOP_LIMIT_MS } from './engine-session'
import { localStartErrorReason } from './local-start-error'
import { OfflineRecordingManager } from './manager'
import { tryLivePreviewAgain, useLivePreviewPace } from './preview-pace'
import { stopLocalLive } from './stop-local-live'

const MODEL = { sttModelId: 'tiny', language: 'auto' }
const ACCEPTED: LiveStartReply = { ok: true, accepted: true, id: 'begin', sessionId: '', modelPath: '' }
const NEVER = new Promise<never>(() => {})

const firstSample = (bytes: Uint8Array) => new Int16Array(bytes.buffer)[0]
const engineFrames = () => fakeDesktop.callsOf(offlineStreaming.sendPcm).map(([{ pcm }]) => firstSample(pcm))
const wavFrames = () => fakeDesktop.callsOf(audio.writeChunk).map(([pcm]) => firstSample(pcm))

beforeEach(() => {
  fakeDesktop.handle(audio.startWriter, () => ({ filePath: 'backup.wav' }))
  fakeDesktop.handle(audio.finalizeWriter, () => {})
  fakeDesktop.handle(recording.getState, () => ({ kind: 'none' as const, isOwner: false, interrupted: null }))
  fakeDesktop.handle(offlineStreaming.stop, ({ sessionId }) => {
    return { ok: true as const, sessionId, audio_duration_seconds: 0, session_duration_seconds: 0, language: 'en' }
  })
})

/** Returns while the model loads, which ends with `answer`. */
async function startLoading({ preview = false } = {}) {
  const graph = new FakeCaptureGraph()
  const manager = new OfflineRecordingManager({
    openCaptureGraph: async () => graph,
    openPreviewGraph: async () => graph,
  })
  const steps = new Set<string>()
  manager.setOnStateChange(({ status, startPhase }) => steps.add(startPhase ?? status))
  const reply = deferred<LiveStartReply>()
  fakeDesktop.handle(offlineStreaming.start, () => reply.promise)
  onTestFinished(async () => void (await manager.stop()))

  const started = (preview ? manager.startPreview(new MediaStream(), MODEL) : manager.start(MODEL)).catch(
    (error) => error,
  )
  await expect
    .poll(() => fakeDesktop.callsOf(offlineStreaming.start).at(-1)?.[0].sessionId)
    .toBe(manager.getSessionId())
  const sessionId = manager.getSessionId() ?? ''
  const say = (transcript: string, start = 0) =>
    fakeDesktop.push(offlineStreaming.onTurn, {
      sessionId,
      transcript,
      start,
      end: start + 1,
      turn_order: start,
      end_of_turn: true,
    })
  return { graph, manager, sessionId, steps, started, answer: reply.resolve, say }
}

async function startRecording(options?: { preview: boolean }) {
  const loading = await startLoading(options)
  loading.answer(ACCEPTED)
  expect(await loading.started).toBeUndefined()
  return loading
}

function expectReleased({ graph, sessionId }: { graph: FakeCaptureGraph; sessionId: string }) {
  expect([graph.isClosed, isCurrentSession(sessionId)]).toEqual([true, false])
  expect(fakeDesktop.callsOf(recording.setState).at(-1)).toEqual([{ kind: 'none', endedSessionId: sessionId }])
}

test('engine, backup and clock get what was said while the model loaded, and nothing of a pause', async () => {
  const run = await startLoading()
  const { graph, manager, sessionId } = run
  graph.feed(1, 1)
  graph.feed(1, 2)
  expect([engineFrames(), wavFrames(), isCurrentSession(sessionId)]).toEqual([[], [], true])

  run.answer(ACCEPTED)
  await run.started
  graph.feed(1, 3)
  manager.pause()
  const pausedAt = Date.now()
  vi.useFakeTimers({ now: pausedAt + HOUR, toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  graph.feed(20, 4)
  manager.resume()
  graph.feed(12, 5)
  run.say('hello')
  expect(manager.getState()).toMatchObject({ duration: 1, transcript: 'hello' })

  const [result, second] = await Promise.all([manager.stop(), manager.stop()])
  expect(result).toMatchObject({ sessionId, durationSec: 1.5, language: 'en', segments: [{ text: 'hello' }] })
  expect(second).toBe(result)
  expect(result?.endedAt, 'its date').toBeLessThan(pausedAt + 2 * SECOND)
  expect(engineFrames()).toEqual([1, 2, 3, ...Array(12).fill(5)])
  expect(wavFrames()).toEqual(engineFrames())
  expect([...run.steps]).toEqual(['microphone', 'model', 'recording', 'paused', 'processing', 'complete'])
  expect([fakeDesktop.callsOf(offlineStreaming.stop), fakeDesktop.callsOf(audio.finalizeWriter)]).toEqual([
    [[{ sessionId }]],
    [[]],
  ])
  expectReleased(run)
})

test('without any sound it says so, does not blame the disk, and ends with what it has', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const { graph, manager, sessionId } = await startRecording()
  graph.feed(20)
  vi.advanceTimersByTime(15_000)
  fakeDesktop.push(recording.onWavWriterStalled, { sessionId, pendingAppends: 0 } as WavStallReport)
  expect(manager.getState()).toMatchObject({ audioCaptureStopped: true, localBackupStalled: false })

  vi.advanceTimersByTime(20_000)
  await expect.poll(() => manager.getState().status).toBe('error')
  expect(manager.getState().error).toContain('Audio capture stopped')
  expect(await manager.stop()).toMatchObject({ durationSec: 2 })
})

test('a recording pauses at the length that the person allows, and a preview does not', async () => {
  useDesktopSettingsStore.setState({ values: { recording_max_duration_min: '1' } })
  onTestFinished(() => useDesktopSettingsStore.setState({ values: {} }))
  const { graph, manager } = await startRecording()
  graph.feed(600)
  const atLimit = { status: 'paused', duration: 60, idleAutoPaused: true, idleCause: 'length' }
  expect(manager.getState()).toMatchObject(atLimit)
  manager.resume()
  graph.feed(10)
  expect(manager.getState()).toMatchObject({ status: 'recording', duration: 61, idleAutoPaused: false })
  await manager.stop()

  const preview = await startRecording({ preview: true })
  preview.graph.feed(600)
  expect(preview.manager.getState().status).toBe('recording')
})

test('a second start is refused with a reason for the person', async () => {
  const { manager } = await startRecording()
  const reason = () => manager.start(MODEL).catch(localStartErrorReason)
  expect(await reason()).toMatch(/^Another recording is running/)
  void manager.stop()
  expect(await reason()).toMatch(/^Your last recording is still being saved/)
  expect([new Error('No microphone'), 'refused'].map(localStartErrorReason)).toEqual(['No microphone', 'refused'])
})

describe('a start that does not get through', () => {
  test('refused by the engine, it stores nothing', async () => {
    const run = await startLoading()
    run.graph.feed(20)
    run.answer({ ok: false, code: 'MODEL_NOT_READY', error: 'not on disk' })

    expect(await run.started).toMatchObject({ code: 'MODEL_NOT_READY' })
    expect(run.manager.getState()).toMatchObject({ status: 'error', error: 'MODEL_NOT_READY: not on disk' })
    expect([engineFrames(), fakeDesktop.callsOf(audio.startWriter), await run.manager.stop()]).toEqual([[], [], null])
    expectReleased(run)
  })

  test.each([
    { frames: 5, status: 'idle', kept: 0, lines: undefined },
    { frames: 30, status: 'complete', kept: 30, lines: ['[3 seconds could not be transcribed]'] },
  ])('stopped after $frames frames while the model loads, it keeps $kept', async ({ frames, status, kept, lines }) => {
    const run = await startLoading()
    run.graph.feed(frames)
    const result = await run.manager.stop()
    expect(await run.started).toMatchObject({ code: 'START_STOPPED' })
    run.answer(ACCEPTED)

    expect(result?.segments.map(({ text }) => text)).toEqual(lines)
    expect([run.manager.getState().status, wavFrames().length, engineFrames()]).toEqual([status, kept, []])
    expect(fakeDesktop.callsOf(offlineStreaming.cancel)).toHaveLength(1)
    expectReleased(run)
  })

  test('stopped while the devices open, it closes them when they come, and gives the engine back', async () => {
    const graph = new FakeCaptureGraph()
    const opening = deferred<FakeCaptureGraph>()
    const open = () => opening.promise
    const manager = new OfflineRecordingManager({ openCaptureGraph: open, openPreviewGraph: open })
    const started = manager.start(MODEL).catch((error) => error)
    expect([await manager.stop(), await started]).toMatchObject([null, { code: 'START_STOPPED' }])

    opening.resolve(graph)
    await expect.poll(() => graph.isClosed).toBe(true)
    expect(manager.getState().status).toBe('idle')
    expect(fakeDesktop.callsOf(offlineStreaming.cancel)).toHaveLength(
      fakeDesktop.callsOf(offlineStreaming.start).length,
    )
  })
})

describe('a fault in mid-recording', () => {
  test('a failed decode passes, a dead engine ends the capture and keeps it', async () => {
    const run = await startRecording()
    const fail = (code: string) =>
      fakeDesktop.push(offlineStreaming.onError, { sessionId: run.sessionId, code, message: 'ouch' })
    run.say('hello')
    fail('CHUNK_FAILED')
    run.graph.feed(30)
    fail('KROKO_WORKER_EXITED')

    await expect
      .poll(() => run.manager.getState())
      .toMatchObject({ status: 'error', error: 'KROKO_WORKER_EXITED: ouch' })
    expectReleased(run)
    expect(run.manager.hasUnclaimedCapture()).toBe(true)
    const segments = [{ text: 'hello' }, { start: 1, end: 3, text: '[2 seconds could not be transcribed]' }]
    expect(await run.manager.stop()).toMatchObject({ durationSec: 3, segments })
  })

  test('an engine that never answers Stop holds neither the microphone nor the recording', async () => {
    const run = await startRecording()
    fakeDesktop.handle(offlineStreaming.stop, () => NEVER)
    run.graph.feed(30)
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    const stopped = run.manager.stop()
    await vi.advanceTimersByTimeAsync(0)
    expect([run.graph.isClosed, fakeDesktop.callsOf(audio.finalizeWriter).length]).toEqual([true, 1])

    await vi.advanceTimersByTimeAsync(ENGINE_STOP_LIMIT_MS)
    expect(await stopped).toMatchObject({ durationSec: 3, language: 'auto', segments: [{ start: 0, end: 3 }] })
    expect(fakeDesktop.callsOf(offlineStreaming.cancel)).toHaveLength(1)
    expectReleased(run)
  })

  test('after an error of the recorder the backup is the recording, and hours of it travel in no message', async () => {
    const getRecorder = watchMediaRecorder()
    fakeDesktop.handle(offlineStreaming.persist, () => ({ ok: true, enqueued: true, hasAudio: true }))
    const { manager } = await startRecording()
    getRecorder().dispatchEvent(new ErrorEvent('error'))
    await stopLocalLive('Memo', manager)
    const [request] = fakeDesktop.callsOf(offlineStreaming.persist)[0] ?? []
    expect([request?.useWavBackup, request?.audioBytes]).toEqual([true, undefined])
  })

  test('a backup that cannot be written warns, and the recording goes on', async () => {
    fakeDesktop.handle(audio.startWriter, () => Promise.reject(new Error('ENOSPC')))
    const { manager, graph, sessionId } = await startRecording()
    graph.feed()
    expect([manager.getState(), engineFrames()]).toMatchObject([
      { status: 'recording', localBackupStalled: true },
      [1000],
    ])

    const isWarningAfterStallOf = (sessionId: string) => {
      fakeDesktop.push(recording.onWavWriterStalled, { sessionId } as WavStallReport)
      return manager.getState().localBackupStalled
    }
    fakeDesktop.push(recording.onWavWriterRecovered, { sessionId, stalledForMs: 1 })
    manager.pause()
    expect(isWarningAfterStallOf(sessionId)).toBe(false)
    manager.resume()
    expect([isWarningAfterStallOf('another'), isWarningAfterStallOf(sessionId)]).toEqual([false, true])
  })

  test('a quit waits for the backup, not for the engine', async () => {
    const { graph } = await startRecording()
    const finalized = deferred()
    const engineStopped = deferred<{ ok: false; error: string }>()
    fakeDesktop.handle(audio.finalizeWriter, () => finalized.promise)
    fakeDesktop.handle(offlineStreaming.stop, () => engineStopped.promise)
    fakeDesktop.push(recording.onTerminateForQuit, 'quit')
    await expect.poll(() => graph.isClosed).toBe(true)
    expect(fakeDesktop.callsOf(recording.ackTerminate)).toEqual([])

    finalized.resolve()
    await expect.poll(() => fakeDesktop.callsOf(recording.ackTerminate)).toHaveLength(1)
    engineStopped.resolve({ ok: false, error: 'quitting' })
  })
})

test('a preview stores nothing, gets only its own events, and cannot take the engine from a recording', async () => {
  const preview = await startRecording({ preview: true })
  const meeting = await startRecording()
  preview.graph.feed()
  preview.say('preview')
  meeting.say('meeting')
  fakeDesktop.push(offlineStreaming.onPace, { sessionId: preview.sessionId, steppedAside: true, reason: 'behind' })

  expect(await preview.manager.stop()).toMatchObject({ audioBlob: null, segments: [{ text: 'preview' }] })
  expect([wavFrames(), fakeDesktop.callsOf(audio.finalizeWriter)]).toEqual([[], []])
  expect([meeting.manager.getState().transcript, useLivePreviewPace.getState().steppedAside]).toEqual([
    'meeting',
    false,
  ])

  await expect(preview.manager.startPreview(new MediaStream(), MODEL)).rejects.toMatchObject({ status: 'recording' })

  fakeDesktop.handle(offlineStreaming.setPreviewLive, ({ sessionId }) => ({ ok: sessionId === meeting.sessionId }))
  fakeDesktop.push(offlineStreaming.onPace, { sessionId: meeting.sessionId, steppedAside: true, reason: 'no-gpu' })
  expect([await tryLivePreviewAgain(), useLivePreviewPace.getState().steppedAside]).toEqual([true, true])
})

test('words that were set aside come quickly for whoever reads the captions, unless the computer is too slow', async () => {
  const { sessionId } = await startRecording()
  const asked = () => fakeDesktop.callsOf(offlineStreaming.setPreviewLive).length
  const setAside = (reason: PreviewPaceReason) =>
    fakeDesktop.push(offlineStreaming.onPace, { sessionId, steppedAside: true, reason })
  fakeDesktop.handle(offlineStreaming.setPreviewLive, () => ({ ok: true }))
  onTestFinished(() => fakeDesktop.push(liveCaptions.onState, { available: false, open: false }))

  setAside('no-gpu')
  expect(asked()).toBe(0)
  fakeDesktop.push(liveCaptions.onState, { available: true, open: true })
  expect(asked()).toBe(1)
  setAside('behind')
  expect(asked()).toBe(1)
  setAside('no-gpu')
  expect(asked()).toBe(2)
})

test.each<{ reply: PersistReply; isSaved: boolean; deletesWav?: true; toast?: RegExp }>([
  { reply: { ok: true, enqueued: true, hasAudio: true }, isSaved: true, deletesWav: true },
  { reply: { ok: true, enqueued: true, hasAudio: false }, isSaved: true },
  { reply: { ok: true, enqueued: false, hasAudio: true, code: 'NO_SEGMENTS' }, isSaved: false, toast: /No words/ },
  { reply: { ok: false, enqueued: false, hasAudio: false, code: 'WRITE_FAILED' }, isSaved: false, toast: /disk/ },
])('stopping a Live recording that is answered $reply', async ({ reply, isSaved, deletesWav, toast }) => {
  const { manager, sessionId } = await startRecording()
  const toasts = watchToasts()
  fakeDesktop.handle(offlineStreaming.persist, () => reply)

  const id = isSaved ? `local:${sessionId}` : null
  expect(await Promise.all([stopLocalLive('Memo', manager), stopLocalLive('Memo', manager)])).toEqual([id, id])
  expect(fakeDesktop.callsOf(offlineStreaming.persist)).toMatchObject([[{ surface: 'live-record', title: 'Memo' }]])
  expect(fakeDesktop.callsOf(audio.cleanupCompletedWav)).toEqual(deletesWav ? [[sessionId]] : [])
  expect(toasts()).toEqual(toast ? [expect.stringMatching(toast)] : [])
})
