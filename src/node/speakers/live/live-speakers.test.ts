/** The worker with the real engine and real voices. */
import { readFileSync } from 'node:fs'
import { startWorker } from '@node/processes/worker'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { SAMPLE_WINDOW_MS } from '@shared/live-speakers/params'
import { cosineSimilarity } from '@shared/speakers/vectors'
import { engine, speech, testModels } from '@test/fixtures/engines'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test } from 'vitest'
import { type LiveSpeakerWorkerOutbound, liveSpeakersWorker } from './protocol'

const BYTES_PER_SECOND = 32_000
const people = readFileSync(speech.people.path).subarray(WAV_HEADER_BYTES)
const LOAD = {
  type: 'load',
  vadModel: engine.sileroOnnx,
  embeddingModel: testModels.embeddingPeople,
  numThreads: 1,
} as const

function start() {
  const worker = startWorker(liveSpeakersWorker)
  onTestFinished(() => worker.kill())
  const replies: LiveSpeakerWorkerOutbound[] = []
  worker.on('message', (reply) => replies.push(reply))
  const until = (type: LiveSpeakerWorkerOutbound['type']) =>
    waitUntil(type, () => replies.some((reply) => reply.type === type))
  return { worker, replies, until }
}

test('what is sent before the models are loaded is heard afterwards, in order and on the clock of the reset', async () => {
  const { worker, replies, until } = start()
  worker.post({ type: 'reset', atSamples: 16_000 })
  worker.post({ ...LOAD })
  worker.post({ ...LOAD })
  worker.post({ type: 'reset', atSamples: 32_000 })
  // An odd length and odd boundaries, as a page may send them.
  for (let at = 0; at < 24 * BYTES_PER_SECOND; at += 3210) {
    worker.post({ type: 'pcm', pcm: people.subarray(at, Math.min(at + 3210, 24 * BYTES_PER_SECOND)) })
  }
  worker.post({ type: 'sample', id: 'silence', pcm: new Uint8Array(2 * BYTES_PER_SECOND) })
  worker.post({ type: 'sample', id: 'voice', pcm: people.subarray(0, 10 * BYTES_PER_SECOND) })
  await waitUntil('both samples', () => replies.filter(({ type }) => type === 'sample').length === 2)
  await until('loaded')

  const hops = replies.filter((reply) => reply.type === 'hop')
  expect(replies.map(({ type }) => type)).toEqual(['loaded', ...hops.map(() => 'hop'), 'sample', 'sample'])
  expect(hops.map(({ endMs }) => endMs)).toEqual(hops.map((_, index) => 2500 + 500 * index))
  expect(hops).toHaveLength(48)

  const [silence, voice] = replies.filter((reply) => reply.type === 'sample')
  expect(silence).toEqual({ type: 'sample', id: 'silence', voicedMs: 0, levelDb: -120, vector: null, windows: [] })
  expect(voice?.windows).toHaveLength(Math.floor((voice?.voicedMs ?? 0) / SAMPLE_WINDOW_MS))

  // The operator speaks until 11 s, the reader from 12 s to 19 s.
  const vectorAt = (sec: number) => hops.find(({ endMs }) => endMs === 2000 + sec * 1000)?.vector ?? null
  const [operator, reader, again] = [vectorAt(4), vectorAt(16), vectorAt(9)]
  if (!operator || !reader || !again || !voice?.vector) throw new Error('A voice was not measured')
  for (const vector of [operator, reader, voice.vector]) expect(Math.hypot(...vector)).toBeCloseTo(1, 5)
  expect(cosineSimilarity([...operator], [...again])).toBeGreaterThan(0.6)
  expect(cosineSimilarity([...operator], [...reader])).toBeLessThan(0.5)
  expect(vectorAt(11.5)).toBeNull()
})

test('a model that cannot be loaded is one error', async () => {
  const { worker, replies, until } = start()
  worker.post({ ...LOAD, vadModel: '/nowhere.onnx' })
  await until('error')
  expect(replies).toHaveLength(1)
})
