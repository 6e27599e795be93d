import { setImmediate as nextTurn } from 'node:timers/promises'
import type { DiarizationProvider } from '@node/speakers/diarization-provider'
import type { WhisperTranscriber } from '@node/speech/transcriber'
import { expect, test, vi } from 'vitest'
import { OfflineTranscriptionService, resolveParallelMode } from './transcription-service'

const GIB = 2 ** 30
const REQUEST = { audioPath: 'call.wav', sttModelPath: 'speech.bin', diarizationModelPath: '{}' }

/** Scripted engines, for the failures and the amounts of memory that the real ones can't be made to show. */
function setUp({ totalGib = 32, text = 'Good morning.' } = {}) {
  const steps: string[] = []
  const transcriber = {
    load: async () => {},
    unload: vi.fn(async () => {}),
    cancel: vi.fn(() => true),
    transcribe: vi.fn<WhisperTranscriber['transcribe']>(async (_path, options) => {
      await nextTurn()
      options?.onProgress?.(50)
      steps.push('words')
      return { language: 'en', duration_seconds: 2, segments: [{ start: 0, end: 2, text, words: [] }] }
    }),
  }
  const diarizer = {
    load: async () => {},
    unload: vi.fn(async () => {}),
    diarize: vi.fn<DiarizationProvider['diarize']>(async () => {
      steps.push('speakers')
      return [{ start: 0, end: 2, speaker: 'SPEAKER_03' }]
    }),
  }
  const memory = { totalBytes: totalGib * GIB, freeBytes: 4 * GIB }
  const service = new OfflineTranscriptionService(transcriber, diarizer, () => memory)
  const errors = vi.fn()
  service.on('error', errors)
  return { service, transcriber, diarizer, steps, errors }
}

test.each([
  { wish: undefined, total: 8 * GIB, free: 4 * GIB, parallel: true, reason: 'default' },
  { wish: true, total: 4 * GIB, free: 4 * GIB, parallel: false, reason: 'low_memory(4gib<8gib)' },
  { wish: true, total: 8 * GIB, free: 4 * GIB - 1, parallel: false, reason: 'low_free_memory(4gib<4gib)' },
  { wish: false, total: 64 * GIB, free: 60 * GIB, parallel: false, reason: 'caller_opt_out' },
])('side by side: $reason', ({ wish, total, free, parallel, reason }) => {
  expect(resolveParallelMode(wish, { totalBytes: total, freeBytes: free })).toEqual({ parallel, reason })
})

test('a small computer finds the speakers after the words, on one rising bar', async () => {
  const { service, steps } = setUp({ totalGib: 4 })
  const bar: string[] = []
  service.on('progress', ({ stage, percent }) => bar.push(`${stage} ${percent}`))
  await service.transcribe(REQUEST)
  expect(steps).toEqual(['words', 'speakers'])
  expect(bar.join()).toBe('loading_models 0,transcribing 10,transcribing 45,diarizing 98,aligning 99,finalizing 100')
})

test.each([
  { mode: 'beside the words', totalGib: 32, failures: 1, speaker: 'Speaker A' },
  { mode: 'beside the words', totalGib: 32, failures: 2, speaker: 'UNKNOWN' },
  { mode: 'after the words', totalGib: 4, failures: 1, speaker: 'UNKNOWN' },
])('$failures failures of the diarizer $mode give $speaker', async ({ totalGib, failures, speaker }) => {
  const { service, diarizer, errors } = setUp({ totalGib })
  for (let count = 0; count < failures; count++) diarizer.diarize.mockRejectedValueOnce(new Error('no model'))
  expect((await service.transcribe(REQUEST)).segments).toMatchObject([{ text: 'Good morning.', speaker }])
  expect(errors).not.toHaveBeenCalled()
})

test.each([
  { model: 'whisper-edda.gguf', lines: ['Speaker A: Is it done?', 'Speaker B: Yes, since Monday.'] },
  // Its lines have times of their own.
  { model: 'whisper-small.gguf', lines: ['Speaker A: Is it done? Yes, since Monday.'] },
])('a long line of $model that holds two speakers becomes $lines', async ({ model, lines }) => {
  const { service, transcriber, diarizer } = setUp()
  const line = { start: 0, end: 28, text: 'Is it done? Yes, since Monday.', words: [] }
  transcriber.transcribe.mockResolvedValueOnce({ language: 'da', duration_seconds: 28, segments: [line] })
  diarizer.diarize.mockResolvedValueOnce([
    { start: 0, end: 14, speaker: 'SPEAKER_00' },
    { start: 14, end: 28, speaker: 'SPEAKER_01' },
  ])
  const { segments } = await service.transcribe({ ...REQUEST, sttModelPath: model })
  expect(segments.map(({ speaker, text }) => `${speaker}: ${text}`)).toEqual(lines)
})

test('a failed recognition does not wait for the speakers, and unloads both engines', async () => {
  const { service, transcriber, diarizer, errors } = setUp()
  diarizer.diarize.mockReturnValueOnce(new Promise(() => {}))
  transcriber.transcribe.mockRejectedValueOnce(new Error('boom'))
  await expect(service.transcribe(REQUEST)).rejects.toThrow('boom')
  for (const mock of [errors, transcriber.unload, diarizer.unload]) expect(mock).toHaveBeenCalledOnce()
})

test('a cancel while only the speakers are left ends the call, even when the engine throws at it', async () => {
  const { service, transcriber, diarizer, errors } = setUp({ totalGib: 4 })
  const replies: boolean[] = []
  transcriber.cancel.mockImplementation(() => expect.unreachable())
  diarizer.diarize.mockImplementation(async (_path, options) => {
    replies.push(service.cancel('another call'), service.cancelActive())
    options?.signal?.throwIfAborted()
    return []
  })
  await expect(service.transcribe(REQUEST)).rejects.toThrow(/^cancelled$/)
  expect(replies).toEqual([false, true])
  expect(errors).not.toHaveBeenCalled()
})

test('a second call is refused while the first goes on, whose runaway repetition is collapsed', async () => {
  const { service } = setUp({ text: `good${' morning'.repeat(20)}` })
  const first = service.transcribe(REQUEST)
  await expect(service.transcribe(REQUEST)).rejects.toThrow('already in progress')
  expect((await first).segments[0]?.text.match(/morning/g)?.length).toBeLessThan(5)
})
