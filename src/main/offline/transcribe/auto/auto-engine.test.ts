/** With a stand-in for llama-server, which exists only for Windows and macOS. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { WhisperTranscribeOptions, WhisperTranscriber } from '@node/speech/transcriber'
import { readWavLayout, wavDuration } from '@node/speech/wav-file'
import type { EngineRunStats } from '@shared/models/auto-engine'
import type { TimeSpan } from '@shared/time/spans'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { writeTone } from '@test/fixtures/tones'
import { waitUntil } from '@test/fixtures/wait-until'
import { beforeEach, expect, test } from 'vitest'
import { type AutoEngineDeps, AutoEngineTranscriber } from './auto-engine-transcriber'
import { DEFAULT_AUTO_ROUTES, decideHindiOverUrdu, parseQwenAsrOutput } from './languages'

/** A text; `die` ends the program, `hang` never answers. */
type Answer = string

/** The model file is its script. What it was asked lies beside it. */
const PROGRAM = String.raw`#!${process.execPath}
const fs = require('node:fs')
const args = process.argv.slice(2)
const after = (name) => args[args.indexOf(name) + 1]
const { answers, starts = true } = JSON.parse(fs.readFileSync(after('-m'), 'utf8'))
const log = after('-m') + '.log'
const lines = () => (fs.existsSync(log) ? fs.readFileSync(log, 'utf8').split('\n').slice(0, -1) : [])
fs.appendFileSync(log, 'start\n')
if (!starts) { console.error('out of memory'); process.exit(1) }
require('node:http').createServer((request, reply) => {
  if (request.url === process.env.LLAMA_ARG_API_PREFIX + '/health') return reply.end('{"status":"ok"}')
  if (request.url !== process.env.LLAMA_ARG_API_PREFIX + '/v1/chat/completions') return reply.writeHead(404).end()
  let body = ''
  request.on('data', (text) => (body += text)).on('end', () => {
    const { messages: [{ content: [{ input_audio }] }, hint] } = JSON.parse(body)
    const seconds = (Buffer.from(input_audio.data, 'base64').length - 44) / 32000
    const answer = answers[lines().filter((line) => line !== 'start').length] ?? ''
    fs.appendFileSync(log, seconds + (hint ? ' ' + hint.content : '') + '\n')
    if (answer === 'die') process.exit(1)
    if (answer === 'hang') return
    reply.end(JSON.stringify({ choices: [{ message: { content: answer }, finish_reason: 'stop' }] }))
  })
}).listen(Number(after('--port')), after('--host'))`

/**
 * What one test changes. The rest comes from the defaults in `transcribe` below.
 */
interface Script {
  regions?: [start: number, end: number][]
  detected?: string | null
  answers?: Answer[]
  starts?: boolean
  options?: WhisperTranscribeOptions
  deps?: Partial<AutoEngineDeps>
}

let folder: string
let audioPath: string
/**
 * Filled by the shared `whisper` below, so it is emptied before each test, like `reports`.
 */
let whisperCalls: { path: string; seconds: number; language?: string }[]
let reports: EngineRunStats[]
let transcriber: AutoEngineTranscriber

beforeEach(() => {
  installFakeShell()
  folder = temporaryFolder()
  audioPath = writeTone(200, { seconds: 90 })
  whisperCalls = []
  reports = []
})

/** Hears one line from 0.5 to 3 and, in a joined file, another from 5.5 to 8. */
const whisper: WhisperTranscriber = {
  load: async () => {},
  unload: async () => {},
  async transcribe(path, { language } = {}) {
    // Measured during the call, because a joined file is gone once the call is over.
    const seconds = wavDuration(await readWavLayout(path))
    whisperCalls.push({ path, seconds, language })
    const line = (start: number, end: number) => ({ start, end, text: 'whisper', words: [] })
    return { language: 'en', duration_seconds: seconds, segments: [line(0.5, 3), line(5.5, 8)] }
  },
}

async function transcribe({ regions = [], detected = 'en', answers = [], starts, options, deps }: Script) {
  const [serverPath, modelPath] = [join(folder, 'llama-server'), join(folder, 'model.gguf')]
  // Executable, because it is started like the real program; its first line names the Node that
  // runs the tests.
  writeFileSync(serverPath, PROGRAM, { mode: 0o755 })
  // JSON leaves out an undefined `starts`, and the program then takes its own default, true.
  writeFileSync(modelPath, JSON.stringify({ answers, starts }))
  // The program reads just the file after `-m`, so the same one can stand for both.
  const files = { serverPath, modelPath, mmprojPath: modelPath }
  transcriber = new AutoEngineTranscriber({
    whisper,
    isEnabled: async () => true,
    resolveAssets: async () => ({ ...files, tier: '0.6b', gpu: false, threads: 2, routes: DEFAULT_AUTO_ROUTES }),
    findSpeech: async () => ({ regions: regions.map(([start, end]): TimeSpan => ({ start, end })), detected }),
    levelsSpeech: () => false,
    hindiOverUrdu: () => false,
    report: (stats) => reports.push(stats),
    ...deps,
  })
  await transcriber.load('whisper.bin')
  const { segments, language, engine } = await transcriber.transcribe(audioPath, options)
  return { lines: segments.map(({ start, end, text }) => `${start}-${end} ${text}`), language, engine }
}

/** A line for each start of the server, and one with the seconds and the hint of each request. */
const asked = () => {
  // The log lies on disk, so it outlives a server that dies. The program also counts its requests
  // in it to pick the next answer.
  const log = join(folder, 'model.gguf.log')
  return existsSync(log) ? readFileSync(log, 'utf8').trim().split('\n') : []
}

const TWO_REGIONS: Script['regions'] = [
  [1, 5],
  [40, 44],
]

test('each stretch of speech is asked for once, and its sentences share its time', async () => {
  const answers = ['language English<asr_text>First part. Second part.', 'language English<asr_text>Later on.']
  const { lines, language, engine } = await transcribe({ regions: TWO_REGIONS, answers })
  // The 4 seconds are shared by length: 11 of the 23 characters give 1.913 seconds, so the first
  // sentence ends at 2.913.
  expect(lines).toEqual(['1-2.913 First part.', '2.913-5 Second part.', '40-44 Later on.'])
  expect(language).toBe('en')
  expect(engine).toMatchObject({ engine: 'auto', tier: '0.6b', chunks: 2, autoChunks: 2, fallbackChunks: 0 })
  expect(reports).toEqual([engine])
  // One start, then two requests of 4 seconds without a hint.
  expect(asked()).toEqual(['start', '4', '4'])
  expect(whisperCalls).toEqual([])
})

test('whisper hears all the chunks that the model could not do in one run', async () => {
  // The first answer is empty and the second repeats one word nine times, which gives one failure
  // of each kind.
  const { lines, engine } = await transcribe({ regions: TWO_REGIONS, answers: ['', 'yeah '.repeat(9)] })
  // In the joined file the first chunk lies at 0-4 and the second at 5-9, so 0.5 becomes 1.5 and
  // 5.5 becomes 40.5.
  expect(lines).toEqual(['1.5-4 whisper', '40.5-43 whisper'])
  expect(engine).toMatchObject({ engine: 'auto', fallbackChunks: 2, fallbacks: { empty: 1, repetition: 1 } })
  // A single call with 4 seconds, a gap of 1, and 4 more.
  expect(whisperCalls).toMatchObject([{ seconds: 9 }])
  // The joined file goes away with the temporary folder of the run.
  expect(existsSync(whisperCalls[0]?.path ?? '')).toBe(false)
})

test('a server that dies is started once more, and whisper does the rest after its second death', async () => {
  const regions: Script['regions'] = [
    [1, 5],
    [40, 44],
    [80, 84],
  ]
  // Both deaths belong to the second chunk: it is asked for, the server is restarted, and it is
  // asked for again. The third chunk goes to whisper without a request.
  const { lines, engine } = await transcribe({ regions, answers: ['Kept.', 'die', 'die'] })
  expect(lines).toEqual(['1-5 Kept.', '40.5-43 whisper', '80.5-83 whisper'])
  expect(engine).toMatchObject({ restarts: 1, autoChunks: 1, fallbacks: { 'server-died': 2 } })
  expect(asked().filter((line) => line === 'start')).toHaveLength(2)
})

// The third entry is what the stats must contain. Undefined stands for no stats at all, which is
// the case when the engine is switched off.
test.each<[string, Script, Partial<EngineRunStats> | undefined]>([
  ['the engine is switched off', { deps: { isEnabled: async () => false } }, undefined],
  ['a model is missing', { deps: { resolveAssets: async () => null } }, { wholeFileReason: 'not-ready' }],
  ['whisper is better at the language', { options: { language: 'pl' } }, { wholeFileReason: 'language-routed' }],
  ['the model does not know the language', { detected: 'ur' }, { wholeFileReason: 'language-outside' }],
  ['the server does not start', { starts: false }, { wholeFileReason: 'server-start' }],
  [
    'the file turns out to be Polish',
    { answers: ['language Polish<asr_text>Tak.'] },
    { wholeFileReason: 'language-routed' },
  ],
  ['nobody speaks', { regions: [] }, { engine: 'whisper' }],
  [
    'the search for speech fails',
    { deps: { findSpeech: () => Promise.reject(new Error('no model')) } },
    { wholeFileReason: 'auto-error', error: 'no model' },
  ],
])('whisper gets the whole file when %s', async (_, script, stats) => {
  // The script comes last, so its empty `regions` replaces the two regions where nobody speaks.
  const { engine } = await transcribe({ regions: TWO_REGIONS, ...script })
  // The original file of 90 seconds and not the levelled copy, in one call, with the language as
  // the person chose it.
  expect(whisperCalls).toEqual([{ path: audioPath, seconds: 90, language: script.options?.language }])
  if (stats) expect(engine).toMatchObject({ engine: 'whisper', ...stats })
  else expect(engine).toBeUndefined()
})

test('an error of whisper is final', async () => {
  const failure = new Error('produced no transcript text')
  const failing = { ...whisper, transcribe: () => Promise.reject(failure) }
  // The script has no answers, so the server replies with empty texts and whisper fails on the
  // joined chunks. `toBe` demands the very same error object, not a wrapper.
  await expect(transcribe({ regions: TWO_REGIONS, deps: { whisper: failing } })).rejects.toBe(failure)
  // Without speech the whole file goes to whisper directly, and its error has to come through
  // unchanged here too.
  await expect(transcribe({ regions: [], deps: { whisper: failing } })).rejects.toBe(failure)
})

test('where Hindi is likelier than Urdu, the model is told so for every chunk', async () => {
  const answers = ['नमस्ते।', 'फिर मिलेंगे।']
  const script = { regions: TWO_REGIONS, detected: 'ur', answers, deps: { hindiOverUrdu: () => true } }
  // The answers name no language and the search said `ur`, so `hi` can come only from the hint.
  expect((await transcribe(script)).language).toBe('hi')
  expect(asked()).toEqual(['start', '4 language Hindi<asr_text>', '4 language Hindi<asr_text>'])
})

test('speakers who are known in time divide the chunks, and late ones have only mixed chunks done again', async () => {
  // Reads a short notation: `A0-10 B10-20` is speaker A from 0 to 10, then B from 10 to 20.
  const turns = (text: string) =>
    Array.from(text.matchAll(/(\w)(\d+)-(\d+)/g), ([, speaker = '', start, end]) => ({
      speaker,
      start: Number(start),
      end: Number(end),
    }))
  // Already resolved, so the single region is cut at 10 before anything is decoded.
  const known = { speakerTurns: Promise.resolve(turns('A0-10 B10-20')) }
  expect((await transcribe({ regions: [[0, 20]], answers: ['One.', 'Two.'], options: known })).lines).toEqual([
    '0-10 One.',
    '10-20 Two.',
  ])

  // A new folder means a new log; in the old one the requests of the first run would shift the
  // answers.
  folder = temporaryFolder()
  let arrive = (_: ReturnType<typeof turns>) => {}
  const speakerTurns = new Promise<ReturnType<typeof turns>>((resolve) => {
    // Lets the test decide when the speakers arrive.
    arrive = resolve
  })
  const regions: Script['regions'] = [
    [0, 20],
    [40, 60],
  ]
  // Answers go by the order of the requests: the first two belong to the early plan, the last two
  // to the halves of the second region.
  const run = transcribe({ regions, answers: ['', '', 'Three.', 'Four.'], options: { speakerTurns } })
  // Three lines are one start and two requests, so the early plan has been asked for in full
  // before the speakers arrive.
  await waitUntil('both chunks to be asked for', () => asked().length === 3)
  // A alone speaks in 0-20, so that chunk is kept. The change at 50 lies inside 40-60, so that one
  // is done again in two parts.
  arrive(turns('A0-50 B50-70'))
  const { lines, engine } = await run
  // The kept chunk had an empty answer and goes to whisper. It starts at 0 and is alone in the
  // joined file, so its times stay as they are.
  expect(lines).toEqual(['0.5-3 whisper', '5.5-8 whisper', '40-50 Three.', '50-60 Four.'])
  // One kept chunk and two redone ones. The empty answer for 40-60 was dropped with its chunk and
  // is not counted.
  expect(engine).toMatchObject({ chunks: 3, autoChunks: 2, fallbacks: { empty: 1 } })
})

test.each<[string, Script]>([
  ['a chunk is being decoded', { answers: ['hang'] }],
  ['the speakers never arrive', { answers: ['One.', 'Two.'], options: { speakerTurns: new Promise(() => {}) } }],
])('a cancel ends the call while %s', async (_, script) => {
  const run = transcribe({ regions: TWO_REGIONS, ...script })
  // One line for the start and one for each scripted answer, so the cancel comes when the last
  // request has been made.
  await waitUntil('the last request', () => asked().length === 1 + (script.answers?.length ?? 0))
  expect(transcriber.cancel()).toBe(true)
  await expect(run).rejects.toMatchObject({ code: 'CANCELLED' })
  // A cancel must not be taken for a failure of the engine, which would send the file to whisper.
  expect(whisperCalls).toEqual([])
  // The first cancel has ended the run, so there is nothing left to stop.
  expect(transcriber.cancel()).toBe(false)
})

// `None` is kept as the name but gives no language code, and a text without the marker is taken
// whole. Spaces around the text are cut off.
test.each([
  ['language English<asr_text> Good morning. ', { language: 'en', languageName: 'English', text: 'Good morning.' }],
  ['language None<asr_text>', { language: null, languageName: 'None', text: '' }],
  [' No marker ', { language: null, languageName: null, text: 'No marker' }],
])('the model’s answer "%s" is understood', (raw, answer) => {
  expect(parseQwenAsrOutput(raw)).toEqual(answer)
})

// Urdu among the preferred languages or a Pakistani locale outweighs a Hindi interface. Otherwise
// an Indian locale is enough, or Hindi anywhere in the preferred languages. Locales may be written
// with a hyphen or an underscore.
test.each([
  [{ uiLanguage: 'hi', preferredLanguages: ['ur-IN'] }, false],
  [{ uiLanguage: 'hi', systemLocale: 'en_PK' }, false],
  [{ uiLanguage: 'en', systemLocale: 'en-IN' }, true],
  [{ uiLanguage: 'en', preferredLanguages: ['de', 'hi-Deva'] }, true],
  [{ uiLanguage: 'en', systemLocale: 'en-GB' }, false],
])('with %j, Urdu is taken for Hindi: %s', (context, isHindi) => {
  expect(decideHindiOverUrdu(context).rerunAsHindi).toBe(isHindi)
})
