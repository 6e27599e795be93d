import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Recognizer } from '@cloud/areas/speech/recognizer'
import { buildWindowWav, SAMPLING_RATE } from '@node/speech/window-wav'
import type { TimeSpan } from '@shared/time/spans'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { transcribeSpan } from './windows'

/** Hears each passage as one word. Like whisper, it loses what follows a long silence. */
const recognizer: Recognizer = {
  name: 'forgetful',
  canDecodeRepeatedly: true,
  async decode(pcm) {
    const samples = new Int16Array(pcm.buffer, pcm.byteOffset, pcm.length >> 1)
    const isLoud = (sample: number) => Math.abs(sample) > 1000
    const start = samples.findIndex(isLoud)
    let end = start
    for (let at = start; at >= 0 && at < samples.length && at - end < 3 * SAMPLING_RATE; at++) {
      if (isLoud(samples[at] ?? 0)) end = at
    }
    const word = { text: 'spoken', start: start / SAMPLING_RATE, end: end / SAMPLING_RATE, confidence: 1 }
    return { words: start < 0 ? [] : [word], language: 'en' }
  },
  close: async () => {},
}

// biome-ignore format: a table
test.each<{ name: string; spoken: [number, number][]; span: TimeSpan; heard?: [number, number][] }>([
  { name: 'sentences far apart', spoken: [[1, 3], [13, 15], [21, 22.5]], span: { start: 0, end: 24 } },
  { name: 'a sentence after a long silence, across two windows', spoken: [[23, 30]], span: { start: 0, end: 40 } },
  { name: 'nothing but a last word', spoken: [[1, 8]], span: { start: 7.5, end: 8 }, heard: [[7.5, 8]] },
  { name: 'an empty room', spoken: [], span: { start: 0, end: 60 } },
])('no word is lost in $name', async ({ spoken, span, heard = spoken }) => {
  const samples = Int16Array.from({ length: 60 * SAMPLING_RATE }, (_, at) => {
    const isSpoken = spoken.some(([start, end]) => at >= start * SAMPLING_RATE && at < end * SAMPLING_RATE)
    return (isSpoken ? 8000 : 20) * (at % 2 === 0 ? 1 : -1)
  })
  const file = join(temporaryFolder(), 'sound.wav')
  await writeFile(file, buildWindowWav(samples))
  let calls = 0
  // Every other window finds the engine dead; the next call starts it again.
  const decode: Recognizer['decode'] = (pcm) =>
    calls++ % 2 === 0 ? Promise.reject(new Error('The engine has died')) : recognizer.decode(pcm)
  const { words } = await transcribeSpan({ ...recognizer, decode }, file, span)
  expect(words.map(({ start, end }) => [start, end].map((time) => Math.round(time * 10) / 10))).toEqual(heard)
})
