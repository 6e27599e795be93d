/*
 * Checks the choice of an engine, its timed words and refusals, its share of the cores, and two
 * effects seen through a cloud: the announcement and the spelling of live words. The engine tests
 * run real programs over temporary folders, with a list of installed models written to disk. The
 * last two start a test cloud, and the spelling test replaces the engine with a scripted
 * recognizer.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { findInstalledModels } from '@cloud/areas/downloads/installed-models'
import { joinWords } from '@node/speech/words/word-rules'
import { WAV_HEADER_PROBE_BYTES } from '@shared/audio/wav'
import type { AnnouncementsReply } from '@shared/cloud/announcements'
import { INSTALLED_MODELS_FILE } from '@shared/cloud/local-service'
import { startTestCloud, type TestAccount } from '@test/fixtures/cloud'
import { engine, speech as recordings, testModels } from '@test/fixtures/engines'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, onTestFinished, test } from 'vitest'
import { chooseThreadCount, InstalledSpeech } from './installed-speech'
import { SourceEngine } from './source-engine'
import { withSpellingOf } from './spelling'

const WHISPER = { whisperServer: engine.whisperServer, speechModel: testModels.whisperPeople }

/** "The conference will begin when the leader arrives.", from 0.5 s on. */
const FIRST_SENTENCE = readFileSync(recordings.people.path).subarray(WAV_HEADER_PROBE_BYTES, 3.2 * 32_000)

/**
 * The list of models goes through a real file, so the lookup is tested along with the choice. The
 * `SourceEngine` gets no folders and therefore never has anything to unpack.
 */
function speechWith(installed: object, pocketsphinxPrefix?: string) {
  const [dataDir, workDir] = [temporaryFolder(), temporaryFolder()]
  writeFileSync(join(dataDir, INSTALLED_MODELS_FILE), JSON.stringify(installed))
  const findModels = () => findInstalledModels(dataDir, undefined)
  const sourceEngine = new SourceEngine(workDir, {})
  const speech = new InstalledSpeech({ workDir, sourceEngine, findModels, threadCount: 1, pocketsphinxPrefix })
  // Also closes what a failed test left open.
  onTestFinished(() => speech.stop())
  return { speech, workDir }
}

// The model of the second row does not exist, so whisper is passed over although its program is
// there. That row needs pocketsphinx under `/usr`, the default prefix.
test.each([
  { name: 'whisper-ggml-people', installed: WHISPER, text: /^The conference will begin when the leader arrives\.$/ },
  { name: 'pocketsphinx', installed: { ...WHISPER, speechModel: '/deleted.gguf' }, text: /^the conference will / },
])('$name gives timed words, none for silence, and leaves no sound behind', async ({ name, installed, text }) => {
  const { speech, workDir } = speechWith(installed)
  const recognizer = await speech.open('en-US')
  // Both are asked for at once, so the second has to wait its turn in the same recognizer. The 999
  // zero bytes are about 0.03 s of silence, with half a sample at the end.
  const [spoken, silent] = await Promise.all([
    recognizer.decode(FIRST_SENTENCE),
    recognizer.decode(new Uint8Array(999)),
  ])
  expect(recognizer.name).toBe(name)
  expect(spoken.language).toBe('en')
  expect(spoken.words.map((word) => word.text).join(' ')).toMatch(text)
  expect(Math.abs((spoken.words[0]?.start ?? 0) - 0.5)).toBeLessThan(0.15)
  expect(spoken.words.at(-1)?.end).toBeGreaterThan(2)
  // The clip is cut at byte 102,400, which is 3.2 s at 32,000 bytes per second, so no word may end
  // later.
  expect(spoken.words.at(-1)?.end).toBeLessThanOrEqual(3.2)
  expect(silent.words).toEqual([])

  // The expectation is attached before the close and awaited after it, so the rejection already
  // has a handler when it comes.
  const cutShort = expect(recognizer.decode(FIRST_SENTENCE)).rejects.toThrow()
  await recognizer.close()
  await cutShort
  expect(readdirSync(workDir)).toEqual([])
})

// The second row falls back to pocketsphinx under `/usr`, which turns down Dutch. The third passes
// this test file as the model: it exists, so whisper is chosen, but it cannot be loaded, and the
// failure shows at the start.
test.each([
  { installed: {}, prefix: '/nowhere', language: 'en', code: 'NO_SPEECH_RECOGNIZER', says: 'Local Mode' },
  { installed: {}, prefix: undefined, language: 'nl', code: 'LANGUAGE_NOT_RECOGNIZED', says: 'Local Mode' },
  {
    installed: { ...WHISPER, speechModel: import.meta.filename },
    prefix: undefined,
    language: 'en',
    code: 'SPEECH_ENGINE_FAILED',
    says: 'did not start',
  },
])('refuses with $code', async ({ installed, prefix, language, code, says }) => {
  const opened = speechWith(installed, prefix).speech.open(language)
  await expect(opened).rejects.toMatchObject({ code, message: expect.stringContaining(says) })
})

test('whisper gets half of the cores, and fewer on a busy computer', () => {
  // The cap is 4 of 8 cores. 8 and 4 free cores reach it, 1.6 round to 2, and 0 is lifted to 1.
  expect([8, 4, 1.6, 0].map((freeCores) => chooseThreadCount(8, freeCores))).toEqual([4, 4, 2, 1])
})

test('the basic recognizer is announced for as long as it is in use', async () => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  const active = async () => (await cloud.call<AnnouncementsReply>(mara, 'GET', '/announcements/active')).body
  const [announcement] = (await active()).announcements
  expect(announcement).toMatchObject({ is_read: false, content: expect.stringContaining('/settings?section=offline') })
  await cloud.call(mara, 'POST', `/announcements/${announcement?.id}/read`)
  expect((await active()).announcements).toMatchObject([{ is_read: true }])

  // Whisper is installed while the cloud runs, and the next request must notice without a restart.
  writeFileSync(join(cloud.dataDir, INSTALLED_MODELS_FILE), JSON.stringify(WHISPER))
  expect((await active()).announcements).toEqual([])
})

test('what is heard live is spelled as in the dictionary of its owner', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  await cloud.call(mara, 'PUT', '/preferences/vocabulary', { terms: ['Supabase'] })
  // The index serves as the start, so "Superbase" lasts from second 1 to second 2.
  const words = ['Then', 'Superbase', 'it', 'is'].map((text, start) => ({ text, start, end: start + 1 }))
  const recognizer = {
    name: 'scripted',
    canDecodeRepeatedly: true,
    decode: async () => ({ words, language: 'en' }),
    close: async () => {},
  }
  // The sound can be empty because the scripted recognizer ignores it. Both accounts hear the same
  // words, so a difference can come only from their vocabulary.
  const hear = async ({ id }: TestAccount) =>
    joinWords((await withSpellingOf(cloud.service.store, id, recognizer).decode(new Uint8Array())).words)
  expect([await hear(mara), await hear(jonas)]).toEqual(['Then Supabase it is', 'Then Superbase it is'])
})
