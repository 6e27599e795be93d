import type { RecognizedSpeech, Recognizer } from '@cloud/areas/speech/recognizer'
import type { TurnFrame } from '@shared/cloud/relay'
import { expect, test, vi } from 'vitest'
import { StreamTranscriber } from './stream-transcriber'
import { UtteranceSplitter } from './utterances'

/** Stretches of constant level, each as seconds and level. */
function sound(...stretches: [number, number][]): Buffer {
  return Buffer.concat(
    stretches.map(([seconds, level]) => Buffer.from(new Int16Array(seconds * 16_000).fill(level).buffer)),
  )
}

function heard(text: string): RecognizedSpeech {
  const words = text.split(' ').filter(Boolean)
  return { language: 'en', words: words.map((text, index) => ({ text, start: index / 2, end: (index + 1) / 2 })) }
}

function transcribe(decode: Recognizer['decode'], canDecodeRepeatedly = false) {
  const close = vi.fn(async () => {})
  const open = vi.fn(async () => ({ name: 'scripted', canDecodeRepeatedly, decode, close }))
  const turns: TurnFrame[] = []
  const listener = { onTurn: (turn: TurnFrame) => void turns.push(turn), onProgress: vi.fn(), onFailure: vi.fn() }
  return { transcriber: new StreamTranscriber(open, listener), turns, open, close, ...listener }
}

test.each([
  [
    'at a pause, and skips silence',
    sound([1, 0], [2, 3000], [2, 0]),
    ['silent 0.75', '2.5', 'silent 0.75', 'silent 0.75', 'silent 0.25'],
  ],
  ['at a pause in a noisy room', sound([1, 400], [2, 3000], [1, 400], [1, 3000]), ['3.25', '1.75']],
  ['endless sound where it is quietest', sound([10, 3000], [0.1, 2000], [4, 3000]), ['10.1', '4']],
  ['nothing from a soft, even voice', sound([2, 90]), ['2']],
])('the splitter cuts %s', (_, pcm, expected) => {
  const splitter = new UtteranceSplitter()
  const utterances = [...splitter.push(pcm.subarray(0, 777)), ...splitter.push(pcm.subarray(777)), ...splitter.flush()]
  expect(utterances.map(({ pcm, isSilent }) => `${isSilent ? 'silent ' : ''}${pcm.length / 32_000}`)).toEqual(expected)
  expect(Buffer.concat(utterances.map(({ pcm }) => pcm)).equals(pcm)).toBe(true)
})

test('a growing turn settles the words that two decodes agree on, and is taken back when they were none', async () => {
  const answers = ['we art', 'we are here', '']
  const { transcriber, turns } = transcribe(async () => heard(answers.shift() ?? ''), true)
  transcriber.push(sound([1, 0], [1, 3000]))
  await expect.poll(() => turns).toHaveLength(1)
  transcriber.push(sound([1, 3000]))
  await expect.poll(() => turns).toHaveLength(2)
  await transcriber.endTurn()
  expect(turns[1]?.words.map((word) => [word.start, word.word_is_final])).toEqual([
    [750, true],
    [1250, false],
    [1750, false],
  ])
  expect(turns[2]).toMatchObject({ turn_order: 0, end_of_turn: true, transcript: '' })
})

test('utterances that waited are decoded at once, and still get a turn each', async () => {
  const decode = vi.fn(async () => heard('one two three four'))
  const { transcriber, turns } = transcribe(decode)
  transcriber.push(sound([0.1, 0], [0.75, 3000], [0.6, 0], [1, 3000]))
  await transcriber.endTurn()
  expect(turns.map(({ transcript }) => transcript)).toEqual(['one two', 'three four'])
  expect(decode).toHaveBeenCalledOnce()
})

test('a recognizer that crashes is started again, and one that crashes twice ends the stream', async () => {
  const decode = vi.fn<Recognizer['decode']>().mockRejectedValue(new Error('crashed'))
  decode.mockRejectedValueOnce(new Error('crashed')).mockResolvedValueOnce(heard('still here'))
  const { transcriber, turns, open, close, onFailure, onProgress } = transcribe(decode)
  for (const _ of [1, 2]) {
    transcriber.push(sound([1, 3000]))
    await transcriber.endTurn()
  }
  await transcriber.close()
  expect(turns).toMatchObject([{ transcript: 'still here' }])
  expect(onProgress).toHaveBeenCalledExactlyOnceWith(32_000)
  expect(onFailure).toHaveBeenCalledOnce()
  expect(close).toHaveBeenCalledTimes(open.mock.calls.length)
})

test('sound does not pile up behind a recognizer that hangs', () => {
  const { transcriber, onFailure } = transcribe(() => new Promise(() => {}))
  transcriber.push(sound([120, 3000]))
  expect(onFailure).not.toHaveBeenCalled()
  transcriber.push(sound([120, 3000]))
  expect(onFailure).toHaveBeenCalledOnce()
})
