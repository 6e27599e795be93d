/*
 * Checks how a voice sample is recorded, when it ends and what its bytes hold. The recordings run
 * either on a fake capture graph that is fed frames, or on a faked main process that records a
 * running conversation. Pure helpers for the end of a clip, the WAV file and the removal of pauses
 * are tested on fixed numbers. Lengths follow from 16-bit samples at 16,000 a second: 32,000 bytes
 * a second, or 3200 for each fed frame of 100 ms.
 */
import { offlineSpeakers } from '@bridge/namespaces/offline/speakers'
import { frameIsVoice } from '@shared/live-speakers/voice-level'
import { FakeCaptureGraph } from '@test/pages/fake-capture-graph'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, test } from 'vitest'
import {
  captureFinished,
  pcm16WavBlob,
  startVoiceSample,
  VOICE_SAMPLE_CANCELLED,
  voiceSecondsNeeded,
  withoutPauses,
} from './sample'

const OPTIONS = { targetMs: 1000, maxMs: 60_000 }
const QUIET = 0

test('a clip ends at a pause after enough speech, and holds everything up to there', async () => {
  const graph = new FakeCaptureGraph()
  const heard: number[] = []
  const capture = await startVoiceSample({ ...OPTIONS, onProgress: (ms) => heard.push(ms) }, async () => graph)
  graph.feed(5)
  graph.feed(4, QUIET)
  graph.feed(6)
  // Only the 5 and 6 voiced frames count, not the 4 quiet ones. The target of 1000 ms is passed,
  // yet the graph stays open until a pause follows.
  await expect.poll(() => heard.at(-1)).toBe(1100)
  expect(graph.isClosed).toBe(false)

  graph.feed(6, QUIET)
  // 5 + 4 + 6 + 6 frames: the pauses are kept as well.
  expect((await capture.done).byteLength).toBe(21 * 3200)
  expect(graph.isClosed).toBe(true)
})

test('cancelling releases the microphone at once, and finishing early keeps what was said', async () => {
  const [cancelled, finished] = [new FakeCaptureGraph(), new FakeCaptureGraph()]
  const first = await startVoiceSample(OPTIONS, async () => cancelled)
  first.cancel()
  // Checked before anything is awaited, so the release has to happen within `cancel` itself.
  expect(cancelled.isClosed).toBe(true)
  await expect(first.done).rejects.toThrow(VOICE_SAMPLE_CANCELLED)

  const second = await startVoiceSample(OPTIONS, async () => finished)
  finished.feed(3)
  second.finish()
  expect((await second.done).byteLength).toBe(3 * 3200)
})

test('a running conversation is recorded in place of the microphone, and let go when its caller leaves', async () => {
  // The handler returns this same object each time, so setting `full` later changes the next
  // progress reply. 200 voiced ms stay below the target and cannot end the clip.
  const levels = { ok: true as const, voicedMs: 200, quietMs: 0, totalMs: 300, full: false }
  fakeDesktop.handle(offlineSpeakers.captureStart, () => ({ ok: true as const, id: 'one', sessionId: 'talk' }))
  fakeDesktop.handle(offlineSpeakers.captureProgress, () => levels)
  fakeDesktop.handle(offlineSpeakers.captureTake, () => ({ ok: true as const, pcm: new Uint8Array([1, 2]) }))
  fakeDesktop.handle(offlineSpeakers.captureCancel, () => ({ ok: true }))
  const neverOpened = () => Promise.reject(new Error('The microphone was opened'))

  const left = await startVoiceSample(OPTIONS, neverOpened)
  left.cancel()
  await expect(left.done).rejects.toThrow(VOICE_SAMPLE_CANCELLED)
  expect(fakeDesktop.callsOf(offlineSpeakers.captureCancel)).toEqual([['one']])

  const full = await startVoiceSample(OPTIONS, neverOpened)
  levels.full = true
  expect([...(await full.done)]).toEqual([1, 2])
  // Still the one call from before: a capture that was taken is not cancelled too.
  expect(fakeDesktop.callsOf(offlineSpeakers.captureCancel)).toHaveLength(1)

  // Asking for the microphone passes over the conversation, although `captureStart` would accept.
  await expect(startVoiceSample({ ...OPTIONS, source: 'microphone' }, neverOpened)).rejects.toThrow(/was opened/)
})

test.each([
  [{ voicedMs: 5000, quietMs: 500, totalMs: 6000 }, false],
  [{ voicedMs: 5000, quietMs: 600, totalMs: 6000 }, true],
  [{ voicedMs: 1000, quietMs: 0, totalMs: 8000 }, true],
])('%j is the end: %s', (levels, isEnd) => {
  // With enough speech, 500 quiet ms do not end the clip but 600 do. In the third case the total
  // reaches `maxMs`, which ends it despite too little speech.
  expect(captureFinished(levels, { targetMs: 5000, maxMs: 8000 })).toBe(isEnd)
})

test('the file that the service gets is a WAV with the given samples', async () => {
  const file = new DataView(await pcm16WavBlob(new Int16Array([1, -1, 7]), 48_000).arrayBuffer())
  // 44 header bytes and three samples of 2 bytes make 50; 48,000 samples a second make 96,000
  // bytes. Offset 46 is the second sample.
  expect([file.byteLength, file.getUint32(28, true), file.getUint32(40, true), file.getInt16(46, true)]).toEqual([
    50, 96_000, 6, -1,
  ])
  expect([frameIsVoice(new Int16Array()), voiceSecondsNeeded(3.2), voiceSecondsNeeded(12)]).toEqual([false, 7, 0])
})

test('a clip without its pauses keeps what was said, with a little room around it', () => {
  const second = (value: number) => new Int16Array(16_000).fill(value)
  const clip = Int16Array.from([0, 0, 900, 0, 0, 0, 900].flatMap((value) => [...second(value)]))
  const bytes = withoutPauses(new Uint8Array(clip.buffer), 500)
  // Two seconds of speech, plus half a second before and after the first and before the last,
  // which ends the clip: 2 + 3 × 0.5.
  expect(bytes.byteLength / 32_000).toBe(3.5)
  expect(withoutPauses(new Uint8Array(second(0).buffer), 500).byteLength).toBe(0)
})
