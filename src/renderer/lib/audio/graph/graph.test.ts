/*
 * Checks the PCM encoder on computed samples, then whole capture graphs fed by synthetic streams.
 * Device access is replaced by mocks of `getUserMedia` and `enumerateDevices` and by handlers on
 * the fake desktop, while the sound runs through a real audio context. Each constant stream
 * carries a known level, so a reading of 0.25 or 0.5 tells which source is heard at that point.
 * Sound arrives in real time, so expectations about it poll instead of reading once.
 */
import { systemLoopback } from '@bridge/namespaces/audio'
import { LOOPBACK_LABEL } from '@shared/audio/loopback'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { constantStream } from '@test/pages/sound'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { PcmFrame } from '../capture-graph'
import { openCaptureGraph, openPreviewGraph } from './open'
import { PcmEncoder } from './pcm-encoder'
import { startMicTestCapture } from './test-capture'

/**
 * Records the order of message types and joins the samples of the audio messages into one list. An
 * encoder begins paused and would only count idle time, so it is resumed before it is handed out.
 */
function createEncoder() {
  const messages: string[] = []
  const samples: number[] = []
  const encoder = new PcmEncoder((message) => {
    messages.push(message.type)
    if (message.type === 'audio') samples.push(...new Int16Array(message.buffer))
  })
  encoder.onMessage({ type: 'pause', isPaused: false })
  return { encoder, messages, samples }
}

/**
 * The encoder takes 48 samples for each millisecond, so 130 ms come to 6240 of them.
 */
const constant = (ms: number, value: number) => new Float32Array(ms * 48).fill(value)

/**
 * Restores the real method when the test ends. A second call within a test changes what later
 * requests get, and streams that are already open stay as they are.
 */
function openMicrophoneWith(open: MediaDevices['getUserMedia']) {
  const spy = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(open)
  onTestFinished(() => spy.mockRestore())
  return spy
}

// The encoder puts out 16,000 samples a second, which can hold nothing above 8000 Hz. Without the
// filter 9000 Hz would come back as 7000 Hz and 15,000 Hz as 1000 Hz, so both must be gone, while
// 6200 Hz must pass nearly whole.
test.each([
  { hertz: 300, least: 0.99, most: 1.01 },
  { hertz: 6200, least: 0.98, most: 1.01 },
  { hertz: 9000, least: 0, most: 0.001 },
  { hertz: 15_000, least: 0, most: 0.001 },
])('$hertz Hz reaches the frames with $least to $most of its level', ({ hertz, least, most }) => {
  const { encoder, samples } = createEncoder()
  encoder.push(Float32Array.from({ length: 9600 }, (_, at) => 0.5 * Math.sin((2 * Math.PI * hertz * at) / 48_000)))
  // The 9600 input samples give 3200 output samples. The first half is skipped because the filter
  // starts on an empty history, and the step into the tone would add to the peak. A sine of 0.5
  // peaks near 16,384 in 16 bits.
  const share = Math.max(...samples.slice(1600)) / 16_384
  expect(share).toBeGreaterThanOrEqual(least)
  expect(share).toBeLessThanOrEqual(most)
})

test('a pause leaves out exactly its own sound, and the end of the last frame is filled with silence', () => {
  const { encoder, messages, samples } = createEncoder()
  // Fills one frame of 100 ms and leaves 30 ms in the next, so the pause begins in the middle of a
  // frame.
  encoder.push(constant(130, 0.25))
  encoder.onMessage({ type: 'pause', isPaused: true })
  encoder.push(constant(110, -1))
  encoder.onMessage({ type: 'pause', isPaused: false })
  encoder.push(constant(50, 0.25))
  // Takes the recorded sound from 180 ms to 200 ms. Samples that are not finite count as silence,
  // as otherwise one of them would spoil each sum of the filter that it takes part in.
  encoder.push(constant(20, Number.NaN))
  encoder.push(constant(50, 3))
  encoder.onMessage({ type: 'finish' })

  // The first 130 ms give one frame and the 110 ms of pause one idle message. The next 70 ms
  // complete the second frame, and finishing sends the last 50 ms in a third.
  expect(messages).toEqual(['audio', 'idle', 'audio', 'audio', 'finished'])
  // 0.25 times 32,767 rounds to 8192. The first 50 samples are left out while the filter fills. A
  // trace of the paused -1 would show at 130 ms as another value.
  expect(new Set(samples.slice(50, 180 * 16))).toEqual(new Set([8192]))
  // At 195 ms the filter holds nothing but the silenced samples. The last sample before 250 ms
  // shows 3 cut down to full scale, and the one after it is the padding.
  expect([samples[195 * 16], samples[250 * 16 - 1], samples[250 * 16]]).toEqual([0, 32_767, 0])
})

test('the graph delivers frames on one clock, only ticks while paused, and leaves a caller’s stream alone', async () => {
  const stream = constantStream(0.25)
  const graph = await openPreviewGraph(stream)
  const frames: PcmFrame[] = []
  const [onTick, onPaused] = [vi.fn(), vi.fn()]
  graph.on('frame', (frame) => frames.push(frame))
  graph.on('tick', onTick)
  graph.on('paused', onPaused)
  // More than one tick shows that the clock runs although the graph has not been resumed, and
  // still no frame may have come.
  await expect.poll(() => onTick.mock.calls.length).toBeGreaterThan(1)
  expect(frames).toEqual([])

  graph.setPaused(false)
  await expect.poll(() => frames.length > 2 && frames.at(-1)?.samples[800]).toBe(8192)
  await expect.poll(() => graph.readLevel('mix')).toBeCloseTo(0.25)
  await graph.finish()
  // Start times count recorded sound only, so the ticks before the resume must not shift the first
  // frame from 0.
  expect(frames.map(({ startMs }) => startMs)).toEqual(frames.map((_, index) => index * 100))
  expect(graph.positionMs).toBe(frames.length * 100)
  expect(onPaused.mock.calls).toEqual([[false], [true]])

  await graph.close()
  // The preview graph works on clones of the caller's tracks. Closing ends the clone, and the
  // caller's own stream stays active.
  expect([graph.context.state, graph.tracks.microphone?.readyState, stream.active]).toEqual(['closed', 'ended', true])
})

test('a microphone that opens after the start was given up, or after the graph was closed, is released', async () => {
  // Takes the resolver of the latest pending request, so the test decides when the microphone is
  // granted.
  let grant = (_stream: MediaStream) => {}
  const getUserMedia = openMicrophoneWith(() => new Promise((resolve) => (grant = resolve)))
  const [late, first, second] = [constantStream(0), constantStream(0), constantStream(0)]
  const start = new AbortController()
  const opening = openCaptureGraph({ source: 'microphone', signal: start.signal })
  start.abort(new Error('Stopped'))
  await expect(opening).rejects.toThrow('Stopped')
  // The start has already been rejected by now. The stream that still arrives finds the failure
  // signal aborted and is stopped at once.
  grant(late)
  await expect.poll(() => late.active).toBe(false)

  // Holds for one request, so the graph opens with `first` and the switch after it waits for
  // `grant` again.
  getUserMedia.mockResolvedValueOnce(first)
  const graph = await openCaptureGraph({ source: 'microphone' })
  const switching = graph.switchMicDevice()
  await graph.close()
  grant(second)
  expect(await switching).toMatchObject({ ok: false })
  expect([first.active, second.active]).toEqual([false, false])
})

test('a recording keeps to its microphone when that is opened again, and takes the default one only while it is gone', async () => {
  const asked: unknown[] = []
  let isConnected = true
  const spy = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async ({ audio } = {}) => {
    const wanted = (audio as MediaTrackConstraints).deviceId
    asked.push(wanted)
    // `Object` turns the missing constraint of a request for the default microphone into an empty
    // object, so reading `exact` can't throw.
    if (Object(wanted).exact === 'headset' && !isConnected) throw new DOMException('gone', 'OverconstrainedError')
    return constantStream(0.25)
  })
  onTestFinished(() => spy.mockRestore())
  const headset = { exact: 'headset' }

  const graph = await openCaptureGraph({ source: 'microphone', micDeviceId: 'headset' })
  await graph.switchMicDevice()
  isConnected = false
  await graph.switchMicDevice()
  expect(graph.micFellBack).toBe(true)
  isConnected = true
  await graph.switchMicDevice()
  // The first three requests are the start, the switch while connected and the one that fails. The
  // fourth falls back to the default, and the fifth finds the headset again.
  expect([asked, graph.micFellBack]).toEqual([[headset, headset, headset, undefined, headset], false])

  // On Linux the default one may then be our own device, whose place another microphone takes.
  fakeDesktop.handle(systemLoopback.getDefaultDeviceNames, () => ({ input: LOOPBACK_LABEL, output: null }))
  const webcam = { kind: 'audioinput', deviceId: 'webcam', label: 'Webcam' } as MediaDeviceInfo
  const listing = vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue([webcam])
  onTestFinished(() => listing.mockRestore())
  isConnected = false
  await graph.switchMicDevice()
  isConnected = true
  await graph.switchMicDevice()
  // The headset fails and the default is tried, but it goes by the loopback's name, so the webcam
  // is asked for by its id. The next switch still wants the headset, not the webcam.
  expect(asked.slice(5)).toEqual([headset, undefined, { exact: 'webcam' }, headset])
  await graph.close()
})

test('a chosen microphone takes the place of the default one once it is connected and can be opened', async () => {
  let inputs: MediaDeviceInfo[] = []
  let isFree = false
  const opened: string[] = []
  openMicrophoneWith(async ({ audio } = {}) => {
    const { exact } = Object((audio as MediaTrackConstraints).deviceId)
    if (exact && !isFree) throw new DOMException('in use', 'NotReadableError')
    // Reached only by requests that succeed, so refused attempts at the headset leave no entry.
    opened.push(exact ?? 'default')
    return constantStream(exact ? 0.5 : 0.25)
  })
  const listing = vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockImplementation(async () => inputs)
  onTestFinished(() => listing.mockRestore())

  const graph = await openCaptureGraph({ source: 'microphone', micDeviceId: 'headset' })
  const track = graph.tracks.microphone
  await graph.returnToOwnMic()
  inputs = [{ kind: 'audioinput', deviceId: 'headset', label: 'Headset' } as MediaDeviceInfo]
  await graph.returnToOwnMic()
  // Neither an absent headset nor one that is listed but in use may cost the recording its working
  // microphone. It must be the same track, still live.
  expect([graph.tracks.microphone === track, track?.readyState, opened]).toEqual([true, 'live', ['default']])

  isFree = true
  await graph.returnToOwnMic()
  // A second call on the chosen microphone must not open it again, hence the single `headset`
  // entry below.
  await graph.returnToOwnMic()
  expect([opened, graph.micFellBack]).toEqual([['default', 'headset'], false])
  await expect.poll(() => graph.readLevel('microphone')).toBeCloseTo(0.5)
  await graph.close()
})

test.each([
  { title: 'joins the microphone as soon as its device is there', hasDevice: true },
  { title: 'that cannot be recorded leaves the microphone alone', hasDevice: false },
])('the computer’s sound $title', async ({ hasDevice }) => {
  fakeDesktop.settings = { aec_enabled: 'false' }
  // On a busy machine the microphone may be heard before the device is asked for.
  let addDevice = () => {}
  const device = new Promise<void>((resolve) => (addDevice = resolve))
  fakeDesktop.handle(systemLoopback.acquireLoopbackDevice, async () => {
    await device
    if (!hasDevice) throw new Error('No sound server')
    return { leaseId: 'lease', label: 'Loopback' }
  })
  const [voice, call] = [constantStream(0.25), constantStream(0.5)]
  const loopback = { kind: 'audioinput', deviceId: 'loopback', label: 'Loopback' } as MediaDeviceInfo
  const listing = vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue([loopback])
  onTestFinished(() => listing.mockRestore())
  openMicrophoneWith(async () => voice)

  // With `startsWithMicrophone` the graph is ready as soon as the microphone is, though the
  // loopback device is still held back by the promise above.
  const graph = await openCaptureGraph({ source: 'both', micDeviceId: 'usb', startsWithMicrophone: true })
  const onFellBack = vi.fn()
  graph.on('system-fell-back', onFellBack)
  graph.setPaused(false)
  await expect.poll(() => graph.readLevel('mix')).toBeCloseTo(0.25)
  expect(graph.readLevel('system')).toBe(0)

  // The microphone is open by now, so the next stream handed out is the one for the computer's
  // sound.
  openMicrophoneWith(async () => call)
  addDevice()
  await expect
    .poll(() => (hasDevice ? graph.readLevel('system') : onFellBack.mock.calls.length))
    .toBe(hasDevice ? 0.5 : 1)
  expect([graph.systemFellBack, graph.buses.system !== null]).toEqual([!hasDevice, hasDevice])
  await expect.poll(() => graph.readLevel('microphone')).toBeCloseTo(0.25)
  await graph.close()
  // Closing releases what the graph opened. Without a device nobody asked for `call`, so it is
  // still active.
  expect([voice.active, call.active]).toEqual([false, !hasDevice])
})

test('a microphone that another program holds at the start joins the computer’s sound once it is free', async () => {
  fakeDesktop.settings = { aec_enabled: 'false' }
  fakeDesktop.handle(systemLoopback.acquireLoopbackDevice, () => ({ leaseId: 'lease', label: 'Loopback' }))
  const loopback = { kind: 'audioinput', deviceId: 'loopback', label: 'Loopback' } as MediaDeviceInfo
  const listing = vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue([loopback])
  onTestFinished(() => listing.mockRestore())
  const [voice, call] = [constantStream(0.25), constantStream(0.5)]
  let isFree = false
  const spy = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async ({ audio } = {}) => {
    const { exact } = Object((audio as MediaTrackConstraints).deviceId)
    if (exact === 'loopback') return call
    if (exact === 'usb' && isFree) return voice
    // Refuses the default microphone too, so there is nothing to fall back to and the graph starts
    // on the computer's sound alone.
    throw new DOMException('in use', 'NotReadableError')
  })
  onTestFinished(() => spy.mockRestore())

  const graph = await openCaptureGraph({ source: 'both', micDeviceId: 'usb', startsWithMicrophone: true })
  graph.setPaused(false)
  await expect.poll(() => graph.readLevel('system')).toBeCloseTo(0.5)
  expect([graph.tracks.microphone, graph.readLevel('microphone'), graph.micLabel]).toEqual([null, 0, null])
  expect(await graph.switchMicDevice()).toMatchObject({ ok: false })
  isFree = true
  expect(await graph.switchMicDevice()).toMatchObject({ ok: true })
  await expect.poll(() => graph.readLevel('microphone')).toBeCloseTo(0.25)
  // The computer's sound alone gives 0.5, so a level above 0.6 needs the microphone in the mix as
  // well.
  await expect.poll(() => graph.readLevel('mix')).toBeGreaterThan(0.6)
  await graph.close()
  expect([voice.active, call.active]).toEqual([false, false])
})

test('the microphone test keeps a playable clip and releases the microphone, and fails without one', async () => {
  const stream = constantStream(0.25)
  const getUserMedia = openMicrophoneWith(async () => stream)
  // Wraps the usual opener to get at the graph's position, which the capture itself is not asked
  // for here.
  let recordedMs = () => 0
  const capture = await startMicTestCapture({}, async (options) => {
    const graph = await openCaptureGraph(options)
    recordedMs = () => graph.positionMs
    return graph
  })
  // Gives `false` until half a second is recorded, which fails the match and keeps the poll going.
  // That leaves enough sound for a clip.
  await expect.poll(() => recordedMs() > 500 && capture.level()).toBeCloseTo(0.25)
  const { blob, ...findings } = await capture.stop()

  expect(findings).toMatchObject({ systemAudio: false, echo: 'off', micFellBack: false })
  // Decoding rejects when the blob is no readable audio. The context's length of one sample does
  // not limit the decoded clip.
  const clip = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(await blob.arrayBuffer())
  expect(clip.duration).toBeGreaterThan(0)
  expect(stream.active).toBe(false)

  getUserMedia.mockRejectedValue(new DOMException('', 'NotFoundError'))
  await expect(startMicTestCapture({})).rejects.toMatchObject({ code: 'no-audio-source' })
})
