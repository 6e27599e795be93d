/** What the engines deliver must still be there in the stored transcript. */
import { readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { HubTranscribeRequest } from '@bridge/namespaces/offline/hub'
import { readSetting } from '@main/database/settings'
import { resolveDiarizationModelPaths } from '@main/offline/speakers/model-paths'
import { findSpeakersBare, runBare, runBareFfmpeg } from '@test/fixtures/bare-engines'
import { engine, speak, speech, testModels } from '@test/fixtures/engines'
import { speakerAgreement, wordErrors } from '@test/fixtures/speech-scores'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import type { RunningApp } from '../support/running-app'
import { readStoredTranscript } from '../support/stored-transcript'
import { launchReady, transcribeFile, watchJobs } from '../support/transcription-steps'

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

/**
 * Returns what was stored together with every progress percentage in order of arrival, so that a
 * test can judge both the result and the way to it.
 */
async function storeTranscript(app: RunningApp, path: string, options?: Partial<HubTranscribeRequest>) {
  const page = await app.mainPage()
  // Watching begins before the file is handed over, or early progress could pass unheard.
  const jobs = await watchJobs(page)
  expect(await transcribeFile(page, path, options)).toMatchObject({ ok: true })
  // Only after the job's ending are the collected events complete and the transcript there to be
  // read.
  const ending = await jobs.ending()
  const percents = (await jobs.events()).flatMap((event) => (event.type === 'progress' ? event.percent : []))
  return { ...readStoredTranscript(app.userDataDir, ending), percents }
}

/** Two voices, the second 20 dB quieter, with 12 s of room noise between them. */
async function recordConversation(path: string) {
  const lines = (voice: 'slt' | 'rms', texts: string[]) => texts.map((text) => ({ voice, text }))
  const scratch = temporaryFolder()
  const first = speak(lines('slt', FIRST_VOICE), join(scratch, 'first.wav'))
  const second = speak(lines('rms', SECOND_VOICE), join(scratch, 'second.wav'))
  // The length of the first recording decides where the pause lies. If it lasts 15 s, the noise
  // runs from 15 to 27.
  const noise = { start: first.truth.duration, end: first.truth.duration + 12 }
  // Lowers the second recording and joins first voice, noise and quiet voice in that order. The
  // fixed seed gives the same noise on each run, and its 12 s must agree with the 12 added to
  // `noise.end`.
  const mix =
    'anoisesrc=r=16000:d=12:c=pink:a=0.005:seed=1[room];[1]volume=-20dB[quiet];[0][room][quiet]concat=n=3:v=0:a=1'
  await runBareFfmpeg('-i', first.path, '-i', second.path, '-filter_complex', mix, '-c:a', 'libopus', path)
  // The second recording counts its times from its own beginning. With a pause that ends at 27, a
  // line at 1.5 s is expected at 28.5.
  const later = second.truth.segments.map((line) => ({ ...line, start: line.start + noise.end }))
  return { script: [...first.truth.segments, ...later], noise }
}

test.each([
  { name: 'people', model: testModels.whisperPeople },
  { name: 'meeting', model: testModels.whisperNotes },
] as const)('$name keeps the words and the speakers of the bare engines', async ({ name, model }) => {
  const { path, truth } = speech[name]
  const { app, db } = await launchReady({ models: { speech: model, llm: null } })

  // The application has to be launched before this, because the bare speaker search takes its
  // model paths from the application's database.
  const [stored, bareText, bareTurns] = await Promise.all([
    storeTranscript(app, path),
    runBare(engine.whisperCli, ['-m', model, '-f', path, '-l', 'auto', '-mc', '0', '-t', '1', '-np']),
    findSpeakersBare(path, JSON.parse(resolveDiarizationModelPaths(db) ?? '')),
  ])

  // The bare engine prints plain text without times, so all of it goes in as one segment.
  const bare = wordErrors(truth.segments, [{ text: bareText.stdout }])
  const bareShare = speakerAgreement(truth.segments, bareTurns).share
  // A baseline that has failed would let anything pass.
  expect(bare.errors).toBeLessThan(bare.words * 0.1)
  expect(bareShare).toBeGreaterThan(0.6)
  // The application may add errors for two words in a hundred: with 100 words and 4 bare errors, 6
  // still pass and 7 do not.
  expect(wordErrors(truth.segments, stored.segments).errors).toBeLessThanOrEqual(bare.errors + bare.words * 0.02)
  expect(speakerAgreement(truth.segments, stored.segments).share).toBeGreaterThanOrEqual(bareShare - 0.05)
})

test('a conversation with a quiet voice and a noisy pause becomes timed text, also in a dialect', async () => {
  const folder = temporaryFolder()
  // The name starts with a dash and holds both kinds of quotes, a space and a line break, so a
  // step that splits or quotes the path wrongly fails here.
  const path = join(folder, '-it\'s "our"\nmeeting.webm')
  const { script, noise } = await recordConversation(path)
  const { app, db } = await launchReady({ models: { speech: testModels.whisperNotes, llm: null } })

  const { segments, language, percents } = await storeTranscript(app, path, { language: 'en' })

  const { words, errors } = wordErrors(script, segments)
  expect(errors).toBeLessThanOrEqual(words * 0.1)
  // The pause is narrowed by half a second on both sides. If it starts at 15, a segment that runs
  // over until 15.4 passes, while one until 15.6 counts as words heard in noise.
  expect(segments.filter(({ start, end }) => end > noise.start + 0.5 && start < noise.end - 0.5)).toEqual([])
  // Keeps the lines near whose start no segment begins, so a failure prints the missing ones.
  expect(script.filter((line) => !segments.some(({ start }) => Math.abs(start - line.start) <= 0.5))).toEqual([])
  expect(language).toBe('en')
  // A percentage may repeat but never fall.
  expect(percents).toEqual(percents.toSorted((a, b) => a - b))
  expect(percents.at(-1)).toBe(100)
  expect(readSetting(db, 'whisper_backend_active')).toBe('cpu')

  // The dialect has to be stored as plain `de`. The speech is still English, so only the presence
  // of segments is checked, not their words.
  const dialect = await storeTranscript(app, path, { language: 'de_ch', force: true })
  expect(dialect.language).toBe('de')
  expect(dialect.segments).not.toEqual([])
  // Neither run may leave a file beside the source or in the temporary folder.
  expect(readdirSync(folder)).toEqual([basename(path)])
  expect(readdirSync(join(app.userDataDir, 'temporary'))).toEqual([])
})
