/*
 * Runs the Trash against a test cloud whose clock the tests move, mostly through the same requests
 * that a client makes. Time in the Trash is added up from count to count, so the numbers of days
 * below follow from how many counts have run, not from the date of deletion. The tests cover the
 * normal course, jumps of the clock, a service that was away, and stored files.
 */
import type { SessionsReply } from '@shared/cloud/sessions'
import { DAY, HOUR, SECOND } from '@shared/time/durations'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { putBytes, storedFiles } from '@test/fixtures/cloud/stored-files'
import { expect, test } from 'vitest'
import { emptyTrash } from './trash'

async function setUp() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const read = async (path: string) => (await cloud.call<SessionsReply>(mara, 'GET', path)).body.sessions
  return {
    cloud,
    mara,
    jonas,
    trash: (sessionId: string | undefined) => cloud.call(mara, 'DELETE', `/sessions/${sessionId}`),
    restore: (sessionId: string | undefined) => cloud.call(mara, 'POST', `/sessions/${sessionId}/restore`),
    namesIn: async (path: string) => (await read(path)).map(({ name }) => name),
    trashed: () => read('/sessions/trash'),
    emptied: async (who = mara, after = '') => (await cloud.call(who, 'GET', `/sessions/emptied?after=${after}`)).body,
  }
}

test('a recording that stays in the trash for 30 days is deleted for good, and its computers can learn of it', async () => {
  const { cloud, mara, jonas, trash, restore, namesIn, trashed, emptied } = await setUp()
  const [first, second, brought, listed] = seedTranscripts(cloud, mara, 4)
  await cloud.call(mara, 'POST', `/transcripts/${first?.id}/sharing/invite`, { emails: [jonas.email] })
  expect((await cloud.call(jonas, 'GET', `/transcripts/${first?.id}`)).status).toBe(200)
  for (const each of [first, brought]) await trash(each?.sessionId)
  cloud.passDays(20)
  await trash(second?.sessionId)
  // Sets the two deletion times apart, since the Trash is listed by them, newest first.
  cloud.advanceClock(SECOND)
  await restore(brought?.sessionId)
  await trash(brought?.sessionId)
  expect(await emptied()).toEqual({ transcriptIds: [] })

  const ends = (await trashed()).map(({ kept_until = '' }) =>
    Math.round((Date.parse(kept_until) - cloud.service.store.now()) / DAY),
  )
  // The first count after trashing only sets the time to 0, so 20 days add up to 19 and leave 11.
  // The other two are not counted yet and show the full 30.
  expect(ends.sort((a, b) => a - b)).toEqual([11, 30, 30])
  // The first recording goes from 19 to the cap of 30 days, and only the next count takes it past
  // the extra 6 hours.
  cloud.passDays(12)
  expect(await namesIn('/sessions/trash')).toEqual(['Recording 3', 'Recording 2'])
  for (const who of [mara, jonas]) expect((await cloud.call(who, 'GET', `/transcripts/${first?.id}`)).status).toBe(404)
  cloud.passDays(20)
  expect(await namesIn('/sessions')).toEqual([listed?.name])
  expect(await emptied(mara, first?.id)).toEqual({ transcriptIds: [second?.id, brought?.id] })
  // Nothing follows the last one deleted, and Jonas was only a viewer: the list belongs to the
  // owner.
  expect([await emptied(mara, brought?.id), await emptied(jonas)]).toEqual(Array(2).fill({ transcriptIds: [] }))
})

test('neither a clock that jumps nor a service that was away takes the days to look into the trash', async () => {
  const { cloud, mara, trash, namesIn } = await setUp()
  const [before, meanwhile] = seedTranscripts(cloud, mara, 2)
  await trash(before?.sessionId)
  // Only the hour is counted. Steps backwards or of more than 7 days add nothing.
  for (const jump of [-4000 * DAY, HOUR, 4000 * DAY, 365 * DAY, -365 * DAY, 60 * DAY]) {
    cloud.advanceClock(jump)
    if (jump === HOUR) await trash(meanwhile?.sessionId)
    expect(emptyTrash(cloud.service.store)).toBe(0)
  }
  expect(await namesIn('/sessions/trash')).toHaveLength(2)
})

test('what came due while the service was away, or since its backup, can still be restored', async () => {
  const { cloud, mara, trash, restore, namesIn } = await setUp()
  const [wanted, other] = seedTranscripts(cloud, mara, 2)
  for (const each of [wanted, other]) await trash(each?.sessionId)
  cloud.passDays(30)
  // Six days still count as a step, so 29 days become 35, capped at 30. That is due but not yet
  // deleted, which leaves time to restore.
  cloud.advanceClock(6 * DAY)
  await cloud.stop()
  await cloud.start()
  expect(await namesIn('/sessions/trash')).toHaveLength(2)
  await restore(wanted?.sessionId)
  cloud.passDays(1)
  expect([await namesIn('/sessions/trash'), await namesIn('/sessions')]).toEqual([[], [wanted?.name]])
})

test('its files go with it', async () => {
  const { cloud, mara, trash } = await setUp()
  const start = { filename: 'talk.wav', contentType: 'audio/wav', sizeBytes: 4 }
  const { body } = await cloud.call<{ sessionId: string; uploadUrl: string }>(mara, 'POST', '/upload/start', start)
  await putBytes(body.uploadUrl, Uint8Array.of(1, 2, 3, 4), 'audio/wav')
  await trash(body.sessionId)
  cloud.passDays(31)
  // 31 days give 30 counted, so the file is still there.
  expect(storedFiles(cloud)).toHaveLength(1)
  cloud.advanceClock(DAY)
  await cloud.stop()
  await cloud.start()
  // Files are removed asynchronously after the rows, hence the polling.
  await expect.poll(() => storedFiles(cloud)).toEqual([])
})
