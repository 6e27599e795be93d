/*
 * Runs the screen recorder in a page where the main process's answers are faked and a painted
 * canvas takes the place of the display. The fake handlers note the sending and finishing steps in
 * `order`, and record() gathers the recorder's callbacks in `told`; the tests of whole recordings
 * compare these two. The platform passed to record() chooses between the ways of recording. The
 * last two tests drive SlicedFile and drainChunks by themselves, with a fake recorder and a fake
 * clock.
 */
import { recorder } from '@bridge/namespaces/recorder'
import { system } from '@bridge/namespaces/system'
import type { Platform } from '@shared/launch-values'
import type {
  SessionData,
  SessionMeta,
  StartedVideoCapture,
  StartVideoCapture,
} from '@shared/recordings/screen-session'
import { HOUR } from '@shared/time/durations'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { constantStream, endStream } from '@test/pages/sound'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { finalizeScreenRecording } from '../finalize'
import { CHUNK_DRAIN_HARD_CEILING_MS, type ChunkBacklog, drainChunks } from './drain'
import { createScreenRecorder } from './screen-recorder'
import { SlicedFile } from './slices'
import type { RecordingOptions, ScreenRecorderCallbacks } from './types'

const OPTIONS: RecordingOptions = {
  sourceId: 'screen:0:0',
  displayId: '0',
  microphone: false,
  systemAudio: false,
  frameRate: 30,
  resolution: '480p',
}
const WINDOW = { ...OPTIONS, sourceId: 'window:7:0', displayId: '' }

/**
 * The steps as they reached the main process, over all channels, so that a test can tell what came
 * before what.
 */
let order: string[]

beforeEach(() => {
  order = []
  // Called inside a handler, so the step is noted when the call arrives, not when the handler is
  // installed.
  const note = <Reply>(step: string, reply: Reply) => {
    order.push(step)
    return reply
  }
  const meta = { sessionId: 's1' } as SessionMeta
  const film = { mp4Path: 'film' }
  fakeDesktop.handle(recorder.prepareCapture, () => true)
  fakeDesktop.handle(recorder.startRecording, () => meta)
  fakeDesktop.handle(recorder.sendChunk, () => note('video', undefined))
  fakeDesktop.handle(recorder.sendAudioChunk, () => note('sound', undefined))
  fakeDesktop.handle(recorder.stopRecording, () => note('stop', meta))
  fakeDesktop.handle(recorder.muxCanvasVideo, () => note('join', film))
  fakeDesktop.handle(recorder.stopVideoCapture, () => note('stop native', film))
  fakeDesktop.handle(recorder.convertToMp4, () => note('convert', { sessionId: 's1' } as SessionData))
  // Like the start of a session, discarding is not noted, so it does not show up in `order`.
  fakeDesktop.handle(recorder.discardRecording, () => ({ discarded: 'active' as const }))
  fakeDesktop.handle(recorder.reportAudioHealthEvent, () => true)
})

/** What the browser gives for a display request; null refuses it. */
function captureDisplay(colour: ((frame: number) => string) | null): MediaStream {
  const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 480 })
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  let frame = 0
  const draw = () => {
    context.fillStyle = colour?.(frame++) ?? ''
    context.fillRect(0, 0, 640, 480)
  }
  draw()
  // A canvas stream gives a new frame only after the canvas is painted again, so the painting goes
  // on for as long as the test.
  const timer = setInterval(draw, 30)
  const stream = canvas.captureStream(30)
  const request = vi.spyOn(navigator.mediaDevices, 'getDisplayMedia')
  if (colour) request.mockResolvedValue(stream)
  else request.mockRejectedValue(new DOMException('', 'NotAllowedError'))
  onTestFinished(() => {
    clearInterval(timer)
    request.mockRestore()
  })
  return stream
}

/**
 * The hue moves 5 degrees a frame, so the colours come round after 72 frames, about two seconds.
 */
const COLOURS = (frame: number) => `hsl(${frame * 5} 90% 50%)`
/**
 * Two shades next to each other, so that every painting changes the picture although it stays
 * black.
 */
const BLACK = (frame: number) => (frame % 2 ? '#000000' : '#010101')

async function record(options: Partial<RecordingOptions> = {}, platform: Platform = 'linux') {
  const screen = createScreenRecorder(platform)
  const told: unknown[] = []
  // A callback without a detail is noted as its bare name, one with a detail as a pair: 'black',
  // but ['state', 'idle'].
  const tell = (name: string) => (detail?: unknown) => void told.push(detail ? [name, detail] : name)
  const callbacks: ScreenRecorderCallbacks = {
    onStateChange: tell('state'),
    onError: ({ message }) => void told.push(['error', message]),
    onBlackFrameWarning: tell('black'),
    onWindowCaptureFallback: tell('window fallback'),
    onMacEncoderBlackFallback: tell('encoder fallback'),
    onAudioSourceDegraded: tell('degraded'),
  }
  // Set before the start, since some callbacks, such as the one for missing sound, already come
  // while it runs.
  screen.setCallbacks(callbacks)
  await screen.start({ ...OPTIONS, ...options })
  // Also stops a recording whose test failed halfway, which would otherwise go on into the next
  // test.
  onTestFinished(() => screen.stop())
  return { screen, told }
}

/**
 * Waits for a second slice of video, which shows that the recording is really running.
 */
const hasVideo = () => expect.poll(() => order.filter((step) => step === 'video').length).toBeGreaterThan(1)

test('all that was recorded is sent before the file is finished, and a pause is left out', async () => {
  captureDisplay(COLOURS)
  const { screen, told } = await record({ audio: constantStream(0.1) })
  await hasVideo()
  screen.pause()
  const elapsed = screen.getElapsedSeconds()
  // The screenshot takes real time. That the elapsed time is the same after it shows that the
  // clock stands still in a pause.
  expect(await screen.captureScreenshot()).toMatchObject({
    width: 640,
    height: 480,
    dataUrl: expect.stringMatching(/^data:image.png/),
  })
  expect(screen.getElapsedSeconds()).toBe(elapsed)
  screen.resume()

  const onRecorderStopped = vi.fn()
  expect(await finalizeScreenRecording(screen, { onRecorderStopped })).toEqual({ sessionId: 's1' })
  expect(onRecorderStopped).toHaveBeenCalledExactlyOnceWith('s1')
  // Drops repeats that follow each other: video, video, sound, video becomes video, sound, video.
  const steps = order.filter((step, at) => step !== order[at - 1])
  expect(steps.slice(-2)).toEqual(['stop', 'convert'])
  // Video and sound may arrive in any mixture, as long as neither comes after 'stop'.
  expect(new Set(steps.slice(0, -2))).toEqual(new Set(['video', 'sound']))
  expect(told).toEqual([
    ['state', 'recording'],
    ['state', 'paused'],
    ['state', 'recording'],
    ['state', 'idle'],
  ])
})

test('slices are sent in order, however long each takes to read', async () => {
  captureDisplay(COLOURS)
  const slices: Blob[] = []
  const read = Blob.prototype.arrayBuffer
  const reading = vi.spyOn(Blob.prototype, 'arrayBuffer').mockImplementation(async function (this: Blob) {
    slices.push(this)
    // The first, third and fifth slice take 1.5 s to read and those between no time, so a slice
    // sent as soon as it was read would overtake the one before.
    await new Promise((resolve) => setTimeout(resolve, slices.length % 2 ? 1500 : 0))
    return read.call(this)
  })
  onTestFinished(() => reading.mockRestore())
  const { screen } = await record()
  await hasVideo()
  await screen.stop()
  const sent = fakeDesktop.callsOf(recorder.sendChunk).map(([, bytes]) => bytes.length)
  // The sizes stand for the slices: as many must be sent as were read, and in the same order.
  expect(sent).toEqual(slices.map(({ size }) => size))
})

test('a window that closes ends the recording, which can still be finished', async () => {
  const display = captureDisplay(COLOURS)
  const { screen, told } = await record(WINDOW)
  await hasVideo()
  endStream(display)
  await expect.poll(() => told.at(-1)).toEqual(['error', expect.stringContaining('no longer there')])
  // The recorder is idle but keeps its session, which finalizeScreenRecording needs to finish the
  // file.
  expect([screen.getState(), screen.getSessionId()]).toEqual(['idle', 's1'])
  expect(await finalizeScreenRecording(screen)).toEqual({ sessionId: 's1' })
})

test('a start that is refused or stopped leaves nothing open, and the next one works', async () => {
  captureDisplay(null)
  const screen = createScreenRecorder('linux')
  await expect(screen.start(OPTIONS)).rejects.toThrow()
  // The display is asked for before a session is opened, so a refusal leaves none behind.
  expect(fakeDesktop.callsOf(recorder.startRecording)).toEqual([])

  const display = captureDisplay(COLOURS)
  // Not awaited, so that the stop arrives in the middle of the start.
  const starting = screen.start(OPTIONS)
  await screen.stop()
  await expect(starting).rejects.toThrow()
  // The display may be granted after the stop, and its tracks must then be ended too.
  await expect.poll(() => display.active).toBe(false)
  await expect(finalizeScreenRecording(screen)).rejects.toThrow('Nothing was recorded')

  captureDisplay(COLOURS)
  await screen.start(OPTIONS)
  expect(screen.getState()).toBe('recording')
  await screen.stop()
})

test('without any sound source the picture is recorded, and the page learns why it is silent', async () => {
  captureDisplay(COLOURS)
  // The canvas stream has no sound of its own and this refuses the microphone, so both wanted
  // sources fail.
  const refused = vi
    .spyOn(navigator.mediaDevices, 'getUserMedia')
    .mockRejectedValue(new DOMException('', 'NotFoundError'))
  onTestFinished(() => refused.mockRestore())
  const { told } = await record({ microphone: true, systemAudio: true })
  expect(told[0]).toEqual(['degraded', expect.objectContaining({ failed: ['system', 'microphone'], silent: true })])
  await hasVideo()
})

function serveNative(reply: StartedVideoCapture) {
  fakeDesktop.handle(recorder.supportsNativeCapture, () => true)
  fakeDesktop.handle(recorder.startVideoCapture, () => {
    order.push('start native')
    // Worked out when the call arrives: the capture claims to have begun half a second ago. A
    // refusal is passed on as it is.
    return reply.ok ? { ...reply, startedAtEpochMs: Date.now() - 500 } : reply
  })
  fakeDesktop.handle(recorder.pauseVideoCapture, () => void order.push('pause native'))
  fakeDesktop.handle(recorder.resumeVideoCapture, () => void order.push('resume native'))
}
const NATIVE: StartedVideoCapture = {
  ok: true,
  captureBackend: 'test',
  startedAtEpochMs: 0,
  fallbackDisplayLabel: 'Left',
  fallbackDisplayResolvedFrom: 'window-rect',
}

test.each([
  { when: 'can’t be captured', colour: null, reason: 'capture-failed' },
  { when: 'stays black', colour: BLACK, reason: 'black-frames' },
])('Windows: a window that $when gives way to its display', async ({ colour, reason }) => {
  captureDisplay(colour)
  serveNative(NATIVE)
  const { screen, told } = await record(WINDOW, 'win32')
  // Black frames are noticed only after the page has begun to record, so the change to the main
  // process is awaited.
  await expect.poll(() => screen.isNativeVideo()).toBe(true)
  expect(told).toContainEqual(['window fallback', expect.objectContaining({ reason, displayLabel: 'Left' })])
  const [[capture]] = fakeDesktop.callsOf(recorder.startVideoCapture) as [[StartVideoCapture]]
  expect(capture.windowFallback).toMatchObject({ sourceId: 'window:7:0' })
  await finalizeScreenRecording(screen)
  // The film comes from the native capture, so there is no 'join' of the page's own pictures.
  expect(order.slice(-3)).toEqual(['stop', 'stop native', 'convert'])
  expect(screen.negotiatedMimeType).toBe('video/mp4')
})

test('Windows: the main process records a screen, in step with the sound and its pauses', async () => {
  serveNative(NATIVE)
  const startedAt = Date.now()
  const { screen } = await record({ audio: constantStream(0.1) }, 'win32')
  const [[capture]] = fakeDesktop.callsOf(recorder.startVideoCapture) as [[StartVideoCapture]]
  expect(capture.audioStartEpochMs).toBeGreaterThanOrEqual(startedAt)
  // The time counts from the native capture, which says that it began 500 ms before its answer.
  expect(screen.getElapsedSeconds()).toBeGreaterThanOrEqual(0.5)
  await expect.poll(() => order).toContain('sound')

  // The system may correct its clock while the recording runs.
  const { now } = Date
  // From here on the wall clock is an hour behind. Times already handed out, such as
  // audioStartEpochMs, are not.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now() - HOUR)
  onTestFinished(() => clock.mockRestore())
  screen.pause()
  // Taken from the shifted clock as well, so the difference below is the true length of the pause.
  const pausedAt = Date.now()
  await expect.poll(() => order.at(-1)).toBe('pause native')
  await expect.poll(() => Date.now() - pausedAt).toBeGreaterThan(100)
  screen.resume()
  await expect.poll(() => order).toContain('resume native')
  const [[, resumedStart]] = fakeDesktop.callsOf(recorder.resumeVideoCapture) as [[string, number]]
  // The new start is the old one plus the pause, on a clock an hour behind. Adding the hour and
  // taking away the old start leaves the pause, which lasted more than 100 ms.
  expect(resumedStart + HOUR - Number(capture.audioStartEpochMs)).toBeGreaterThan(100)
  await finalizeScreenRecording(screen)
  expect(order.slice(-3)).toEqual(['stop', 'stop native', 'convert'])
})

test('Windows: a screen that can’t be recorded leaves no sound running', async () => {
  serveNative({ ok: false, error: 'no displays available' })
  const screen = createScreenRecorder('win32')
  await expect(screen.start({ ...OPTIONS, audio: constantStream(0.1) })).rejects.toThrow('no displays available')
  // Nothing after 'start native': no sound was sent, and there is no session to stop.
  expect([screen.getState(), screen.getSessionId(), order]).toEqual(['idle', null, ['start native']])
})

test('Windows: when the display can’t be recorded either, the page’s recording goes on', async () => {
  captureDisplay(BLACK)
  serveNative({ ok: false, error: 'no displays available' })
  const { screen, told } = await record(WINDOW, 'win32')
  // The black window is noticed and its display refused, so all that is left is to warn and go on.
  await expect.poll(() => told).toContain('black')
  await finalizeScreenRecording(screen)
  expect(order.slice(-3)).toEqual(['stop', 'join', 'convert'])
})

const GPU = { healthy: true, reason: 'healthy' as const, videoEncode: 'enabled', sampledWithWindow: true }

// A healthy card keeps the recorder's own encoder. A black one shows only during the recording, so
// the recorder changes over and says so. A card known to be unhealthy leads to the joined way from
// the start, with nothing to report.
test.each([
  { name: 'a sound encoder', gpu: GPU, colour: COLOURS, isJoined: false, fallsBack: false },
  {
    name: 'a black encoder',
    gpu: { ...GPU, debugForceEncoderBlack: true as const },
    colour: COLOURS,
    isJoined: true,
    fallsBack: true,
  },
  {
    name: 'no graphics card',
    gpu: { ...GPU, healthy: false, reason: 'gl-none' as const },
    colour: COLOURS,
    isJoined: true,
    fallsBack: false,
  },
])('macOS: $name', async ({ gpu, colour, isJoined, fallsBack }) => {
  captureDisplay(colour)
  fakeDesktop.handle(system.getGpuCaptureHealth, () => gpu)
  const { screen, told } = await record({ audio: constantStream(0.1) }, 'darwin')
  await hasVideo()
  expect(screen.isCanvasVideoMux()).toBe(isJoined)
  expect(told.some((each) => Array.isArray(each) && each[0] === 'encoder fallback')).toBe(fallsBack)
  // The last lag reported counts, and no report at all counts as 0.
  const lag = fakeDesktop.callsOf(recorder.setPictureLag).at(-1)?.[1] ?? 0
  expect(lag > 0).toBe(fallsBack)
})

/** A WebM's head, and one block at that time. */
const FILM_OF_10_S = Uint8Array.from(
  '1a45dfa380 1f43b67501ffffffffffffff e7822710 a38481000080'.match(/[\da-f]{2}/g) ?? [],
  (byte) => Number.parseInt(byte, 16),
)

// Each list holds the answers to successive requests for data, where an empty string is an empty
// slice. The second list is far longer than needed, so that something is left over when the
// waiting ends in time.
test.each([
  { name: 'waits for those not yet encoded', encoded: ['', '', '', '', 'first', '', '', 'next'], isAllAwaited: true },
  {
    name: 'waits no more when the film reaches the present',
    encoded: [FILM_OF_10_S, ...Array.from({ length: 50 }, () => ['', '', '', 'later']).flat()],
    isAllAwaited: false,
  },
  { name: 'still waits for the last one then', encoded: [FILM_OF_10_S, '', '', 'last'], isAllAwaited: true },
])('a recorder that is stopped throws pictures away, so Stop $name', async ({ encoded, isAllAwaited }) => {
  // Gives away one entry of the list for each request, but only while paused. A request during the
  // recording gets an empty slice and uses up no entry.
  class BusyRecorder extends EventTarget {
    state = 'recording'
    ondataavailable = (_event: { data: Blob }) => {}
    constructor(readonly stream: MediaStream) {
      super()
    }
    start() {}
    pause() {
      this.state = 'paused'
    }
    requestData() {
      this.ondataavailable({ data: new Blob(this.state === 'paused' ? [encoded.shift() ?? ''] : []) })
    }
    stop() {
      this.state = 'inactive'
    }
  }
  // Put in place before the file starts to record, so that it gets this recorder instead of the
  // browser's.
  vi.stubGlobal('MediaRecorder', BusyRecorder)
  onTestFinished(() => void vi.unstubAllGlobals())
  const sent: Uint8Array[] = []
  const file = new SlicedFile('video', (bytes) => sent.push(bytes), console.error)
  file.record(new MediaStream(), {})
  // The length asked for lies 100 ms beyond the 10 s that the long film reaches, so being close is
  // enough to count as the present.
  await file.encodeRest(10_100)
  file.stop()
  // An empty list means that the file went on asking until the last entry was out.
  expect(encoded.length === 0).toBe(isAllAwaited)
  // Polled, because reading a blob takes a moment and the bytes are sent after that.
  await expect.poll(() => sent.length).toBeGreaterThan(isAllAwaited ? 1 : 0)
})

// The first backlog moves every second, which renews its 5 s of patience until it is empty at 9 s.
// The second gives up after those 5 s. The third has not stopped yet, so it is given 20 s and is
// done at 9 s. The last shrinks at each look, which keeps it from stalling until the ceiling ends
// it.
test.each<{ name: string; left(ms: number): number; stopsAt?: number; reason: string; before: number }>([
  { name: 'that empties', left: (ms) => Math.max(0, 9 - Math.floor(ms / 1000)), reason: 'drained', before: 9100 },
  { name: 'that stands still', left: () => 3, reason: 'stalled', before: 6000 },
  { name: 'whose last part is still encoded', left: () => 0, stopsAt: 9000, reason: 'drained', before: 9100 },
  { name: 'that never ends', left: (ms) => 1e6 - ms, reason: 'ceiling', before: CHUNK_DRAIN_HARD_CEILING_MS + 100 },
])('Stop waits for a backlog $name', async ({ left, stopsAt = 0, reason, before }) => {
  let now = 0
  const file: ChunkBacklog = {
    // Getters, because drainChunks looks at the same object again after each sleep and must find
    // it changed by then.
    get pendingChunks() {
      return left(now)
    },
    pendingBytes: 0,
    get hasStopped() {
      return now >= stopsAt
    },
  }
  // Sleeping moves the fake clock on and returns at once, so a minute of waiting costs the test no
  // real time.
  const sleep = async (ms: number) => {
    now += ms
  }
  expect(await drainChunks([file], { now: () => now, sleep })).toMatchObject({ reason })
  // The margin above the expected end leaves room for the 25 ms steps in which drainChunks looks.
  expect(now).toBeLessThan(before)
})
