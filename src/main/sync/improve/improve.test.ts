/*
 * Runs cloud improvement end to end: a local recording, the sync service and a test cloud, with
 * the requests made through the page's own bridge. `setUp` builds that world and signs in the
 * first of two accounts. `setUpRun` goes further and fakes the cloud's acceptance of a run, so
 * that a test can end the run by writing to the service's store. Most checks compare three things:
 * the events pushed to the page, the JSON file here and the copy in the cloud.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type CloudImproveEvent, offlineCloudImprove } from '@bridge/namespaces/offline/cloud-improve'
import { beginRetranscription, endRetranscription, replaceText } from '@cloud/areas/transcripts/versions'
import { setCloudLocation } from '@main/cloud/addresses'
import { findSyncedTranscriptIdForStagingId, getLocalAudioPath } from '@main/database/local/audio-paths'
import { writeSetting } from '@main/database/settings'
import { execute } from '@main/database/statements'
import { getSyncRowByStagingId, type NewSyncRow } from '@main/database/sync/pending-sync'
import { setSyncScope } from '@main/database/sync/pending-sync-levels'
import { measureDuration } from '@main/media/duration'
import type { CloudImproveRunner as PlannedRuns } from '@main/offline/live-session/save/saver'
import { cloudSegmentsToLocal, mergeCloudSpeakerNames } from '@main/offline/recordings/cloud-transcript'
import { setCurrentAccessToken, setCurrentUserId } from '@main/session'
import { sliceWav } from '@node/speech/wav-file'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import type { Media } from '@shared/cloud/uploads'
import { asStagingId, asUserId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { MINUTE } from '@shared/time/durations'
import { grantAiConsent } from '@test/fixtures/ai-consent'
import { startTestCloud, type TestAccount } from '@test/fixtures/cloud'
import { speech } from '@test/fixtures/engines'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { writeModelsSource } from '@test/fixtures/models-source'
import { wordErrors } from '@test/fixtures/speech-scores'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test, vi } from 'vitest'
import { OfflineSyncService } from '../recordings/service'
import { transferEvents } from '../transfer-events'
import { startCloudImprove } from './start'

// Leaves room for `ending`, which alone may wait 150 seconds.
vi.setConfig({ testTimeout: 180_000 })

const ID = asStagingId('talk')
/**
 * Only whole segments that end before 20 seconds, so the expected words never stop in the middle
 * of a sentence.
 */
const SPOKEN = speech.people.truth.segments.filter(({ end }) => end < 20)
/**
 * The extra 0.2 seconds keep the cut in the sound clear of the last word.
 */
const DURATION = (SPOKEN.at(-1)?.end ?? 0) + 0.2
/**
 * One wrong line over the whole length. The name Anna is there to show that names survive when the
 * words are replaced.
 */
const MISHEARD: Partial<StagingTranscript> = {
  title: 'Budget',
  durationSeconds: DURATION,
  segments: [{ start: 0, end: DURATION, text: 'Misheard.', speaker: 'Speaker A' }],
  speakerNames: { A: 'Anna' },
}

/**
 * `row` overrides fields of the recording's sync row, which is how a test chooses what the
 * recording may send.
 */
async function setUp(row: Partial<NewSyncRow> = {}) {
  const { db, desktop, page, recordings, userDataDir } = setUpStoredData()
  const cloud = await startTestCloud()
  const [ada, ben] = await cloud.createTwoAccounts()
  setCloudLocation(cloud.service.addresses)
  // User and token are set together. Some tests later clear only the token, which leaves the user
  // known but unable to reach the cloud.
  const signIn = (account: TestAccount) => {
    setCurrentUserId(account.id)
    setCurrentAccessToken(cloud.signIn(account).access_token)
  }
  signIn(ada)
  grantAiConsent(db, asUserId(ada.id))
  const sync = new OfflineSyncService({ recordings, backoffMs: [0] })
  onTestFinished(() => sync.stop())
  // The stub saver catches the runner that the area registers, so tests can plan runs as the end
  // of a live session would.
  let planned: PlannedRuns | null = null
  const saver = {
    setCloudImproveRunner(runner: PlannedRuns | null) {
      planned = runner
    },
  }
  const start = () => startCloudImprove({ recordings, sync, liveSession: { saver } as never, pollMs: 20 })
  let area = start()
  // Reads `area` when the test finishes, so it stops the one that the last restart made.
  onTestFinished(() => area.stop())
  const { jsonPath, audioPath } = addLocalRecording(db, userDataDir, ada.id, { clientStagingId: ID, ...MISHEARD }, row)
  const events = () => page.pushed(offlineCloudImprove.onChanged.channel).map(([event]) => event as CloudImproveEvent)
  const transcriptId = () => findSyncedTranscriptIdForStagingId(db, asUserId(ada.id), ID)
  return {
    ...{ db, cloud, ada, ben, sync, signIn, transcriptId, events, jsonPath, audioPath },
    improve: desktop.offline.cloudImprove,
    planned: () => planned as unknown as PlannedRuns,
    read: (): StagingTranscript => JSON.parse(readFileSync(jsonPath, 'utf8')),
    row: () => getSyncRowByStagingId(db, asUserId(ada.id), ID),
    // Stands for a new start of the application: the old area is stopped completely before the new
    // one starts, while database, files and sign-in stay as they are.
    async restart() {
      await area.stop()
      area = start()
      area.afterStartUp()
    },
    async copy() {
      const path = `/transcripts/${transcriptId()}`
      return (await cloud.call<{ transcript: TranscriptDetail }>(ada, 'GET', path)).body.transcript
    },
    // Finds the first end among all events so far. A test with several runs must count the events
    // instead, or it would get the earlier end again.
    ending: () =>
      waitUntil(
        'the end of the run',
        () => events().find(({ state }) => state === 'done' || state === 'failed'),
        150_000,
      ),
  }
}

test.each([
  { about: 'kept on this computer', level: 'local', isSent: false },
  { about: 'of which the cloud has only the words', level: 'text', isSent: true },
] as const)('a recording $about is heard again by the cloud, and the earlier words come back', async (each) => {
  const { cloud, sync, improve, read, jsonPath, audioPath, events, ending, copy, row } = await setUp({
    sync_scope: each.level,
  })
  writeModelsSource(cloud.modelsSource)
  // Puts real speech in the place of the fixture's sound, cut to the same length as the recording
  // claims.
  await sliceWav(speech.people.path, 0, DURATION, audioPath)
  if (each.isSent) {
    await sync.flushOnce()
    // No row is left once the words are sent, so nothing was owed before the improvement began.
    expect(row()).toBeNull()
  }
  // Kept as raw text, because the undo has to bring the file back to the letter.
  const before = readFileSync(jsonPath, 'utf8')

  // At most 20.2 seconds of sound count as one whole minute. The sound has to go up in both cases,
  // as a copy with only the words has none.
  expect(await improve.quote(ID)).toMatchObject({ ok: true, minutes: 1, needsUpload: true, inCloud: each.isSent })
  expect(await improve.request(ID)).toEqual({ ok: true })
  // The first request has returned but its run goes on, so a second one is turned away.
  expect(await improve.request(ID)).toMatchObject({ code: 'BUSY' })
  expect(await ending()).toEqual({ clientStagingId: ID, state: 'done' })
  // An event that has a phase is listed by it, the others by their state, which gives the whole
  // course of a run in one list.
  expect(events().map(({ state, phase }) => phase ?? state)).toEqual(['queued', 'transcribing', 'applying', 'done'])

  const improved = read()
  // Speech recognition is not exact, so two wrong words are allowed.
  expect(wordErrors(SPOKEN, improved.segments).errors).toBeLessThanOrEqual(2)
  expect(improved).toMatchObject({ title: 'Budget', speakersPending: false })
  expect(Object.values(improved.speakerNames ?? {})).toEqual(['Anna'])
  // Asking for the improvement has raised the recording to the level at which its sound is in the
  // cloud too.
  expect(await copy()).toMatchObject({ syncScope: 'audio', versions: { showing: 'latest' } })
  expect([row(), await improve.status(ID)]).toMatchObject([null, { phase: null, lastFailure: null }])

  expect(await improve.undo(ID)).toEqual({ ok: true })
  expect(readFileSync(jsonPath, 'utf8')).toBe(before)
  // The undo reaches the cloud's copy as well, not only the file here.
  expect((await copy()).fullText).toBe('Misheard.')
  // There is one step to go back, and it has been used.
  expect(await improve.undo(ID)).toMatchObject({ code: 'NOTHING' })
})

test.each([
  { sound: 'its own sound', audioFile: 'talk.wav', sentSec: 3 },
  { sound: 'only what a trim has left', audioFile: '', sentSec: 1 },
])('of a meeting with a film the cloud hears $sound, and the film still plays here', async ({ audioFile, sentSec }) => {
  const { db, cloud, ada, sync, improve, transcriptId, jsonPath, audioPath, read, copy, ending } = await setUp()
  const film = jsonPath.replace('.json', '.screen.webm')
  const picture = ['-f', 'lavfi', '-i', 'testsrc=size=64x64:rate=5:duration=1']
  // The sound lasts 3 seconds and the film below 1 second, so the length of what arrives tells
  // which of them was sent.
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', 'sine=duration=3', audioPath])
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...picture, '-f', 'lavfi', '-i', 'sine=duration=1', film])
  const screenVideo = { screenSessionId: 'screen', file: 'talk.screen.webm', audioFile, offsetSec: 0, attachedAt: 1 }
  writeFileSync(jsonPath, JSON.stringify({ ...read(), screenVideo }))
  // The row names the film as the recording's media, so the separate sound can be found only
  // through `screenVideo`.
  execute(db, 'UPDATE offline_pending_sync SET staging_audio_path = ?', film)
  await sync.flushOnce()
  expect(await improve.request(ID)).toEqual({ ok: true })
  // Either end will do: the test is about what was uploaded, not about what was heard in it.
  await ending()

  const media = (await cloud.call<Media>(ada, 'GET', `/media/${(await copy()).mediaId}`)).body
  const heard = join(temporaryFolder(), 'heard')
  writeFileSync(heard, await (await fetch(media.downloadUrl ?? '')).bytes())
  // With 0 digits the length may be off by less than half a second, which still tells 3 from 1.
  expect(await measureDuration(heard)).toBeCloseTo(sentSec, 0)
  // Sending the sound must not change what is played here.
  expect(getLocalAudioPath(db, asUserId(ada.id), transcriptId() ?? '')).toBe(film)
})

/** The cloud has the recording with its sound, and takes the request for a run that the test then ends. */
async function setUpRun() {
  const set = await setUp({ sync_scope: 'audio' })
  const { cloud, sync, improve, transcriptId, jsonPath, copy } = set
  await sync.flushOnce()
  // The request for a run is answered without reaching the service, so no run begins or ends until
  // the test writes one to the store.
  cloud.fail({ path: /retranscribe-full$/, method: 'POST', kind: 'status', status: 200, body: { success: true } })
  const { mediaId } = await copy()
  return {
    ...set,
    mediaId,
    store: cloud.service.store,
    // The marker file lies beside the recording's JSON for as long as a run is under way.
    hasMarker: () => existsSync(jsonPath.replace('.json', '.cloud-improve')),
    // Waits for the marker as well as the phase, since a restart before it is written would have
    // nothing to go on from.
    async startRun() {
      expect(await improve.request(ID)).toEqual({ ok: true })
      await expect.poll(async () => (await improve.status(ID))?.phase).toBe('transcribing')
      await expect.poll(() => existsSync(jsonPath.replace('.json', '.cloud-improve'))).toBe(true)
    },
    // Waits for two more requests for the copy. The first may have been answered before the test's
    // change; with 4 requests before, it goes on at 6.
    lookAtCopy: async () => {
      const path = `/transcripts/${transcriptId()}`
      const before = cloud.requestsTo(path).length
      await expect.poll(() => cloud.requestsTo(path).length).toBeGreaterThan(before + 1)
    },
  }
}

test('a wait goes on after a restart and a change of users, and its failure is told once', async () => {
  const { improve, ada, ben, signIn, store, mediaId, startRun, restart, lookAtCopy, events, ending, hasMarker, read } =
    await setUpRun()
  const before = read()
  await startRun()
  signIn(ben)
  // To another user the run does not exist: there is no status to see and nothing to cancel.
  expect([await improve.status(ID), await improve.cancel(ID)]).toMatchObject([null, { code: 'NOTHING' }])
  await restart()
  // The area started again while Ben was signed in, and Ada's run must not be dropped for that.
  expect(hasMarker()).toBe(true)
  signIn(ada)
  await expect.poll(async () => (await improve.status(ID))?.phase).toBe('transcribing')
  // Once the cloud is at work, the run can no longer be called back.
  expect(await improve.cancel(ID)).toMatchObject({ code: 'BUSY' })

  // One that somebody asked for earlier says nothing about this one.
  beginRetranscription(store, mediaId, null)
  // Six minutes back puts the failed run clearly before the request made in this test.
  const earlier = new Date(Date.now() - 6 * MINUTE).toISOString()
  store.run("UPDATE transcript_versions SET run_status = 'failed', requested_at = ?", earlier)
  // Without this wait the next check could pass simply because nobody had looked at the failed run
  // yet.
  await lookAtCopy()
  expect((await improve.status(ID))?.phase).toBe('transcribing')

  // This one begins after the request, so its failure does count.
  beginRetranscription(store, mediaId, null)
  endRetranscription(store, mediaId, 'failed')
  expect(await ending()).toMatchObject({ state: 'failed', code: 'CLOUD_FAILED' })
  expect(await improve.status(ID)).toMatchObject({ phase: null, undo: null, lastFailure: { code: 'CLOUD_FAILED' } })
  await restart()
  // The failure was shown before the restart, and it is not brought up again.
  expect(await improve.status(ID)).toMatchObject({ phase: null, lastFailure: null })
  // One failure event, no marker left, and the words here as they were before the run.
  expect([events().filter(({ state }) => state === 'failed').length, hasMarker(), read()]).toEqual([1, false, before])
})

test('a run goes on after a restart that came while its sound went up', async () => {
  const { cloud, ada, signIn, improve, restart, copy } = await setUp({ sync_scope: 'local' })
  cloud.fail({ path: /retranscribe-full$/, method: 'POST', kind: 'status', status: 200, body: { success: true } })
  // Holds back the answer to the end of the upload, so the restart falls between the sound's
  // arrival and the request for the run.
  const answer = cloud.fail({ kind: 'hang', path: '/upload/complete', afterWork: true })
  await improve.request(ID)
  await expect.poll(() => cloud.requestsTo('/upload/complete')).toHaveLength(1)
  // When the application starts, neither the sign-in nor the network may be ready.
  setCurrentAccessToken(null)
  // The pattern matches only the bare root of the API, the address by which the application finds
  // out whether the cloud can be reached.
  const reconnect = cloud.fail({ kind: 'status', status: 503, path: /\/api\/v1$/ })
  await restart()
  answer()
  signIn(ada)
  const pings = () => cloud.requests.filter(({ path }) => path.endsWith('/api/v1')).length
  const before = pings()
  // At least two more pings show that the run keeps trying while the cloud is away, and does not
  // fail at the first refusal.
  await expect.poll(pings).toBeGreaterThan(before + 1)
  reconnect()
  // Exactly one request for the run: going on must neither lose it nor send it twice.
  await expect
    .poll(() => cloud.requestsTo('/retranscribe-full').filter(({ method }) => method === 'POST'))
    .toHaveLength(1)
  expect([(await improve.status(ID))?.phase, (await copy()).syncScope]).toEqual(['transcribing', 'audio'])
})

test('a recording that is made private before its run goes on stays here', async () => {
  const { db, cloud, ada, signIn, improve, restart, ending, row } = await setUp({ sync_scope: 'local' })
  // The upload stays unfinished, so the run is stopped before the cloud has the recording.
  const answer = cloud.fail({ kind: 'hang', path: '/upload/complete' })
  await improve.request(ID)
  await expect.poll(() => cloud.requestsTo('/upload/complete')).toHaveLength(1)
  setCurrentAccessToken(null)
  await restart()
  // Set while nobody can reach the cloud, so the resumed run meets the new level at its first
  // step.
  setSyncScope(db, asUserId(ada.id), ID, 'local')
  answer()
  signIn(ada)
  expect(await ending()).toMatchObject({ state: 'failed', code: 'PRIVATE' })
  // No request to '/recover-offline' means that the words have not gone up either.
  expect([row()?.sync_scope, cloud.requestsTo('/recover-offline')]).toEqual(['local', []])
})

test('a recording that the person makes private while its words go up keeps its sound here', async () => {
  const { db, cloud, ada, sync, improve, ending, row } = await setUp({ sync_scope: 'text' })
  const answer = cloud.fail({ kind: 'hang', path: '/recover-offline' })
  // Not awaited here, because it cannot finish until the held answer is released.
  const drain = sync.flushOnce()
  await expect.poll(() => row()?.state).toBe('uploading')
  // Asked while the words are still on their way, so the run has to wait for that upload and the
  // change of level falls into the wait.
  await improve.request(ID)
  await expect.poll(async () => (await improve.status(ID))?.phase).toBe('transcribing')
  setSyncScope(db, asUserId(ada.id), ID, 'local')
  answer()
  expect(await ending()).toMatchObject({ state: 'failed', code: 'PRIVATE' })
  await drain
  // The words had already left, but no upload of the sound was even begun.
  expect(cloud.requestsTo('/upload')).toEqual([])
})

test('after two improvements, the words of this computer come back here and in the cloud', async () => {
  const { improve, store, mediaId, startRun, events, copy, read } = await setUpRun()
  const before = read()
  for (const [count, text] of [
    [1, 'Better.'],
    [2, 'Better still.'],
  ] as const) {
    // As the service does before it answers. Until then it tells of the run before.
    beginRetranscription(store, mediaId, null)
    await startRun()
    // The cloud counts in milliseconds, so this line lasts one second.
    replaceText(store, await copy(), { ...(await copy()), segments: [{ start: 0, end: 1000, text }] })
    endRetranscription(store, mediaId, 'completed')
    // Events of both runs are kept, so the second round must wait for two ends.
    await expect.poll(() => events().filter(({ state }) => state === 'done')).toHaveLength(count)
    expect(read().segments).toMatchObject([{ text }])
  }
  // One undo goes back past both improvements. The second run must not have replaced the kept
  // words with 'Better.'.
  expect(await improve.undo(ID)).toEqual({ ok: true })
  expect([read(), (await copy()).fullText]).toEqual([before, 'Misheard.'])
})

test('a planned run shows at once, starts after the steps here, and never when it was cancelled', async () => {
  const { cloud, improve, planned, events, mediaId } = await setUpRun()
  const checks: unknown[] = []
  // Listens to the transfer events too, since a planned run is reported there as well as to the
  // page.
  onTestFinished(transferEvents.on('cloud-check', ({ status }) => void checks.push(status)))
  const posts = () => cloud.requestsTo('/retranscribe-full').filter(({ method }) => method === 'POST')
  expect(await planned().plan(ID)).toEqual({ ok: true })
  // A plan already takes the recording, before anything has been sent.
  expect(await planned().plan(ID)).toMatchObject({ code: 'BUSY' })
  expect(events()[0]).toMatchObject({ state: 'planned' })
  // Allowed here, unlike in a run that the cloud has begun, because nothing has been asked of it
  // yet.
  expect(await improve.cancel(ID)).toEqual({ ok: true })
  // The steps here may finish after the cancellation and still ask for the start. They get false,
  // and no request goes out.
  expect([await planned().startPlanned(ID), posts()]).toEqual([false, []])
  expect([events().at(-1)?.state, checks.at(-1)]).toEqual(['cancelled', 'cancelled'])

  // A cancelled plan does not stand in the way of a new one.
  await planned().plan(ID)
  expect(await planned().startPlanned(ID)).toBe(true)
  await expect.poll(posts).toHaveLength(1)
  expect(posts()[0]?.path).toContain(mediaId)
})

// The third column is the code of the request, the fourth that of the quote. An empty fourth one
// means that the quote is still given: a no to cloud AI holds back only the run.
test.each<[string, (set: Awaited<ReturnType<typeof setUp>>) => unknown, string, string]>([
  ['nobody is signed in', () => setCurrentUserId(null), 'NO_USER', 'NO_USER'],
  ['its transcript file is gone', ({ jsonPath }) => rmSync(jsonPath), 'NOT_FOUND', 'NOT_FOUND'],
  ['it has no sound', ({ audioPath }) => rmSync(audioPath), 'NO_AUDIO', 'NO_AUDIO'],
  ['the person said no to cloud AI', ({ db }) => writeSetting(db, 'ai_data_sharing_consent', 'denied'), 'PRIVATE', ''],
  ['the cloud is out of reach', ({ cloud }) => cloud.stop(), 'OFFLINE', 'OFFLINE'],
])('when %s, nothing leaves', async (_, arrange, code, quoted) => {
  const set = await setUp({ sync_scope: 'local' })
  const { cloud, improve, events, row } = set
  await arrange(set)
  expect(await improve.quote(ID)).toMatchObject(quoted ? { code: quoted } : { ok: true })
  // Some obstacles are seen at once and refuse the request; others show only when the run has
  // started and then arrive as a failed event. Both must carry the same code.
  const reply = await improve.request(ID)
  if (reply.ok) await expect.poll(() => events().at(-1)).toMatchObject({ state: 'failed', code })
  else expect(reply).toMatchObject({ code })
  // The level must not have been raised on the way to the failure, or a later sync would send the
  // recording after all.
  expect([row()?.sync_scope ?? 'local', cloud.requestsTo('/upload')]).toEqual(['local', []])
})

test('a run whose sound the account has no room for ends at once, and the sound stays owed', async () => {
  const { cloud, sync, improve, ending, row } = await setUp({ sync_scope: 'text' })
  await sync.flushOnce()
  // 413 comes at the very start of the upload, before any of the sound is sent.
  cloud.fail({ kind: 'status', status: 413, path: '/upload/start' })
  await improve.request(ID)
  expect(await ending()).toMatchObject({ state: 'failed', code: 'UPLOAD_FAILED' })
  // The words stay synced and the raised level stays too, with the sound marked as still to be
  // uploaded.
  expect(row()).toMatchObject({ state: 'synced', sync_scope: 'audio', media_upload_pending: 1 })
})

test('a setting alone sends no recording that is to stay here', async () => {
  const { planned } = await setUp({ sync_scope: 'local' })
  // The same level lets a request by the person through, as the first test shows; a plan is not
  // such a request.
  expect(await planned().plan(ID)).toMatchObject({ code: 'PRIVATE' })
})

test('what the cloud heard is read in seconds, and names stay with the labels that still speak', () => {
  const segments = cloudSegmentsToLocal(
    [
      { start: 12_000, end: 11_000, text: ' Later ', speaker: 2 },
      { start: 1500, end: 2000.4, text: 'First', speaker: 'Speaker B', speakerOverride: ' Ben ' },
      { start: 1, end: 2, text: ' ' },
      { start: 'soon', end: 2, text: 'Lost' },
      null,
    ],
    30,
  )
  // Milliseconds become seconds and the lines are put in order, so 1500 comes first as 1.5. An end
  // before its start is lifted to it: 11,000 becomes 12. Blank text, a start that is no number and
  // null are dropped, and the speaker 2 becomes '2'.
  expect(segments).toEqual([
    { start: 1.5, end: 2, text: 'First', speaker: 'Speaker B', speakerOverride: 'Ben' },
    { start: 12, end: 12, text: 'Later', speaker: '2' },
  ])
  // Something that is not a list gives no lines instead of an error.
  expect(cloudSegmentsToLocal('nothing', 30)).toEqual([])
  const carried = { A: 'Anna', B: 'Ben', 2: 'Carl' }
  const ofCloud = [
    { label: 'B', display_name: 'Speaker B' },
    { label: '2', displayName: ' Clara ' },
    { label: 'C', displayName: 'Nobody' },
  ]
  // A and C no longer speak, so Anna and Nobody go. 'Speaker B' is only a label and does not
  // displace Ben, while the real name Clara, trimmed, wins over the carried Carl.
  expect(mergeCloudSpeakerNames(ofCloud, carried, segments)).toEqual({ B: 'Ben', 2: 'Clara' })
})
