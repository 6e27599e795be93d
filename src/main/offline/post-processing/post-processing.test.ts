/*
 * Runs post-processing jobs from the page's request to the stored result, with a database, files
 * and a model queue whose jobs wait until the test answers them. A test enqueues a request, takes
 * the model's job with nextJob, answers it, and waits with ended for the status that the page
 * receives. Holding the answer back lets a test cancel, delete or edit something while the model
 * is still reading. The table at the end checks the retry decision alone, without any of this.
 */
import { readFileSync } from 'node:fs'
import { postProcessing } from '@bridge/namespaces/post-processing'
import type { ToggleRequest } from '@bridge/namespaces/transcript'
import { upsertLocalAudioPath } from '@main/database/local/audio-paths'
import { saveLocalTitle } from '@main/database/local/titles'
import {
  claimNextTranscribeJob,
  insertTranscribeJob,
  recordStagingIdOnJob,
} from '@main/database/local/transcribe-queue'
import { listLocalTranslations, upsertLocalTranslation } from '@main/database/local/translations'
import { upsertModelState } from '@main/database/models/model-states'
import { execute, selectValue, selectValues } from '@main/database/statements'
import { startNotifications } from '@main/notifications'
import { LocalWorkTracker } from '@main/offline/jobs/local-work/tracker'
import { queueLeftTranslations } from '@main/offline/jobs/queue/left-translations'
import { setCurrentUserId } from '@main/session'
import { asStagingId } from '@shared/ids'
import { isRecord } from '@shared/json'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { ADA, BEN } from '@test/fixtures/database'
import { createHeldLlmQueue, type HeldJob } from '@test/fixtures/llm-queue'
import { addLocalRecording, addSyncRow } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, onTestFinished, test, vi } from 'vitest'
import { decidePostProcessingRetry } from './queue'
import { startPostProcessing } from './start'

/**
 * The "um" gives tidying something to remove. The empty line in the middle shows whether the
 * translated lines keep their places.
 */
const SEGMENTS: TranscriptSegment[] = [
  { start: 0, end: 2, text: 'um hello there', speaker: 'Speaker A' },
  { start: 2, end: 2.5, text: '', speaker: 'Speaker A' },
  { start: 2.5, end: 4, text: 'um good morning', speaker: 'Speaker B' },
]
const TRANSLATE: Partial<ToggleRequest> = { toggles: ['translation'], options: { targetLanguage: 'French' } }
/**
 * Translation is listed first on purpose for the test: tidying still has to run before it.
 */
const TIDY_AND_TRANSLATE: Partial<ToggleRequest> = { ...TRANSLATE, toggles: ['translation', 'filler_words_remove'] }

/**
 * Builds a fresh service around one local recording, 'talk', that belongs to ADA. `before` gets
 * the database ahead of the start of the service, so rows added there look like those of an
 * earlier run.
 */
function setUp({ before = (_db: ReturnType<typeof setUpStoredData>['db']) => {} } = {}) {
  const { db, desktop, page, shell, recordings, userDataDir } = setUpStoredData()
  startNotifications()
  // A ready model counts as usable only if its file exists, so the path of this test file serves
  // as one.
  upsertModelState(db, { model_id: 'qwen3-4b', state: 'ready', file_path: import.meta.filename })
  before(db)
  const held = createHeldLlmQueue(db)
  const tracker = new LocalWorkTracker(() => {})
  const service = startPostProcessing({ llmJobs: { queue: held.queue }, recordings, localWork: { tracker, stop() {} } })
  onTestFinished(() => void service.stop?.())
  const { jsonPath, audioPath } = addLocalRecording(db, userDataDir, ADA, {
    clientStagingId: 'talk',
    segments: SEGMENTS,
    speakerNames: { A: 'Ada' },
  })

  // Sends the request as the page would, and returns the id of the queue item, or an empty string
  // when the request is refused. The whole request, options included, travels as togglesJson.
  const enqueue = async (request: Partial<ToggleRequest>, transcriptId = 'local:talk', sourceText = '') => {
    const { targetLanguage = null } = request.options ?? {}
    const job = { transcriptId, userId: ADA, togglesJson: JSON.stringify(request), targetLanguage, sourceText }
    const reply = await desktop.postProcessing.enqueue({ ...job, displayName: 'Talk' })
    return 'queueItemId' in reply ? reply.queueItemId : ''
  }
  // Each push is recorded as a list of arguments, so one level is flattened to get at the events.
  const statuses = () => page.pushed(postProcessing.onStatus.channel).flat() as { status: string }[]
  // Waits for the end with the given number, counted over the whole test and not per job. A job
  // that fails and succeeds on a retry accounts for two ends, so its success is ended(2).
  const ended = (count = 1) =>
    vi.waitUntil(() => {
      // Cancelled counts as an end as well as completed and failed.
      const endings = statuses().filter(({ status }) => status !== 'pending' && status !== 'running')
      return endings[count - 1]
    }, 45_000)
  // Read from disk at each call, so a test sees what the job has written up to then.
  const stored = () => JSON.parse(readFileSync(jsonPath, 'utf8'))
  const jobs = desktop.postProcessing
  return {
    db,
    desktop,
    jobs,
    page,
    shell,
    recordings,
    service,
    tracker,
    ...held,
    enqueue,
    statuses,
    ended,
    stored,
    audioPath,
  }
}

/** Translates into capitals, and tidies by dropping each "um". */
function answer({ payload, answer: reply }: HeldJob): void {
  // Works out the reply from the prompt itself. A tidy prompt is text with the transcript between
  // two markers, and a translation prompt is JSON with numbered lines.
  if (payload.task === 'tidy') {
    const text = payload.prompt?.split('--- TRANSCRIPT ---\n')[1]?.split('\n--- END')[0] ?? ''
    reply(text.replaceAll('um ', ''))
    return
  }
  const { segments } = JSON.parse(payload.prompt ?? '') as { segments: { index: number; text: string }[] }
  // Each line goes back under its own index, which is how a translation is matched to its line.
  const translations = segments.map(({ index, text }) => ({ index, translated_text: text.toUpperCase() }))
  reply(JSON.stringify({ translations }))
}

test('a recording is cleaned up and translated line by line, and the notification leads back to it', async () => {
  const { db, page, shell, tracker, nextJob, enqueue, statuses, ended, stored, jobs } = setUp()
  const queueItemId = await enqueue(TIDY_AND_TRANSLATE)
  // Tidying must come first. After a translation the text would hold "UM " in capitals, which
  // answer() does not remove, and the expected text below would not match.
  const tidying = await nextJob()
  // The model's job carries the id of the queue item as its progress group, so the tidying and the
  // translation count as one piece of work.
  expect(tidying).toMatchObject({ userId: ADA, payload: { progressGroup: queueItemId, clientStagingId: 'talk' } })
  expect(tracker.workGroupProgress.has(queueItemId)).toBe(true)
  answer(tidying)
  answer(await nextJob())

  // Speaker A has the name Ada and Speaker B has none, so the label stays. The empty line is left
  // out of this text, though it keeps its place in the translated segments.
  const text = 'Ada: HELLO THERE\n\nSpeaker B: GOOD MORNING'
  const result = { ok: true, appliedToggles: TIDY_AND_TRANSLATE.toggles, processedText: text, translatedText: text }
  expect(await ended()).toMatchObject({ status: 'completed', progressPct: 100, result })
  // The first push is the waiting job, the second the running one. 45 is what computeEtaSeconds
  // gives for one minute of audio: 30 + 1 × 15.
  expect(statuses()[1]).toMatchObject({ status: 'running', etaRemainingSeconds: 45 })
  expect(tracker.workGroupProgress.size).toBe(0)
  const translated = [{ text: 'HELLO THERE', start: 0 }, { text: '' }, { text: 'GOOD MORNING', end: 4 }]
  // The original segments still contain "um": tidying changes the result, not the recording's own
  // lines.
  expect(stored()).toMatchObject({ segments: SEGMENTS, translatedTo: 'fr', translatedSegments: translated })
  expect(listLocalTranslations(db, ADA, ['talk'])).toMatchObject([{ language: 'fr', translatedSegments: translated }])
  expect(await jobs.getQueue({ userId: ADA })).toMatchObject([{ status: 'completed', sourceText: '' }])

  // Plays the user's click, which should send the ids of the job to the page.
  shell.notifications.shown[0]?.onClick?.()
  expect(page.pushed(postProcessing.onNotificationClicked.channel)).toEqual([
    [{ queueItemId, transcriptId: 'local:talk', targetLanguage: 'French' }],
  ])
})

test('a translation is cleaned up in its place, and the original text never is', async () => {
  const { db, nextJob, started, enqueue, ended, stored } = setUp()
  const translatedSegments = [{ text: 'um BONJOUR', start: 0, end: 2, speaker: 'Speaker A' }]
  upsertLocalTranslation(db, ADA, { recordingId: 'talk', language: 'fr', translatedSegments })
  // Without a target section the request is aimed at the original, and it must fail before the
  // model is given anything.
  await enqueue({ toggles: ['filler_words_remove'], options: {} })
  expect(await ended()).toMatchObject({ status: 'failed', errorMessage: expect.stringContaining('original') })
  expect(started).toEqual([])

  // The same toggle, now aimed at the stored French translation. "um BONJOUR" becomes "BONJOUR".
  await enqueue({ toggles: ['filler_words_remove'], options: { targetSection: 'translated', targetLanguage: 'fr' } })
  answer(await nextJob())
  expect(await ended(2)).toMatchObject({ status: 'completed' })
  expect(listLocalTranslations(db, ADA, ['talk'])).toMatchObject([{ translatedSegments: [{ text: 'BONJOUR' }] }])
  // The cleaned translation goes back to its database row; the recording's file gains no
  // translation from it.
  expect(stored()).not.toHaveProperty('translatedTo')
})

test('a translation of a recording that has gone to the cloud is cleaned up, and not replaced by the original', async () => {
  const { db, nextJob, started, enqueue, ended, audioPath } = setUp()
  const translatedSegments = [{ text: 'um BONJOUR', start: 0, end: 2, speaker: 'Speaker A' }]
  upsertLocalTranslation(db, ADA, { recordingId: 'talk', language: 'fr', translatedSegments })
  // Puts the recording in the state after an upload: its sync row is gone and the cloud id 't1'
  // has the same audio path. The translation is still stored under 'talk'.
  execute(db, 'DELETE FROM offline_pending_sync')
  upsertLocalAudioPath(db, ADA, 't1', audioPath)
  const tidy = (targetLanguage: string) => ({
    toggles: ['filler_words_remove' as const],
    options: { targetSection: 'translated' as const, targetLanguage },
  })
  // The source text is the original. If the job tidied that instead, the stored line would read
  // "hello there" and not "BONJOUR".
  await enqueue(tidy('fr'), 't1', 'um hello there')
  answer(await nextJob())
  expect(await ended()).toMatchObject({ status: 'completed' })
  expect(listLocalTranslations(db, ADA, ['t1'])).toMatchObject([{ translatedSegments: [{ text: 'BONJOUR' }] }])

  // Queued before it went there.
  await enqueue(TRANSLATE)
  // This request still uses the local id, and it completes although the sync row no longer exists.
  answer(await nextJob())
  expect(await ended(2)).toMatchObject({ status: 'completed' })

  // Neither here nor within reach.
  await enqueue(tidy('de'), 't1', 'um hello there')
  expect(await ended(3)).toMatchObject({ status: 'failed' })
  // There is no German translation to clean up, so the third job fails without a model job. The
  // two that started are the tidying and the French translation.
  expect(started).toHaveLength(2)
})

// Each case plays a bad model. `asked` is the number of model jobs to answer before the run gives
// up, one unless stated.
test.each([
  { what: 'nonsense', play: (job: HeldJob) => job.answer('I am a helpful assistant.') },
  { what: 'nothing', play: (job: HeldJob) => job.answer('') },
  { what: 'an error', play: (job: HeldJob) => job.fail(new Error('out of memory')) },
  {
    what: 'half of the lines',
    asked: 2,
    // Translates just the line with index 0 when the prompt contains "hello", and answers nothing
    // to a prompt without it, so the other line stays untranslated after two tries.
    play: ({ payload, answer }: HeldJob) =>
      answer(payload.prompt?.includes('hello') ? '{"translations":[{"index":0,"translated_text":"SALUT"}]}' : ''),
  },
])(
  'a model that answers $what fails the job and keeps the earlier translation; a retry can succeed',
  async ({ play, asked = 1 }) => {
    const { db, jobs, nextJob, enqueue, ended } = setUp()
    upsertLocalTranslation(db, ADA, { recordingId: 'talk', language: 'fr', translatedText: 'Bonjour' })
    const queueItemId = await enqueue(TRANSLATE)
    for (let job = 0; job < asked; job++) play(await nextJob())
    // The pattern asks for any message that is not empty, since the cases fail for different
    // reasons.
    expect(await ended()).toMatchObject({ status: 'failed', errorMessage: expect.stringMatching(/./) })
    // A failed run must leave the earlier translation as it was.
    expect(listLocalTranslations(db, ADA, ['talk'])).toMatchObject([{ translatedText: 'Bonjour' }])

    // The retry runs the same queue item again: its count rises to 1 and its old error is cleared.
    expect(await jobs.retry({ queueItemId, userId: ADA })).toEqual({ ok: true })
    answer(await nextJob())
    expect(await ended(2)).toMatchObject({ status: 'completed' })
    expect(await jobs.getJob({ queueItemId })).toMatchObject({ job: { retryCount: 1, errorMessage: null } })
  },
)

test('a cancel while the model reads stores nothing, and the next job starts', async () => {
  const { db, jobs, nextJob, enqueue, ended } = setUp()
  // The requests are awaited one after the other, so the first is ahead in the queue and is the
  // one that the model reads.
  const [first, second] = [await enqueue(TRANSLATE), await enqueue(TRANSLATE)]
  const reading = await nextJob()
  // Another user signs in while the job runs. Ada's jobs must not show up for Ben, neither in the
  // list nor by id.
  setCurrentUserId(BEN)
  expect(await jobs.getQueue({ userId: ADA })).toEqual([])
  expect(await jobs.getJob({ queueItemId: first })).toEqual({ ok: true, job: null })
  // Ada's id is refused because she is not signed in. Ben's own id passes that check, but the job
  // is not his, so it is reported as not found.
  expect(await jobs.cancel({ queueItemId: first, userId: ADA })).toMatchObject({ code: 'NO_USER' })
  expect(await jobs.cancel({ queueItemId: first, userId: BEN })).toMatchObject({ code: 'NOT_FOUND' })
  setCurrentUserId(ADA)
  expect(await jobs.cancel({ queueItemId: first, userId: ADA })).toEqual({ ok: true })
  // The answer arrives after the cancel and must be dropped.
  answer(reading)
  expect(await ended()).toMatchObject({ status: 'cancelled', queueItemId: first })
  // Only a failed job can be retried, and a cancelled one is not failed.
  expect(await jobs.retry({ queueItemId: first, userId: ADA })).toMatchObject({ code: 'NOT_FAILED' })
  expect(listLocalTranslations(db, ADA, ['talk'])).toEqual([])
  // The next model job belongs to the second request, which shows that the cancel freed the queue.
  answer(await nextJob())
  expect(await ended(2)).toMatchObject({ status: 'completed', queueItemId: second })
})

test('cancelling one of its jobs in the list of local work ends the whole run', async () => {
  const { queue, nextJob, started, enqueue, ended } = setUp()
  await enqueue(TIDY_AND_TRANSLATE)
  // Cancels the tidying job in the model's queue, not the post-processing item. The run must end
  // as cancelled, and the translation must not be started.
  queue.cancel((await nextJob()).jobId, ADA)
  expect(await ended()).toMatchObject({ status: 'cancelled' })
  expect(started).toHaveLength(1)
})

test('a recording that is deleted takes its jobs along, running and waiting', async () => {
  const { db, desktop, nextJob, enqueue, ended } = setUp()
  await enqueue(TRANSLATE)
  // The second job names the recording without the "local:" prefix; deleting has to find it under
  // both forms.
  await enqueue(TRANSLATE, 'talk')
  const reading = await nextJob()
  expect(await desktop.offline.queue.deleteLocalRow(asStagingId('talk'))).toMatchObject({ ok: true })
  answer(reading)
  expect(await ended(2)).toMatchObject({ status: 'cancelled' })
  // A request that comes after the deletion is accepted, but its job fails with the reason.
  await enqueue(TRANSLATE)
  expect(await ended(3)).toMatchObject({ status: 'failed', errorMessage: 'The recording was deleted' })
  expect(selectValue(db, 'SELECT count(*) FROM local_translations')).toBe(0)
  // The single row left is that late failure. The two cancelled jobs were removed with the
  // recording.
  expect(selectValue(db, 'SELECT count(*) FROM post_processing_queue')).toBe(1)
})

test('a cloud recording that is deleted takes its jobs and translations along', async () => {
  const { db, desktop, nextJob, enqueue, ended } = setUp()
  // Two recordings with a translation each, so that the test can tell whether the deletion touches
  // just the one.
  for (const recordingId of ['gone', 'kept']) {
    upsertLocalTranslation(db, ADA, { recordingId, language: 'es', translatedText: 'Hola' })
  }
  await enqueue(TRANSLATE, 'gone', 'hello')
  await enqueue(TRANSLATE, 'gone', 'hello')
  const reading = await nextJob()
  await desktop.meeting.forgetCloudMeeting('gone')
  // The text arrives after the recording was forgotten, and must not bring back a translation for
  // it.
  reading.answer('bonjour')
  expect(await ended(2)).toMatchObject({ status: 'cancelled' })
  await enqueue(TRANSLATE, 'kept', 'hello')
  ;(await nextJob()).answer('bonjour')
  expect(await ended(3)).toMatchObject({ status: 'completed' })
  // DISTINCT, because 'kept' has its Spanish translation and the new French one.
  expect(selectValues(db, 'SELECT DISTINCT recording_id FROM local_translations')).toEqual(['kept'])
  expect(selectValues(db, 'SELECT transcript_id FROM post_processing_queue')).toEqual(['kept'])
})

test('a transcript that was cut meanwhile gets no translation of its old lines', async () => {
  const { db, recordings, nextJob, enqueue, ended, stored } = setUp()
  await enqueue(TRANSLATE)
  const reading = await nextJob()
  const { changeStagingFile } = await import('@main/offline/recordings/staging-file')
  const path = selectValue<string>(db, 'SELECT staging_json_path FROM offline_pending_sync')
  // Drops the first line while the model still reads all of them. Index 0 of the answer would now
  // point at another line, so the job has to fail instead of storing it.
  await changeStagingFile(path ?? '', asStagingId('talk'), (file) => ({ ...file, segments: SEGMENTS.slice(1) }))
  answer(reading)
  expect(await ended()).toMatchObject({ status: 'failed', errorMessage: expect.stringContaining('Try again') })
  expect(stored()).not.toHaveProperty('translatedSegments')
  // The recording must be free again after the failure, or later changes to it would stay blocked.
  expect(recordings.busy.reasonFor(asStagingId('talk'))).toBeNull()
})

test('a cloud transcript is translated from its cached lines, or else from the text of the page', async () => {
  const { db, desktop, nextJob, enqueue, ended } = setUp()
  // The cached times are in milliseconds, while the stored translation has seconds: 1500 becomes
  // 1.5.
  const segments = [{ text: 'hello', start: 1500, end: 2500, speaker: 'A' }]
  await desktop.cache.setTranscripts([{ id: 'known' }])
  await desktop.cache.setTranscriptDetail('known', { id: 'known', segments, language: 'en' })
  await enqueue(TRANSLATE, 'known')
  answer(await nextJob())
  await ended()
  expect(listLocalTranslations(db, ADA, ['known'])).toMatchObject([
    { translatedSegments: [{ text: 'HELLO', start: 1.5, end: 2.5, speaker: 'A' }] },
  ])

  // Nothing is cached under this id, so the text sent along by the page is translated as a whole,
  // and the result is plain text without lines.
  await enqueue(TRANSLATE, 'unknown', 'good bye')
  const flat = await nextJob()
  expect(flat.payload.prompt).toContain('Translate the entire transcript into French')
  flat.answer('au revoir')
  expect(await ended(2)).toMatchObject({ result: { translatedText: 'au revoir' } })
  expect(listLocalTranslations(db, ADA, ['unknown'])).toMatchObject([{ translatedText: 'au revoir' }])
})

test('a crash fails the running job; waiting jobs, and one that a quit cut off, start again', async () => {
  const row = `INSERT INTO post_processing_queue (id, transcript_id, user_id, toggles_json, status, created_at, updated_at)`
  const { db, jobs, service, nextJob } = setUp({
    before: (db) => {
      // The position serves as created_at, and the status also as the id: 'running' gets 0 and
      // 'pending' gets 1.
      const values = [...['running', 'pending'].entries()].map(
        ([at, status]) =>
          `('${status}', 'local:talk', '${ADA}', '${JSON.stringify(TRANSLATE)}', '${status}', ${at}, 0)`,
      )
      db.exec(`${row} VALUES ${values.join(', ')}`)
    },
  })
  // The row left running is failed as soon as the service starts, before afterStartUp is called.
  // The waiting row is not touched.
  expect(await jobs.getQueue({ userId: ADA })).toMatchObject([
    { queueItemId: 'running', status: 'failed', errorMessage: expect.stringContaining('closed') },
    { queueItemId: 'pending', status: 'pending' },
  ])
  service.afterStartUp?.()
  await nextJob()
  // Stops the service while the model still holds the second job. That job goes back to pending,
  // so the next start can run it, whereas the one from the crash stays failed.
  service.stop?.()
  expect(selectValues(db, 'SELECT status FROM post_processing_queue ORDER BY created_at')).toEqual([
    'failed',
    'pending',
  ])
})

test('a translation that a quit cut off with its file is made after the next start, unless it is there', async () => {
  const { db, service, nextJob, ended } = setUp()
  // 'done' has a sync row and a translation, 'talk' has a recording without one, and 'unsaved'
  // gets no sync row. Only 'talk' should be queued.
  addSyncRow(db, ADA, 'done')
  upsertLocalTranslation(db, ADA, { recordingId: 'local:done', language: 'fr', translatedText: 'Bonjour' })
  const file = { audio_path: '/a.wav', source_panel: 'upload' as const, display_name: 'Talk.mp3', user_id: ADA }
  for (const id of ['talk', 'done', 'unsaved']) {
    insertTranscribeJob(db, { ...file, job_id: id, opts: JSON.stringify({ translateTo: 'French' }) })
    // Claims the job just inserted and leaves it unfinished, with its staging id recorded: the
    // state after a quit during the work.
    claimNextTranscribeJob(db)
    recordStagingIdOnJob(db, id, asStagingId(id))
  }
  queueLeftTranslations(db)
  // One that failed with its file waits already.
  queueLeftTranslations(db)
  service.afterStartUp?.()
  answer(await nextJob())
  expect(await ended()).toMatchObject({ transcriptId: 'local:talk', status: 'completed', displayName: 'Talk.mp3' })
  // One row, although the jobs were queued twice: the second call found the first one waiting.
  expect(selectValues(db, 'SELECT transcript_id FROM post_processing_queue')).toEqual(['local:talk'])
  expect(listLocalTranslations(db, ADA, ['local:talk', 'talk'])).toMatchObject([{ language: 'fr' }])
})

test('several transcripts are estimated and queued at once, and wrong requests are answered', async () => {
  const { db, jobs } = setUp()
  saveLocalTitle(db, asStagingId('talk'), 'Budget', '1')
  // Here togglesJson is a bare list and not an object with toggles; the estimate has to recognise
  // the translation in this form too.
  const bulk = { transcriptIds: ['local:talk', 'x'], togglesJson: '["translation"]', targetLanguage: 'fr' }
  // One minute of audio for 'local:talk' gives 45, and 'x', whose length is unknown, adds the base
  // of 30.
  expect(await jobs.estimateBulk(bulk)).toEqual({ etaSeconds: 75 })
  const reply = await jobs.enqueueBulk({ ...bulk, userId: ADA, displayName: null })
  expect(isRecord(reply) && reply.jobIds).toHaveLength(2)
  // With no name in the request, the saved title is used. 'x' has none, so its name stays null.
  expect(await jobs.getQueue({ userId: ADA })).toMatchObject([{ displayName: 'Budget' }, { displayName: null }])
  expect(await jobs.enqueueBulk({ ...bulk, userId: ADA, transcriptIds: [] })).toEqual({
    code: 'BAD_INPUT',
    error: 'transcriptIds must be a non-empty array',
  })
  // The user in the request must be the one who is signed in, here ADA.
  expect(await jobs.enqueue({ transcriptId: 'a', userId: BEN, togglesJson: '{}' })).toMatchObject({ code: 'NO_USER' })
  expect(await jobs.enqueue({ transcriptId: 'a', userId: ADA, togglesJson: '' })).toEqual({
    code: 'BAD_INPUT',
    error: 'togglesJson is required',
  })
})

// Pairs of a job and the decision expected for ADA: no job, another user's job, a job that did not
// fail, and two with odd counts. A count of 2.7 leads to 3, since the fraction is dropped, and NaN
// counts as 0 and leads to 1.
test.each([
  [null, { ok: false, code: 'NOT_FOUND' }],
  [
    { userId: BEN, status: 'failed', retryCount: 0 },
    { ok: false, code: 'FORBIDDEN' },
  ],
  [
    { userId: ADA, status: 'completed', retryCount: 0 },
    { ok: false, code: 'NOT_FAILED' },
  ],
  [
    { userId: ADA, status: 'failed', retryCount: 2.7 },
    { ok: true, nextRetryCount: 3 },
  ],
  [
    { userId: ADA, status: 'failed', retryCount: Number.NaN },
    { ok: true, nextRetryCount: 1 },
  ],
] as const)('a retry of %j', (candidate, decision) =>
  expect(decidePostProcessingRetry(candidate, ADA)).toEqual(decision),
)
