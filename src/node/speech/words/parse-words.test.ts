import { describe, expect, test } from 'vitest'
import { buildDtwFlags, decideDtw } from './dtw'
import { parseWhisperJsonWords, parseWhisperServerWords } from './parse-words'
import { enforceWordWindowBounds, formatWindowBoundsSamples } from './window-bounds'

type Token = [text: string, start: number, end: number, anchor?: number]

const textOf = (tokens: Token[]) => tokens.map(([text]) => text).join('')
const endOf = (tokens: Token[]) => tokens.at(-1)?.[2] ?? 0

function viaCli(segments: Token[][], windowSec?: number) {
  const transcription = segments.map((tokens) => ({
    text: textOf(tokens),
    offsets: { from: 0, to: endOf(tokens) * 1000 },
    tokens: [['[_BEG_]', 0, 0] as Token, ...tokens, ['[_TT_50]', 9, 9] as Token].map(
      ([text, from, to, t_dtw = -1]) => ({
        text,
        offsets: { from: from * 1000, to: to * 1000 },
        t_dtw,
      }),
    ),
  }))
  return parseWhisperJsonWords(JSON.stringify({ transcription }), windowSec)
}

function viaServer(tokensOfSegments: Token[][], windowSec?: number) {
  const segments = tokensOfSegments.map((tokens) => ({
    text: textOf(tokens),
    end: endOf(tokens),
    words: tokens.map(([word, start, end, t_dtw = -1]) => ({ word, start, end, t_dtw })),
  }))
  return parseWhisperServerWords(JSON.stringify({ segments }), windowSec)
}

describe.each([viaCli, viaServer])('$name', (parse) => {
  test.each([
    [' Hello, world,.', 'Hello world.'],
    ['Hello, again', 'Hello again'],
    [' en, k|affe,.', 'en kaffe.'],
    [' الي|وم', 'اليوم'],
    [' long-|lasting', 'long- lasting'],
    [' lager| k,allas| [,BLANK,_,AUDIO,]|sk,orpan', 'lager kallas skorpan'],
    ['今日,は|晴れ,です', '今日は 晴れです'],
    [' [Silence]| hello|| (MUSIC PLAYING)', 'hello'],
    [' (so), he, said, (again)', '(so) he said (again)'],
  ])('the tokens %j are the words %j', (tokens, expected) => {
    const segments = tokens.split('|').map((segment) => segment.split(',').map((text): Token => [text, 0, 1]))
    expect(parse(segments).words.map(({ text }) => text)).toEqual(expected.split(' '))
  })

  test('a word lasts to its last token, and a dropped segment keeps its end', () => {
    // biome-ignore format: a table
    expect(parse([[[' world', 0.5, 0.75], ['.', 0.75, 1]], [[' [BLANK_AUDIO]', 1, 4]]])).toMatchObject({
      words: [{ text: 'world.', start: 0.5, end: 1 }],
      segmentEndTimes: [1, 4],
      segmentAnnotationDropped: 1,
    })
  })

  test('plausible anchors move their words, before the window is checked', () => {
    // biome-ignore format: a table
    const tokens: Token[] = [
      [' it', 1, 1.25, 150], ['.', 1.25, 1.5, 175], [' none', 2, 2.5], [' edge', 1, 1.5, 300], [' far', 1, 1.5, 301],
      [' inverted', 2, 1.5, 225], [' out', 3.5, 3.75, 530], [' late', 900, 901],
    ]
    const { words, dtw, wordsOutOfWindow } = parse([tokens], 4)
    expect(words.map(({ text, start, end }) => `${text} ${start}-${end}`)).toEqual([
      'it. 1.5-2',
      'none 2-2.5',
      'edge 3-3.5',
      'far 1-1.5',
      'inverted 2.25-2.25',
    ])
    expect([dtw, wordsOutOfWindow]).toEqual([{ applied: 4, missing: 2, implausible: 1 }, 2])
  })
})

test.each(['', 'no json', '{}', '[]', '{"segments":[]}', '{"text":" [BLANK_AUDIO]"}'])('%j has no words', (json) => {
  for (const parse of [parseWhisperJsonWords, parseWhisperServerWords]) {
    expect(parse(json)).toMatchObject({ words: [], segmentEndTimes: [], wordsOutOfWindow: 0 })
  }
})

test('a token without times, or a raw control character, costs no other word', () => {
  const tokens =
    '{"text":" ok\t","offsets":{"from":0,"to":1}},{"text":" bad"},{"text":" x","offsets":{"from":"x","to":2}}'
  const { words } = parseWhisperJsonWords(`{"transcription":[{"text":" ok bad x","tokens":[${tokens}]}]}`)
  expect(words.map(({ text }) => text)).toEqual(['ok'])
})

test('times outside the window are refused or repaired, and a word counts once', () => {
  const word = (text: string, start: number, end: number) => ({ text, start, end })
  const gate = enforceWordWindowBounds(
    [word('a', 9, 1), word('b', -3, 1), word('c', 0, Number.NaN), word('d', 1, 2.4)],
    2,
  )
  expect(gate).toMatchObject({ words: [word('a', 1, 2), word('d', 1, 2.4)], rejected: 2, clamped: 1 })
  expect(formatWindowBoundsSamples(gate.samples.slice(0, 2))).toBe(
    '1 letters[9.00-1.00]/win2.00:inverted_normalised 1 letters[1.00-9.00]/win2.00:end_clamped',
  )
})

test.each([
  ['true', '/models/whisper-small.gguf', 'enabled', '-dtw small -nfa'],
  ['true', 'C:\\models\\whisper-large-v3-turbo.gguf', 'enabled', '-dtw large.v3.turbo -nfa'],
  ['true', '/models/whisper-medium.gguf', 'model-unmapped', ''],
  ['TRUE', '/models/whisper-small.gguf', 'setting-off', ''],
])('DTW set to %s for %s: %s', (setting, modelPath, expected, flags) => {
  const { preset, reason } = decideDtw(setting, modelPath)
  expect([reason, buildDtwFlags(preset).join(' ')]).toEqual([expected, flags])
})
