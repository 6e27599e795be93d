/*
 * Runs turn translations through a test cloud, from the request over the queue and the model to
 * what the owner reads back. A small file with a fixed answer plays the language model, and tests
 * that need no model upload finished translations or write to the store. They also cover which
 * translations still belong to a text after it was trimmed, corrected, relabelled or replaced.
 * Jobs end in the background, so a test waits for their last status before it reads the result.
 */
import { join } from 'node:path'
import { getOwnTranscript } from '@cloud/areas/transcripts/transcripts'
import { beginRetranscription, replaceText, showVersion } from '@cloud/areas/transcripts/versions'
import type { TranscriptDetail, TranscriptReply } from '@shared/cloud/transcripts'
import type {
  LocalTranslationUpload,
  SavedTranslation,
  StartedTranslation,
  TurnTranslationReply,
  TurnTranslations,
} from '@shared/cloud/translations'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { writeLanguageModel } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, test } from 'vitest'
import { saveTranslation } from './translations'

/**
 * Both answers name speaker A on purpose. The reply below still has B for the second line, since
 * speakers come from the stored turns and not from the model.
 */
const ANSWER = ['Verschieben wir den Start?', 'März passt mir.'].map((translated_text, index) => ({
  index,
  speaker: 'A',
  translated_text,
}))

/** For the two lines of the recording. */
const turnsOf = (...texts: [string, string]) =>
  [
    { i: 0, start: 0, end: 2.4, speaker: null, source: 'Shall we move the launch?', text: texts[0] },
    { i: 1, start: 2.6, end: 4.1, speaker: null, source: 'March works for me.', text: texts[1] },
  ] satisfies LocalTranslationUpload['turns']

/**
 * Every test gets its own cloud, with two accounts and one recording that belongs to the first. No
 * model is set up yet, so a test that translates has to write a models source before it starts.
 */
async function setUp() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const [{ id = '' } = {}] = seedTranscripts(cloud, mara, [{ durationSec: 10 }])
  const path = `/transcripts/${id}/turn-translations`
  const start = (language: string, mode = 'new', account = mara) =>
    cloud.call<StartedTranslation>(account, 'POST', path, { language, mode })
  const list = async () => (await cloud.call<TurnTranslations>(mara, 'GET', `${path}?include=text`)).body
  // A failed translation counts as an end too, so that a test can expect the failure and need not
  // wait in vain.
  const ending = (language: string) =>
    waitUntil(`the end of ${language}`, async () =>
      (await list()).translations.find((each) => each.language === language && /ready|failed/.test(each.status)),
    )
  return { cloud, mara, jonas, id, path, start, list, ending }
}

test('a recording is translated turn by turn, and a trim leaves out turns of the translation too', async () => {
  const { cloud, mara, jonas, id, path, start, list, ending } = await setUp()
  // Without a model the start is refused, and the list below shows that no queued translation is
  // left behind.
  expect(await start('de')).toMatchObject({ status: 409, body: { code: 'AI_UNAVAILABLE' } })
  expect(await list()).toEqual({ translations: [], limit: 5, canCreate: true })

  const llm = writeLanguageModel(JSON.stringify({ translations: ANSWER }), join(temporaryFolder(), 'german.gguf'))
  writeModelsSource(cloud.modelsSource, { llm })
  expect((await start('de', 'new', jonas)).status).toBe(404)
  expect((await start('xx')).status).toBe(400)
  expect((await start('de')).body).toMatchObject({ started: true, translation: { language: 'de', totalTurns: 2 } })
  expect(await ending('de')).toMatchObject({ status: 'ready', doneTurns: 2, text: expect.stringContaining('März') })
  // The finished one is kept. Asking for it again starts no second job.
  expect((await start('de')).body.started).toBe(false)

  const read = async () => (await cloud.call<TurnTranslationReply>(mara, 'GET', `${path}/de`)).body.translation.turns
  expect(await read()).toEqual([
    { start: 0, end: 2.4, speaker: 'A', text: 'Verschieben wir den Start?' },
    { start: 2.6, end: 4.1, speaker: 'B', text: 'März passt mir.' },
  ])
  // The first turn ends at 2.4 s, before the cut at 2.5 s, and overlaps nothing that is kept. The
  // second, from 2.6 s to 4.1 s, stays.
  await cloud.call(mara, 'POST', `/transcripts/${id}/trim`, { startSec: 2.5, endSec: 10 })
  expect(await read()).toMatchObject([{ text: 'März passt mir.' }])

  expect((await cloud.call(jonas, 'DELETE', `${path}/de`)).status).toBe(404)
  expect((await cloud.call(mara, 'DELETE', `${path}/de`)).status).toBe(200)
  expect((await list()).translations).toEqual([])
})

test('a translation that failed goes on when asked to, and one that a computer made is kept as it came', async () => {
  const { cloud, mara, path, start, list, ending } = await setUp()
  // The answer is not the JSON that is asked for, so no turn gets a text and the job ends as
  // failed.
  writeModelsSource(cloud.modelsSource, { llm: writeLanguageModel('No.', join(temporaryFolder(), 'no.gguf')) })
  await start('fr')
  expect(await ending('fr')).toMatchObject({ status: 'failed', doneTurns: 0 })
  // A plain start leaves a failed translation alone. Only the retry mode opens it again.
  expect((await start('fr')).body.started).toBe(false)
  expect((await start('fr', 'retry')).body.started).toBe(true)

  const put = (language: string, body: object) =>
    cloud.call<SavedTranslation>(mara, 'PUT', `${path}/${language}/local`, body)
  // The upload takes the place of the French row, so it is not counted as created although the
  // status is 201.
  expect(await put('fr', { text: 'Mars me va.', model: 'quorvel-local' })).toMatchObject({
    status: 201,
    body: { success: true, created: false, translation: { language: 'fr', status: 'ready' } },
  })
  // Sent in reverse order. The text read below has them in the order of time.
  const turns = turnsOf('Turno 0', 'Turno 1').reverse()
  expect((await put('es', { turns })).body).toMatchObject({ created: true, translation: { doneTurns: 2 } })
  expect((await put('es', { text: ' ' })).status).toBe(400)
  // French stays first because replacing a translation keeps the time it was created, and the list
  // is sorted by that.
  expect((await list()).translations.map(({ text }) => text)).toEqual(['Mars me va.', 'Turno 0\n\nTurno 1'])

  // French and Spanish are there already, so these three make five and Portuguese would be the
  // sixth.
  for (const language of ['de', 'it', 'ja']) await put(language, { text: 'x' })
  expect(await put('pt', { text: 'x' })).toMatchObject({ status: 409, body: { code: 'TRANSLATION_LIMIT', limit: 5 } })
})

test('a translation that broke off has no gap before its last line, and still gets the line that was left out', async () => {
  const { cloud, mara, id, path, start, ending } = await setUp()
  // Null marks a turn as still open, which an empty text would not do.
  const turns = turnsOf('', 'März passt mir.').map((turn) => ({ ...turn, text: turn.text || null }))
  saveTranslation(cloud.service.store, { transcriptId: id, language: 'de', status: 'failed', turns, text: null })
  const read = async () => (await cloud.call<TurnTranslationReply>(mara, 'GET', `${path}/de`)).body.translation
  // The second turn is the last with text, so the first shows its source in place of a gap. It is
  // not counted as done: one of two.
  expect(await read()).toMatchObject({
    doneTurns: 1,
    turns: [{ text: 'Shall we move the launch?' }, { text: 'März passt mir.' }],
  })

  const llm = writeLanguageModel(JSON.stringify({ translations: ANSWER }), join(temporaryFolder(), 'german.gguf'))
  writeModelsSource(cloud.modelsSource, { llm })
  // The source was only put into the reply and never stored as a translation, so the turn is still
  // open for the retry.
  await start('de', 'retry')
  expect(await ending('de')).toMatchObject({ status: 'ready', text: 'Verschieben wir den Start?\n\nMärz passt mir.' })
})

test('a translation of what a trim leaves is shown with that, and goes when most of the text is without one', async () => {
  const { cloud, mara } = await setUp()
  // Has one word in the first second of the line and one in its last, so a cut through the middle
  // leaves exactly one. For 0 to 10 s they lie at 0.1 to 0.9 s and 9.1 to 9.9 s.
  const line = (start: number, end: number) => {
    const words = [start, end - 1].map((at) => ({ text: 'Yes.', start: at * 1000 + 100, end: at * 1000 + 900 }))
    return { text: 'Yes. Yes.', start: start * 1000, end: end * 1000, words }
  }
  const segments = [0, 10, 20, 30, 40, 50, 60].map((start) => line(start, start + 10))
  const [{ id } = { id: '' }] = seedTranscripts(cloud, mara, [{ durationSec: 70, segments }])
  const path = `/transcripts/${id}`
  const languages = async () => {
    const { body } = await cloud.call<TurnTranslations>(mara, 'GET', `${path}/turn-translations`)
    return body.translations.map(({ language }) => language)
  }
  // Translates the text as it is shown at that moment, so its turns have the times and words that
  // the trim leaves. Segments count in milliseconds and turns in seconds.
  const put = async (language: string) => {
    const { transcript } = (await cloud.call<TranscriptReply>(mara, 'GET', path)).body
    const turns = transcript.segments.map(({ start, end, text }, i) => {
      return { i, start: start / 1000, end: end / 1000, speaker: null, source: text, text: 'Ja.' }
    })
    await cloud.call(mara, 'PUT', `${path}/turn-translations/${language}/local`, { turns })
  }
  await put('de')
  // Cuts through the first and the third line and leaves the second whole. German was made from
  // all seven lines, French only from what is left here.
  await cloud.call(mara, 'POST', `${path}/trim`, { startSec: 5, endSec: 25 })
  await put('fr')
  expect(await languages()).toEqual(['de', 'fr'])
  // The sources stored with the translations still say Yes. A correction of the words must not
  // part a text from its translation.
  await cloud.call(mara, 'POST', `${path}/text/replace`, { find: 'Yes', replace: 'No', addToDictionary: false })
  // Of one line, the beginning is left.
  await cloud.call(mara, 'POST', `${path}/trim`, { startSec: 0, endSec: 5 })
  expect(await languages()).toContain('de')
  await cloud.call(mara, 'DELETE', `${path}/trim`)
  // With the whole text back, French covers only the part between 5 and 25 s of 70 and is no
  // longer listed. German has a turn for every line.
  expect(await languages()).toEqual(['de'])
  const { transcript } = (await cloud.call<TranscriptReply>(mara, 'GET', path)).body
  expect(transcript.segments.map(({ start, end }) => [start, end])).toEqual(
    segments.map(({ start, end }) => [start, end]),
  )
})

test('a text that replaces another has no translation yet, and the earlier one comes back with its own', async () => {
  const { cloud, mara, id, path, start, list } = await setUp()
  const { store } = cloud.service
  const languages = async () => (await list()).translations.map(({ language }) => language)
  const read = () => getOwnTranscript(store, mara.id, id) as TranscriptDetail
  await cloud.call(mara, 'PUT', `${path}/de/local`, { turns: turnsOf('Verschieben wir?', 'März passt.') })
  const first = read()

  beginRetranscription(store, first.mediaId, 'speakers')
  // Only the speakers differ, while times and words stay, so the translation still fits the new
  // text.
  const relabelled = first.segments.map((segment) => ({ ...segment, speaker: 'C' }))
  replaceText(store, first, { ...first, segments: relabelled })
  expect(await languages()).toEqual(['de'])

  // Both lines are heard as one here, so the two stored turns no longer match the lines that are
  // shown.
  const heard = [{ start: 0, end: 4100, text: 'Shall we move the launch? March works for me.' }]
  replaceText(store, read(), { ...first, segments: heard })
  expect([await languages(), (await cloud.call(mara, 'GET', `${path}/de`)).status]).toEqual([[], 404])
  // Had the hidden translation been taken for a finished one, the reply would say that nothing was
  // started. The refusal for want of a model shows that a new one was wanted.
  expect(await start('de')).toMatchObject({ body: { code: 'AI_UNAVAILABLE' } })

  showVersion(store, read(), 'original')
  expect(await languages()).toEqual(['de'])
  // No model is set up here either, but the translation that came back is ready and needs none.
  expect((await start('de')).body.started).toBe(false)
})
