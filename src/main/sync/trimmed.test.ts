/*
 * Checks who can read the AI texts of a recording once it has been trimmed: its owner reads them
 * all, while guests get none that were written before words were cut. A test has the texts written
 * locally, trims the recording here or in the account, sends it, and then reads the transcript and
 * notes from the cloud as both people. The subject, such as `The salary`, is put into each text
 * and later searched for, which tells old writing from new. Nothing is sent by itself: the sync
 * service and the outbound jobs are run by explicit calls.
 */
import { execFileSync } from 'node:child_process'
import { saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { upsertModelState } from '@main/database/models/model-states'
import { writeSetting } from '@main/database/settings'
import { markFailed } from '@main/database/sync/pending-sync-states'
import { startEnrichment } from '@main/offline/enrich/start'
import { catchUpWithAccount } from '@main/offline/recordings/catch-up'
import { findRecordingHere } from '@main/offline/recordings/here'
import type { TranscriptNotes } from '@shared/cloud/meetings'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import { asStagingId, asUserId } from '@shared/ids'
import { localIdOf } from '@shared/recordings/ids'
import type { SyncLevel } from '@shared/recordings/levels'
import { testModels } from '@test/fixtures/engines'
import { createHeldLlmQueue } from '@test/fixtures/llm-queue'
import { meetingSegments } from '@test/fixtures/local-recording'
import { setUpSync } from '@test/fixtures/sync'
import { expect, onTestFinished, test } from 'vitest'
import { changeLevels } from './outbound/change-level'
import { enqueueCloudSyncForCompletedAutoEnrich } from './outbound/cloud-copy'
import { startOutbound } from './outbound/start'

const ID = asStagingId('talk')

/** A minute that is kept on this computer, and whose first 20 seconds are about a salary. */
async function setUp() {
  const { db, desktop, recordings, cloud, ada, ben, service, add, rowOf, listCloud } = await setUpSync()
  const userId = asUserId(ada.id)
  // The queue holds each job of the model until the test answers it through `nextJob`, so the
  // tests choose the words that are written.
  const { queue, nextJob } = createHeldLlmQueue(db)
  const enrichment = startEnrichment({ llmJobs: { queue, forgetFailedLoad: () => {} }, recordings })
  onTestFinished(enrichment.stop)
  const outbound = startOutbound({ recordings, enrichment, sync: service })
  onTestFinished(async () => outbound.stop?.())
  writeSetting(db, 'offline_default_ai_model', 'local-qwen3-auto')
  upsertModelState(db, { model_id: 'qwen3-4b', state: 'ready', file_path: testModels.answers })
  const file = { durationSeconds: 60, segments: meetingSegments(3) }
  const { jsonPath, audioPath } = add(ID, { sync_scope: 'local', duration_seconds: 60 }, file)
  // Real sound, a minute of noise, as long as the duration of the row and the file. `-y` lets it
  // replace a file that is already at that path.
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', 'anoisesrc=d=60:r=8000', audioPath])
  // The person's own notes hold the heading under which the model's first answer puts its bullet.
  saveMeetingNotes(db, `local-staging:${ID}`, { rawContent: '## Money' })

  return {
    trim: desktop.offline.trim,
    // Trims in the cloud as the owner, past the desktop, so this computer has to learn of it
    // afterwards.
    async trimInAccount(startSec: number, endSec: number) {
      const [{ id } = { id: '' }] = await listCloud()
      expect((await cloud.call(ada, 'POST', `/transcripts/${id}/trim`, { startSec, endSec })).status).toBe(200)
    },
    /** A model writes AI notes, a summary and chapters of the words that there are. */
    async write(subject: string) {
      const recording = findRecordingHere(db, userId, ID)
      // Brings the local recording up to date before anything is written. This matters after
      // `trimInAccount`, where the words were cut elsewhere.
      if (recording) await catchUpWithAccount(db, recording)
      // Not awaited yet, because it needs the two answers below, and waiting here would never end.
      // The notes are asked for first, then the summary.
      const written = enrichment.summaries.maybeAutoEnrich({ userId, clientStagingId: ID, stagingJsonPath: jsonPath })
      ;(await nextJob()).answer(`## Money\n- ${subject}, and what Anna says of it`)
      ;(await nextJob()).answer(`## Summary\n${subject}, and what Anna says of it.`)
      expect(await written).toMatchObject({ success: true })
      // Held in the same way: the promise is awaited only after the chapters have been answered.
      const chapters = enrichment.chapters.requestLocalChapters({
        userId,
        clientStagingId: ID,
        stagingJsonPath: jsonPath,
      })
      ;(await nextJob()).answer(`**Start:** 0:00\n**Headline:** ${subject}`)
      expect(await chapters).toMatchObject({ ok: true })
    },
    // Raises the level from `local` and sends until the row is gone, which means that nothing of
    // the recording is left to sync.
    async send(toScope: SyncLevel, isGivenUp = false) {
      changeLevels(db, userId, [{ resourceType: 'transcript', resourceId: localIdOf(ID), fromScope: 'local', toScope }])
      // The other way to the cloud: the row is marked as out of retries, and a cloud copy is
      // queued and sent by the outbound jobs instead.
      if (isGivenUp) {
        markFailed(db, `row-${ID}`, 'RETRY_BUDGET_EXHAUSTED')
        enqueueCloudSyncForCompletedAutoEnrich(db, { userId, clientStagingId: ID })
        await outbound.jobs.drainOnce()
      }
      // A request that takes too long is sent again.
      await expect.poll(() => service.flushOnce().then(() => rowOf(ID))).toBeNull()
      // Runs once more after the recording has arrived, for outbound jobs that were still waiting.
      await outbound.jobs.drainOnce()
    },
    sendWriting: () => outbound.jobs.drainOnce(),
    /** In which texts its owner and a guest read of the subject. */
    async whereIs(subject: string) {
      // Invites the guest on each call and then reads as both accounts. The result holds names of
      // texts: `['summary', 'chapters']` means that the notes do not mention the subject.
      const [{ id } = { id: '' }] = await listCloud()
      await cloud.call(ada, 'POST', `/transcripts/${id}/sharing/invite`, { emails: [ben.email] })
      const findAs = async (account: typeof ada) => {
        const { transcript } = (await cloud.call<TranscriptReply>(account, 'GET', `/transcripts/${id}`)).body
        const { notes } = (await cloud.call<{ notes: TranscriptNotes }>(account, 'GET', `/transcripts/${id}/notes`))
          .body
        const { chaptersLlm: chapters, summaryMarkdown: summary } = transcript
        const texts = Object.entries({ summary, chapters, notes })
        // Searched as JSON, since not all of these texts are plain strings.
        return texts.flatMap(([name, text]) => (JSON.stringify(text).includes(subject) ? name : []))
      }
      return { owner: await findAs(ada), guest: await findAs(ben) }
    },
  }
}

/**
 * In the order in which `whereIs` goes through the texts, as `toEqual` compares arrays by
 * position.
 */
const ALL = ['summary', 'chapters', 'notes']

test.each<[way: string, level: SyncLevel, isGivenUp?: true]>([
  ['its text', 'text'],
  ['its sound', 'everything'],
  ['its words alone, after its own sync was given up', 'text', true],
])(
  'of a recording that was trimmed here and then sent with %s, guests read nothing that was written before',
  async (_, ...way) => {
    const { trim, write, send, whereIs } = await setUp()
    await write('The salary')
    // Cuts the first 15 of the 20 seconds about the salary, so the texts written before may tell
    // of words that are gone. The owner still reads them.
    expect(await trim.run({ clientStagingId: ID, startSec: 15, endSec: 60 })).toEqual({ ok: true })
    await send(...way)
    expect(await whereIs('The salary')).toEqual({ owner: ALL, guest: [] })
  },
)

// Starting at 5 cuts no words, while starting at 15 does. In the second case guests may read
// because the texts are written again after the cut, in the third because the cut is taken back.
test.each([
  { since: 'a trim that cuts off nothing but silence', startSec: 5, rewrites: false, undoes: false },
  { since: 'a trim after which it was written anew', startSec: 15, rewrites: true, undoes: false },
  { since: 'a trim that was undone', startSec: 15, rewrites: false, undoes: true },
])('guests read what was written of a recording, also since $since', async ({ startSec, rewrites, undoes }) => {
  const { trim, write, send, whereIs } = await setUp()
  await write('The salary')
  expect(await trim.run({ clientStagingId: ID, startSec, endSec: 60 })).toEqual({ ok: true })
  if (rewrites) await write('The plan')
  if (undoes) expect(await trim.undo(ID)).toEqual({ ok: true })
  await send('text')
  // After a rewrite the new subject is looked for, and otherwise the old one, which must still
  // reach the guest in every text.
  expect(await whereIs(rewrites ? 'The plan' : 'The salary')).toEqual({ owner: ALL, guest: ALL })
})

test('guests read what was written here of a recording that the account had trimmed', async () => {
  const { trimInAccount, write, send, sendWriting, whereIs } = await setUp()
  await write('The salary')
  await send('text')
  // Takes out the middle third. The words about the salary, in the first 20 seconds, remain, and
  // yet guests lose all that was written before the trim.
  await trimInAccount(20, 40)
  expect(await whereIs('The salary')).toEqual({ owner: ALL, guest: [] })
  await write('The plan')
  // The recording is in the cloud already, so only the outbound jobs with the new texts have to
  // run.
  await sendWriting()
  // The account writes its AI notes itself.
  const texts = ['summary', 'chapters']
  expect(await whereIs('The plan')).toEqual({ owner: texts, guest: texts })
})
