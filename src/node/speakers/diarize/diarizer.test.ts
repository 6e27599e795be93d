/** On the real engine. The models were trained on these voices: they show that nothing is lost, not how well it hears. */
import { copyFileSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { sliceWav } from '@node/speech/wav-file'
import { wavHeader } from '@shared/audio/wav'
import type { DiarizeProgress } from '@shared/speakers/progress'
import { DEFAULT_SPEAKER_EMBEDDING_ID } from '@shared/speakers/speaker-models'
import { cosineSimilarity } from '@shared/speakers/vectors'
import { speech, testModels } from '@test/fixtures/engines'
import { speakerAgreement } from '@test/fixtures/speech-scores'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { describe, expect, onTestFinished, test } from 'vitest'
import { mergeSegmentSpeakers } from '../align'
import type { DiarizationModelPaths } from '../diarization-provider'
import { type DiarizerSettings, SherpaOnnxDiarizer } from './sherpa-onnx-diarizer'

const { meeting, longMeeting } = speech
const TWO_WINDOWS = { chunking: { minChunkedSec: 0, chunkSec: 35, overlapSec: 10 } }

async function loadDiarizer(settings?: DiarizerSettings, models?: Partial<DiarizationModelPaths>) {
  const embedding = join(temporaryFolder(), `${DEFAULT_SPEAKER_EMBEDDING_ID}.onnx`)
  copyFileSync(testModels.embeddingPeople, embedding)
  const diarizer = new SherpaOnnxDiarizer(settings)
  onTestFinished(() => diarizer.unload())
  await diarizer.load(JSON.stringify({ segmentation: testModels.segmentation, embedding, ...models }))
  return diarizer
}

function writeFile(content: string | Uint8Array): string {
  const path = join(temporaryFolder(), 'file')
  writeFileSync(path, content)
  return path
}

function writeSilence(seconds: number, sampleRate = 16_000): string {
  const samples = Buffer.alloc(seconds * sampleRate * 2)
  const header = wavHeader({ channels: 1, sampleRate, blockAlign: 2, bitsPerSample: 16 }, samples.length)
  return writeFile(Buffer.concat([header, samples]))
}

function childProcesses(): string {
  return readFileSync('/proc/thread-self/children', 'utf8')
}

describe('finding speakers', { timeout: 120_000 }, () => {
  test.each([
    { name: 'in one run', settings: {}, total: 1 },
    { name: 'across windows', settings: TWO_WINDOWS, total: 2 },
  ])('the lines of a meeting get their three speakers $name', async ({ settings, total }) => {
    const reports: DiarizeProgress[] = []
    const diarizer = await loadDiarizer(settings)
    const turns = await diarizer.diarize(meeting.path, { numSpeakers: 3, onProgress: (now) => reports.push(now) })

    const { segments } = meeting.truth
    const { speakers, share } = speakerAgreement(segments, mergeSegmentSpeakers(segments, turns))
    expect(speakers).toBe(3)
    expect(share).toBeGreaterThan(0.9)
    expect(turns[0]?.speaker).toBe('SPEAKER_00')
    expect([reports[0], reports.at(-1)]).toMatchObject([
      { done: 0, total },
      { done: total, total, running: 0 },
    ])
    expect(childProcesses()).toBe('')
  })

  test.each([0, 0.01, 12])('%d s of silence have no speakers', async (seconds) => {
    expect(await (await loadDiarizer()).diarize(writeSilence(seconds))).toEqual([])
  })

  test('one sentence has one speaker, whatever count is given', async () => {
    const clip = writeFile('')
    await sliceWav(meeting.path, 0, meeting.truth.segments[0]?.end ?? 0, clip)
    const turns = await (await loadDiarizer()).diarize(clip, { numSpeakers: 20 })
    expect(new Set(turns.map(({ speaker }) => speaker))).toEqual(new Set(['SPEAKER_00']))
  })

  test('voice vectors tell people apart, and too little speech gives none', async () => {
    const [first, ...rest] = meeting.truth.segments
    const [same, other] = [true, false].map((isSame) =>
      rest.find((line) => (line.speaker === first?.speaker) === isSame),
    )
    const speakers = [first, same, other, { start: 1, end: 1.5 }].map((line, id) => ({
      id: `${id}`,
      ranges: [[line?.start ?? 0, line?.end ?? 0] as [number, number]],
    }))
    const embedded = await new SherpaOnnxDiarizer().embedSpeakers(meeting.path, testModels.embeddingPeople, speakers)
    const likeness = (index: number) => cosineSimilarity(embedded[0]?.vector ?? [], embedded[index]?.vector ?? [])
    expect(likeness(1)).toBeGreaterThan(likeness(2) + 0.2)
    expect(embedded[3]).toEqual({ id: '3', seconds: 0.5, vector: null })
  })
})

describe('a failed run leaves no worker behind', { timeout: 120_000 }, () => {
  test.each([
    { name: 'a model that ends its process', models: () => ({ embedding: testModels.segmentation }), error: /exited/ },
    { name: 'a damaged model', models: () => ({ segmentation: writeFile('<html>') }), error: /./ },
    { name: 'sound of another format', audio: () => writeSilence(1, 44_100), error: /Not a 16 kHz mono/ },
    { name: 'a file that is gone', audio: () => '/nowhere.wav', error: /ENOENT/ },
    { name: 'no reply in time', settings: { workerTimeoutMs: 1, chunking: false as const }, error: /did not reply/ },
  ])('$name', async ({ settings = TWO_WINDOWS, models, audio, error }) => {
    const diarizer = await loadDiarizer(settings, models?.())
    await expect(diarizer.diarize(audio?.() ?? meeting.path)).rejects.toThrow(error)
    expect(childProcesses()).toBe('')
  })

  test.each(['signal', 'unload'])('a cancel by %s', async (way) => {
    const controller = new AbortController()
    const diarizer = await loadDiarizer(TWO_WINDOWS)
    const outcome = diarizer.diarize(longMeeting.path, { signal: controller.signal }).catch((error: unknown) => error)
    await waitUntil('a worker', () => childProcesses() !== '')
    if (way === 'signal') controller.abort()
    else await diarizer.unload()
    expect(await outcome).toMatchObject({ code: 'CANCELLED' })
    expect(childProcesses()).toBe('')
  })
})

test.each([
  ['/models/a.onnx', 'requires { segmentation, embedding } paths'],
  [' {"segmentation', 'JSON parse failed'],
  [{ segmentation: '/gone', embedding: '/lost' }, 'Segmentation model not found: /gone'],
  [{ segmentation: testModels.segmentation, embedding: '/lost' }, 'Embedding model not found: /lost'],
])('the models %j are refused', async (models, message) => {
  await expect(new SherpaOnnxDiarizer().load(models)).rejects.toThrow(message)
})
