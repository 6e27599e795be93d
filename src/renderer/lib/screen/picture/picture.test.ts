/*
 * Checks the black and magenta classification and the probe verdicts on plain arrays, then frame
 * grabbing, encoder probing and the recording of a picture on streams captured from canvases. Two
 * helpers carry the later tests: one paints a moving stream, the other starts a recording whose
 * elapsed time the test supplies, so that the stall limit is reached without waiting for it. Both
 * register their own cleanup, and stubbed globals are put back when their test ends.
 */
import { recorder } from '@bridge/namespaces/recorder'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { constantStream } from '@test/pages/sound'
import { expect, onTestFinished, test, vi } from 'vitest'
import { SlicedFile } from '../recorder/slices'
import { MAC_ENCODER_PROBE_MAX_CHUNKS, probeEncoder, sampleEncodedVideo } from './encoder-probe'
import { FrameGrabTimeoutError, FrameGrabUnsupportedError, grabTrackFrame } from './frame-grab'
import { classifyFrameBlack, computeFrameLumaStats, isSentinelFrame } from './luma'
import { evaluateMacEncoderProbes, evaluateWindowCaptureProbes } from './probes'
import { ScreenPicture } from './screen-picture'
import { openSoftwareCanvas } from './software-canvas'
import { readFramePixels } from './still'

/**
 * One opaque RGBA pixel per level. With equal channels the luma is the level itself, as the three
 * weights add up to 1.
 */
const gray = (...levels: number[]) => levels.flatMap((level) => [level, level, level, 255])
/**
 * Sixty equal pixels keep one outlier from moving the mean much: 17 among zeros gives 17 / 61,
 * about 0.28, so only the limit on the maximum can reject it.
 */
const many = (level: number, ...others: number[]) => gray(...Array(60).fill(level), ...others)

// Dark grey fails on its mean of 3, though its maximum is far below 16. Three values make no whole
// pixel, so the statistics are null, which doesn't count as black.
test.each([
  ['black', many(0), true],
  ['almost black', many(1), true],
  ['dark grey', many(3), false],
  ['black with a faint spot', many(0, 15), true],
  ['black with a pointer', many(0, 17), false],
  ['nothing', [0, 0, 0], false],
])('%s counts as black: %s', (_name, pixels, isBlack) => {
  expect(classifyFrameBlack(pixels)).toBe(isBlack)
})

test('a frame’s brightness, and the magenta of a frame that could not be read', () => {
  expect(computeFrameLumaStats(gray(255))).toEqual({ mean: 255, max: 255, stdDev: 0, count: 1 })
  expect(computeFrameLumaStats([])).toBeNull()
  const magenta = [255, 0, 255, 255]
  // One pixel that isn't magenta is enough to make the whole frame an ordinary one.
  expect([isSentinelFrame([...magenta, ...magenta]), isSentinelFrame([...magenta, ...gray(0)])]).toEqual([true, false])
})

// Failed grabs count towards the four samples that a fallback needs. A missing ImageCapture
// overrides that count, and a single sample with content overrides everything.
test.each([
  [['content'], 'healthy'],
  [['uniform-black', 'uniform-black', 'content'], 'healthy'],
  [['uniform-black', 'grab-failed', 'uniform-black', 'grab-failed'], 'fallback'],
  [['uniform-black', 'uniform-black', 'uniform-black'], 'pending'],
  [['uniform-black', 'uniform-black', 'uniform-black', 'no-imagecapture'], 'inconclusive'],
] as const)('a window that gave %j is %s', (samples, verdict) => {
  expect(evaluateWindowCaptureProbes(samples)).toBe(verdict)
})

test.each([
  [['uniform-black', 'content', 'uniform-black'], 'healthy'],
  [['uniform-black', 'uniform-black', 'uniform-black'], 'fallback'],
  [['uniform-black', 'uniform-black'], 'inconclusive'],
] as const)('an encoder that wrote %j is %s', (samples, verdict) => {
  expect(evaluateMacEncoderProbes(samples)).toBe(verdict)
})

/** Moving, or no frames would come. */
function paintedStream(colour: (frame: number) => string): MediaStream {
  const canvas = Object.assign(document.createElement('canvas'), { width: 320, height: 180 })
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  let frame = 0
  // The frame number goes up with each painting, so a colour function can make successive pictures
  // differ.
  const draw = () => {
    context.fillStyle = colour(frame++)
    context.fillRect(0, 0, 320, 180)
  }
  draw()
  const timer = setInterval(draw, 30)
  const stream = canvas.captureStream(30)
  onTestFinished(() => {
    clearInterval(timer)
    for (const track of stream.getTracks()) track.stop()
  })
  return stream
}

/**
 * The colour alternates between levels 0 and 1, so the canvas keeps changing while each picture
 * stays uniformly black.
 */
const BLACK = (frame: number) => (frame % 2 ? '#000000' : '#010101')
const COLOURS = (frame: number) => `hsl(${frame * 5} 90% 50%)`

test.each(['ImageCapture', 'MediaStreamTrackProcessor'])(
  'a frame is read with %s, and the track goes on',
  async (api) => {
    // grabTrackFrame prefers ImageCapture, so the other way of reading is reached only when that
    // is hidden.
    if (api === 'MediaStreamTrackProcessor') vi.stubGlobal('ImageCapture', undefined)
    onTestFinished(() => void vi.unstubAllGlobals())
    const [track] = paintedStream(() => '#ff0000').getVideoTracks() as [MediaStreamTrack]
    expect((await readFramePixels(track, { width: 1, height: 1 }))[0]).toBeGreaterThan(240)
    // The processor path stops its track when done. That must be the clone, or a grab would end
    // the recording's own picture.
    expect(track.readyState).toBe('live')
  },
)

test('a first frame is also read when it comes after the browser has given up on it', async () => {
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d')
  // At a rate of 0 the stream sends a frame only when requestFrame is called, so the test decides
  // when the first one comes.
  const [track] = canvas.captureStream(0).getVideoTracks() as [CanvasCaptureMediaStreamTrack]
  const startedAt = Date.now()
  const timer = setInterval(() => {
    // At 2.5 seconds the browser's own two-second limit has passed, so the frame can only be had
    // by a retry in grabPatiently. The default timeout would have run out too, hence the 20
    // seconds below.
    if (Date.now() - startedAt < 2500) return
    context?.fillRect(0, 0, 10, 10)
    track.requestFrame()
  }, 50)
  onTestFinished(() => clearInterval(timer))
  expect((await grabTrackFrame(track, 20_000)).width).toBe(canvas.width)
})

test('a track without frames, and a browser that can read none, are told apart', async () => {
  const [track] = document.createElement('canvas').captureStream(0).getVideoTracks() as [MediaStreamTrack]
  await expect(grabTrackFrame(track, 50)).rejects.toThrow(FrameGrabTimeoutError)
  vi.stubGlobal('ImageCapture', undefined)
  // Both have to be hidden: without ImageCapture alone, the processor would still be tried.
  vi.stubGlobal('MediaStreamTrackProcessor', undefined)
  onTestFinished(() => void vi.unstubAllGlobals())
  await expect(grabTrackFrame(track)).rejects.toThrow(FrameGrabUnsupportedError)
})

test.each([
  { what: 'black', colour: BLACK, isBlack: true },
  { what: 'a picture', colour: COLOURS, isBlack: false },
])('an encoder that writes $what is recognised before the file begins', async ({ colour, isBlack }) => {
  const send = vi.fn()
  const file = new SlicedFile('video', send, console.error)
  const onBlack = vi.fn()
  probeEncoder(file, { onBlack })
  file.record(paintedStream(colour), { mimeType: 'video/webm;codecs=vp8' })
  // Either outcome ends the wait. The next line then demands exactly one of them: black is
  // reported before the file begins, and a real picture begins it without a report.
  await expect.poll(() => onBlack.mock.calls.length > 0 || file.isBegun).toBe(true)
  expect([onBlack.mock.calls.length > 0, file.isBegun]).toEqual([isBlack, !isBlack])
  file.stop()
  await expect.poll(() => send.mock.calls.length).toBeGreaterThan(1)
})

test('an encoder without a verdict in time keeps its video, in order', async () => {
  const sent: number[] = []
  const file = new SlicedFile('video', (bytes) => sent.push(bytes.length), console.error)
  // The sampling never settles, so the probe can't reach a verdict from it.
  probeEncoder(file, { onBlack() {}, sampleVideo: () => new Promise(() => {}) })
  file.record(paintedStream(COLOURS), { mimeType: 'video/webm;codecs=vp8' })
  // Waiting for this many slices before the stop shows that the video flows during the recording,
  // not just at its end.
  await expect.poll(() => sent.length).toBeGreaterThanOrEqual(MAC_ENCODER_PROBE_MAX_CHUNKS)
  file.stop()
})

function recordPicture(display: MediaStream, sound: MediaStream, elapsedSeconds: () => number) {
  const events = { sessionId: () => 's', elapsedSeconds, onBegun() {}, callbacks: () => ({}), onEnded() {} }
  const options = { sourceId: 'screen:0:0', displayId: '', frameRate: 15, resolution: '480p' } as const
  // Without a GPU verdict no encoder probe is attached, and delivery by the page together with a
  // sound stream starts the timer that rescues a stalled recorder.
  const plan = { route: 'chromium', delivery: 'page', gpu: null } as const
  const picture = new ScreenPicture(plan, display, { ...options, microphone: true, systemAudio: false }, events)
  const file = new SlicedFile('video', () => {}, console.error)
  const soundFile = new SlicedFile('audio', () => {}, console.error)
  fakeDesktop.handle(recorder.setPictureLag, () => {})
  picture.record(file, sound, soundFile)
  onTestFinished(() => {
    file.stop()
    picture.close()
  })
  return { picture, file, soundFile }
}

test('a picture that is recorded without its sound, as neither came, is in step from its first frame on', async () => {
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d')
  const display = canvas.captureStream(0)
  const [track] = display.getVideoTracks() as [CanvasCaptureMediaStreamTrack]
  // As if the sound had waited for its picture for eight seconds already.
  const startedAt = Date.now() - 8000
  const elapsedSeconds = () => (Date.now() - startedAt) / 1000
  const lags = () => fakeDesktop.callsOf(recorder.setPictureLag).map(([, seconds]) => seconds)
  recordPicture(display, new AudioContext().createMediaStreamDestination().stream, elapsedSeconds)

  // Time starts at eight seconds, so the first tick of the rescue timer already finds the recorder
  // stalled and reports a first lag.
  await expect.poll(lags).toHaveLength(1)
  // The frame has to come more than 0.4 seconds after that report, or the lag would not be
  // corrected. Waiting 0.6 leaves a margin.
  await expect.poll(() => elapsedSeconds() - (lags()[0] ?? 0)).toBeGreaterThan(0.6)
  const firstFrameAt = elapsedSeconds()
  const timer = setInterval(() => {
    context?.fillRect(0, 0, 10, 10)
    track.requestFrame()
  }, 50)
  onTestFinished(() => clearInterval(timer))
  // Exactly two reports are expected, the second no earlier than the moment before the first frame
  // was painted.
  await expect.poll(lags).toEqual([expect.any(Number), expect.toSatisfy((lag: number) => lag >= firstFrameAt)])
})

test('a film whose beginning is still being looked at after eight seconds keeps its recorder', async () => {
  let held = 0
  // Time jumps from 0 to 8 once slices are held, so from then on only the holding keeps the rescue
  // from starting a second recorder.
  const { picture, file } = recordPicture(paintedStream(COLOURS), constantStream(0.1), () => (held > 0 ? 8 : 0))
  file.hold((slices) => {
    held = slices.length
  })
  await expect.poll(() => held).toBeGreaterThan(3)
  // A rescue would have changed this to joined.
  expect(picture.delivery).toBe('page')
})

test('a film that has its sound keeps its recorder, however late the first picture is encoded', async () => {
  const elapsedSeconds = vi.fn(() => 8)
  const display = document.createElement('canvas').captureStream(0)
  const { picture, soundFile } = recordPicture(display, constantStream(0.1), elapsedSeconds)
  soundFile.isBegun = true
  // Each tick of the rescue timer reads the time once, and a rescue reads it again. By the second
  // call a wrong rescue would therefore show in the delivery.
  await expect.poll(() => elapsedSeconds.mock.calls.length).toBeGreaterThan(1)
  expect(picture.delivery).toBe('page')
})

test('the software canvas shows what the display shows', async () => {
  const canvas = await openSoftwareCanvas(
    paintedStream(() => '#00ff00'),
    30,
  )
  onTestFinished(canvas.close)
  const [track] = canvas.stream.getVideoTracks() as [MediaStreamTrack]
  const [red, green] = await readFramePixels(track, { width: 1, height: 1 })
  // The limits leave room for small colour shifts. A missing value becomes NaN and fails both
  // comparisons.
  expect([Number(red) < 20, Number(green) > 230]).toEqual([true, true])
})

test('what can’t be decoded gives no samples', async () => {
  // An empty list makes evaluateMacEncoderProbes answer inconclusive, so unreadable video isn't
  // mistaken for a black one.
  expect(await sampleEncodedVideo([new Blob(['no video'])])).toEqual([])
})
