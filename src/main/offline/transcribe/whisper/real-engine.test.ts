import { execFileSync } from 'node:child_process'
import { copyFileSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getSetting, setSetting } from '@main/database/settings'
import { listRecordedEngineChildren } from '@main/offline/engine/run-engine'
import { getUserDataDir } from '@main/shell'
import { openTestDatabase } from '@test/fixtures/database'
import { speak, speech, testModels } from '@test/fixtures/engines'
import { installTestEngine } from '@test/fixtures/installed-engine'
import { installFakeShell } from '@test/fixtures/shell'
import { wordErrors } from '@test/fixtures/speech-scores'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sliceWav } from '../audio/wav-file'
import { WhisperCliTranscriber } from './whisper-cli-transcriber'

vi.setConfig({ testTimeout: 120_000 })

const FIRST_VOICE = [
  'Good morning everyone.',
  'Anna will send the report on Monday.',
  'Peter, can you review the plan?',
  'We agreed to finish the contract next month.',
  'The budget is almost done.',
]
const SECOND_VOICE = [
  'The next topic is the website.',
  'We need three more weeks.',
  'David will check the invoice tomorrow.',
  'The design is too expensive.',
  'That is all for today.',
]

let folder: string
let transcriber: WhisperCliTranscriber

const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...args], { cwd: folder })

beforeEach(async () => {
  installFakeShell()
  openTestDatabase()
  installTestEngine(getUserDataDir())
  folder = temporaryFolder()
  transcriber = new WhisperCliTranscriber({ describeMachine: async () => ({ physicalCores: 1, logicalCores: 1 }) })
  await transcriber.load(testModels.whisperNotes)
})

afterEach(() => {
  expect(readdirSync(join(getUserDataDir(), 'temporary'))).toEqual([])
  expect(listRecordedEngineChildren()).toEqual([])
})

/** Two voices, the second 20 dB quieter, with 12 s of room noise between them. */
function recordConversation(path: string) {
  const lines = (voice: 'slt' | 'rms', texts: string[]) => texts.map((text) => ({ voice, text }))
  const scratch = temporaryFolder()
  const first = speak(lines('slt', FIRST_VOICE), join(scratch, 'first.wav'))
  const second = speak(lines('rms', SECOND_VOICE), join(scratch, 'second.wav'))
  const noise = { start: first.truth.duration, end: first.truth.duration + 12 }
  const mix =
    'anoisesrc=r=16000:d=12:c=pink:a=0.005:seed=1[room];[1]volume=-20dB[quiet];[0][room][quiet]concat=n=3:v=0:a=1'
  ffmpeg('-i', first.path, '-i', second.path, '-filter_complex', mix, '-c:a', 'libopus', path)
  const later = second.truth.segments.map((line) => ({ ...line, start: line.start + noise.end }))
  return { script: [...first.truth.segments, ...later], noise }
}

async function shortMeeting(name: string) {
  const script = speech.meeting.truth.segments.slice(0, 3)
  const path = join(folder, name)
  await sliceWav(speech.meeting.path, 0, (script.at(-1)?.end ?? 0) + 0.2, path)
  return { path, script }
}

test('a conversation with a quiet voice and a noisy pause becomes timed text', async () => {
  const name = '-it\'s "our"\nmeeting.webm'
  const { script, noise } = recordConversation(join(folder, name))
  const percents: number[] = []

  const { segments, language } = await transcriber.transcribe(join(folder, name), {
    language: 'en',
    onProgress: (percent) => percents.push(percent),
  })

  const { words, errors } = wordErrors(script, segments)
  expect(errors).toBeLessThanOrEqual(words * 0.1)
  expect(segments.filter(({ start, end }) => end > noise.start + 0.5 && start < noise.end - 0.5)).toEqual([])
  expect(script.filter((line) => !segments.some(({ start }) => Math.abs(start - line.start) <= 0.5))).toEqual([])
  expect(language).toBe('en')
  expect(percents).toEqual([...new Set(percents)].sort((a, b) => a - b))
  expect(percents.filter((percent) => percent > 50 && percent < 100)).not.toEqual([])
  expect(percents.at(-1)).toBe(100)
  expect(readdirSync(folder)).toEqual([name])
  expect(getSetting('whisper_backend_active')).toBe('cpu')
})

test.each([
  { name: 'people', model: testModels.whisperPeople },
  { name: 'meeting', model: testModels.whisperNotes },
] as const)('$name, which the bare engine gets right, loses at most 2 words in 100', async ({ name, model }) => {
  await transcriber.load(model)
  const { segments } = await transcriber.transcribe(speech[name].path)
  const { words, errors } = wordErrors(speech[name].truth.segments, segments)
  expect(errors).toBeLessThanOrEqual(words * 0.02)
})

test('a WAV in a dialect gives text, and the files of its owner stay as they are', async () => {
  const { path } = await shortMeeting('talk.wav')
  const sound = readFileSync(path)
  writeFileSync(`${path}.json`, 'mine')
  setSetting('local_batch_levelled_chunks', 'false')

  const { segments, language } = await transcriber.transcribe(path, { language: 'de_ch' })

  expect(segments).not.toEqual([])
  expect(language).toBe('de')
  expect(readFileSync(path).equals(sound)).toBe(true)
  expect(readFileSync(`${path}.json`, 'utf8')).toBe('mine')
})

test('a source that is removed in mid-job is transcribed to its end', async () => {
  const { path, script } = await shortMeeting('talk.wav')
  const { segments } = await transcriber.transcribe(path, { onProgress: () => rmSync(path, { force: true }) })
  expect(wordErrors(script, segments).errors).toBeLessThanOrEqual(1)
})

test('silence gives no text', async () => {
  ffmpeg('-f', 'lavfi', '-i', 'anullsrc=r=16000:cl=mono', '-t', '2', 'silence.wav')
  const result = await transcriber.transcribe(join(folder, 'silence.wav'), { language: 'en' })
  expect(result).toEqual({ language: 'en', duration_seconds: 2, segments: [] })
})

test('a damaged model fails with the reason and the way out', async () => {
  const { path } = await shortMeeting('talk.wav')
  copyFileSync(path, join(folder, 'model.bin'))
  await transcriber.load(join(folder, 'model.bin'))
  await expect(transcriber.transcribe(path)).rejects.toThrow(
    /^whisper-cli exited 3: .*failed to initialize.*download the speech model anew/s,
  )
})
