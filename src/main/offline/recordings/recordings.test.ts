/*
 * Drives the recording calls of the desktop bridge against a real database and staging files on
 * disk, and checks what a page gets back. A recording is spread over both: its row, title, summary
 * and collections are in the database, its transcript in a JSON file. Many tests therefore change
 * one side directly and then ask the bridge, to show which side wins and what happens when the
 * other is missing, damaged or out of date. The fixture starts with ADA as the current user, and
 * BEN owns whatever must stay out of reach. Replies carry either `ok` with data or a `code`, so
 * refusals are compared by code.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { cacheCalendarEvents } from '@main/database/cache/calendar-events'
import { upsertLocalAudioPath } from '@main/database/local/audio-paths'
import { saveLocalEnrichment } from '@main/database/local/enrichment'
import { insertLlmJob, setJobStatus } from '@main/database/local/llm-queue'
import { saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import {
  createMeetingSession,
  ensureMeetingSessionExists,
  getMeetingSession,
} from '@main/database/meetings/meeting-sessions'
import { insertSaveQueueItem } from '@main/database/meetings/save-queue'
import { execute, selectValue } from '@main/database/statements'
import { markLocalRowTrashed } from '@main/database/sync/pending-sync'
import { markReadyForSync, markSynced } from '@main/database/sync/pending-sync-states'
import { setCurrentUserId } from '@main/session'
import { asStagingId } from '@shared/ids'
import { mediaAddress } from '@shared/recordings/media-address'
import { ADA, BEN } from '@test/fixtures/database'
import { addLocalRecording, addSyncRow } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'
import { readFileVersion } from './file-version'
import { changeStagingFile, writeStagingFile } from './staging-file'

/**
 * The meeting tables know the same recording as 'local-staging:a', which is why both forms occur
 * in these tests.
 */
const STAGING_ID = asStagingId('a')

/**
 * Binding the database and the folder leaves `add` with the user, the fields of the transcript
 * file and, optionally, the fields of its sync row.
 */
function setUpRecordings() {
  const { db, desktop, userDataDir } = setUpStoredData()
  const add = addLocalRecording.bind(null, db, userDataDir)
  return { db, queue: desktop.offline.queue, userDataDir, add }
}

// Five recordings go in and two come out: 'in-cloud' has been synced, 'trashed' is in the trash
// and 'his' is BEN's. 'waiting' was added after 'kept', so it comes first.
test("the list holds the user's recordings that are not safely in the cloud, under their present names", async () => {
  const { db, queue, add } = setUpRecordings()
  add(ADA, { clientStagingId: 'kept', title: ' Team \n call ' }, { sync_scope: 'local' })
  for (const clientStagingId of ['waiting', 'in-cloud', 'trashed']) add(ADA, { clientStagingId })
  add(BEN, { clientStagingId: 'his' })
  // A row can be marked as synced and still be listed: this one has the scope 'local' and gets
  // null where 'in-cloud' gets 't' and 'media', so nothing of it is in the cloud.
  markSynced(db, 'row-kept', null, null)
  markSynced(db, 'row-in-cloud', 't', 'media')
  markLocalRowTrashed(db, ADA, asStagingId('trashed'))
  // In cleanSuggestedName the asterisks go first, then the quotes, and the underscore becomes a
  // space because the name has no other: 'budget review'. Of the one-line summary nothing remains
  // after the same steps, which gives null instead of an empty text.
  saveLocalEnrichment(db, {
    stagingId: asStagingId('waiting'),
    suggestedTranscriptName: '**“budget_review”**',
    oneLinerSummary: '"*"',
  })
  expect(await queue.listAllForUser()).toMatchObject({
    rows: [
      { client_staging_id: 'waiting', title: null, suggestedName: 'budget review', oneLinerSummary: null },
      { client_staging_id: 'kept', title: 'Team call' },
    ],
  })

  // Adding the same staging id again replaces the title but makes no second entry, and the
  // recording keeps its place in the list.
  add(ADA, { clientStagingId: 'kept', title: 'Renamed' })
  expect(await queue.listAllForUser()).toMatchObject({ rows: [{}, { title: 'Renamed' }] })
})

// One call reads only some of the changed files, so that a long list does not wait for all of
// them. The rest follow in the background, and a push tells the page to ask again.
test('a list takes titles from the database; files changed behind its back are read, most of them later', async () => {
  const { desktop, page, db, userDataDir } = setUpStoredData()
  const titles = async () => {
    const reply = await desktop.offline.queue.listAllForUser()
    // Recordings whose title is still null are dropped, so the length counts the titles that are
    // known so far.
    return reply.ok ? reply.rows.flatMap(({ title }) => title ?? []) : []
  }
  for (let index = 0; index < 20; index++) {
    addLocalRecording(db, userDataDir, ADA, { clientStagingId: `restored-${index}`, title: 'Old' })
  }
  expect((await titles()).length).toBeLessThan(20)
  // Exactly one message for all the files that were read later, not one for each.
  await expect.poll(() => page.pushed('offline:queue:recordings-changed')).toHaveLength(1)
  expect(await titles()).toHaveLength(20)

  await desktop.offline.queue.renameLocalRow(asStagingId('restored-0'), 'New')
  // The files still say 'Old' or 'New'. If any of them were read again, the set would hold more
  // than this one title.
  execute(db, "UPDATE local_recording_titles SET title = 'From the table'")
  expect(new Set(await titles())).toEqual(new Set(['From the table']))
})

// Names are listed in the order in which their speakers first have a line. C has a name but no
// line and is left out, B has lines but no name yet, and a name given to a single line counts as a
// speaker of its own.
test('a list says who speaks and who was invited, also in the summary and of recordings from before it could', async () => {
  const { db, queue, add } = setUpRecordings()
  const line = { start: 0, end: 1, text: 'Yes.' }
  add(ADA, {
    clientStagingId: 'a',
    segments: [
      { ...line, speaker: 'A' },
      { ...line, speaker: 'B' },
      { ...line, speaker: 'A', speakerOverride: 'Jonas Weber' },
    ],
    speakerNames: { A: 'Ewa Nowak', C: 'Nobody' },
    attendees: ['Ann Berg <ann@example.com>'],
  })
  saveLocalEnrichment(db, { stagingId: STAGING_ID, oneLinerSummary: 'Speaker A asks Speaker B.' })
  const people = { speakerNames: ['Ewa Nowak', 'Jonas Weber'], attendeeNames: ['Ann Berg <ann@example.com>'] }
  expect(await queue.listAllForUser()).toMatchObject({
    rows: [{ ...people, oneLinerSummary: 'Ewa Nowak asks Speaker B.' }],
  })
  // The stored summary keeps its speaker letters, since the new name appears in it without the
  // summary being saved again.
  await queue.setSpeakerName(STAGING_ID, 'B', 'Mara')
  expect(await queue.listAllForUser()).toMatchObject({
    rows: [{ speakerNames: ['Ewa Nowak', 'Mara', 'Jonas Weber'], oneLinerSummary: 'Ewa Nowak asks Mara.' }],
  })

  // No list waits for them, and a damaged file does not cost its recording the title.
  const { jsonPath } = add(ADA, { clientStagingId: 'b', title: 'Budget' })
  await queue.listAllForUser()
  writeFileSync(jsonPath, '{')
  // The row of 'b' is given the version of the damaged file, so it counts as up to date and its
  // stored title is used. Clearing the two columns makes both rows look like those from before
  // names were stored.
  const damaged = await readFileVersion(jsonPath)
  execute(db, 'UPDATE local_recording_titles SET attendees = NULL, speaker_names = NULL')
  execute(db, "UPDATE local_recording_titles SET file_version = ? WHERE staging_id = 'b'", damaged)
  const list = async () => {
    const reply = await queue.listAllForUser()
    return reply.ok ? reply.rows.map(({ title, attendeeNames }) => [title, ...attendeeNames]) : []
  }
  // The first list answers at once with the titles and no attendees; the polls below wait until
  // the background work has filled them in.
  expect(await list()).toEqual([['Budget'], [null]])
  await expect.poll(list).toEqual([['Budget'], [null, ...people.attendeeNames]])
  const unread = 'SELECT count(*) FROM local_recording_titles WHERE speaker_names IS NULL'
  // This includes the row of the damaged file. Were it left at NULL, it would still count as
  // unread and its file would be tried again.
  await expect.poll(() => selectValue(db, unread)).toBe(0)
  expect(await list()).toEqual([['Budget'], [null, ...people.attendeeNames]])
})

// Only the notes are saved here, no meeting is created. Saving them has to create it, with the
// title found in the staging file.
test("notes beside a recording get a meeting under that recording's title", async () => {
  const { db } = setUpRecordings()
  await writeStagingFile({ clientStagingId: STAGING_ID, segments: [], title: 'Team call' })
  saveMeetingNotes(db, 'local-staging:a', { rawContent: 'typed' })
  expect(getMeetingSession(db, 'local-staging:a')).toMatchObject({ title: 'Team call' })
})

// The user changes between the call and its answer, while files may still be being read. The user
// must be compared again after the wait, or BEN would receive the rows of ADA.
test('a list that was asked for one user is not returned to the next', async () => {
  const { queue, add } = setUpRecordings()
  add(ADA, { clientStagingId: 'a' })
  const asked = queue.listAllForUser()
  setCurrentUserId(BEN)
  expect(await asked).toMatchObject({ ok: false, code: 'NO_USER' })
})

// Each of the others drops out for its own reason: 'saved' has a sync row, though it is BEN's,
// 'synced' has a local audio path under a cloud transcript, 'his' waits in BEN's save queue, and
// 'cloud-meeting' has no local id.
test("a meeting is stranded when it was neither saved nor synced, and is nobody else's", async () => {
  const { db, queue } = setUpRecordings()
  for (const id of ['lost', 'saved', 'synced', 'his']) ensureMeetingSessionExists(db, `local-staging:${id}`)
  ensureMeetingSessionExists(db, 'cloud-meeting')
  addSyncRow(db, BEN, 'saved')
  upsertLocalAudioPath(db, BEN, 't', '/staging/synced.wav')
  insertSaveQueueItem(db, BEN, { id: 'm', transcript_id: 'local-staging:his' })
  expect(await queue.listStrandedStaging()).toMatchObject({
    rows: [{ client_staging_id: 'lost', title: 'Local recording' }],
  })
  setCurrentUserId(null)
  expect(await queue.listStrandedStaging()).toMatchObject({ code: 'NO_USER' })
})

// None of the three has a sync row, so ownership has to come from the file. The one of 'a' names
// no user and opens for ADA, the one of 'his' names BEN and does not, and 'bare' has no file and
// opens empty.
test('a stranded meeting opens with what was saved of it, and can be deleted', async () => {
  const { db, queue } = setUpRecordings()
  for (const id of ['a', 'bare', 'his']) saveMeetingNotes(db, `local-staging:${id}`, { rawContent: 'typed' })
  const segments = [{ start: 0, end: 1, text: 'Saved.' }]
  const path = await writeStagingFile({ clientStagingId: STAGING_ID, segments })
  await writeStagingFile({ clientStagingId: asStagingId('his'), userId: BEN, segments })
  expect(await queue.readStagingJson(STAGING_ID)).toMatchObject({ ok: true, segments })
  expect(await queue.readStagingJson(asStagingId('bare'))).toMatchObject({ title: 'Local recording', segments: [] })
  expect(await queue.readStagingJson(asStagingId('his'))).toMatchObject({ code: 'NOT_FOUND' })
  expect(await queue.deleteLocalRow(asStagingId('his'))).toMatchObject({ code: 'NOT_FOUND' })
  // Deletion has to take the meeting along with the file. A meeting left behind without a sync row
  // would be listed as stranded.
  expect(await queue.deleteLocalRow(STAGING_ID)).toMatchObject({ ok: true, filesDeleted: 1 })
  expect([existsSync(path), getMeetingSession(db, 'local-staging:a')]).toEqual([false, null])
})

// Guessed speaker names count only while the row is 'enriching'. Once it is ready for sync, the
// reader leaves them out and reports nothing pending, although the file still holds both.
test('a recording is read with its action items, and without guessed names once nobody works on them', async () => {
  const { db, queue, add } = setUpRecordings()
  const guessed = { speakersPending: true, speakerNames: { A: 'Ben' } }
  const { jsonPath } = add(ADA, { clientStagingId: 'a', ...guessed }, { initial_state: 'enriching' })
  // The label 3 is no text and is dropped on reading, and the action item gets its key from its
  // position, 'local-0'.
  saveLocalEnrichment(db, { stagingId: STAGING_ID, parsedActionItems: [{ action: 'Call' }], topicLabels: ['Price', 3] })
  expect(await queue.readStagingJson(STAGING_ID)).toMatchObject({
    ok: true,
    ...guessed,
    actionItems: [{ key: 'local-0' }],
    topicLabels: ['Price'],
  })
  markReadyForSync(db, ADA, STAGING_ID)
  expect(await queue.readStagingJson(STAGING_ID)).toEqual(
    expect.objectContaining({ speakersPending: false, speakerNames: {} }),
  )

  // This is valid JSON of the wrong shape, which is a failed read. Only a file that is gone gives
  // NOT_FOUND.
  writeFileSync(jsonPath, '{"segments": 3}')
  expect(await queue.readStagingJson(STAGING_ID)).toMatchObject({ code: 'READ_FAILED' })
  rmSync(jsonPath)
  expect(await queue.readStagingJson(STAGING_ID)).toMatchObject({ code: 'NOT_FOUND' })
})

// No enrichment row is saved here, so the only source is `aiSummary` in the file. Its text is
// split at the headings: the action items become objects, with the bold part before the colon as
// the owner, and the summary ends before their heading.
test('a summary whose row was lost is read from the file, part by part', async () => {
  const { queue, add } = setUpRecordings()
  const content = '# Summary\n- Larch it is.\n\n# Action Items\n- **Eve:** Order larch'
  add(ADA, { clientStagingId: STAGING_ID, aiSummary: { content, model: 'llm', generated_at: 1 } })
  const detail = await queue.readStagingJson(STAGING_ID)
  expect(detail).toMatchObject({ actionItems: [{ action: 'Order larch', owner: 'Eve' }] })
  expect(detail).toMatchObject({ summaryMarkdown: expect.stringMatching(/^# Summary\s+- Larch it is\.$/) })
})

test('a recording without a summary says why the last attempt failed', async () => {
  const { db, queue, add } = setUpRecordings()
  add(ADA, { clientStagingId: STAGING_ID })
  const payload = { llmModelId: 'llm', op: 'complete', clientStagingId: STAGING_ID } as const
  insertLlmJob(db, { id: 'job', userId: ADA, source: 'auto-enrich', payload })
  setJobStatus(db, 'job', 'failed', { errorText: 'empty_output' })
  expect(await queue.readStagingJson(STAGING_ID)).toMatchObject({ summaryFailure: 'empty_output' })
  // The failed job is still in the queue table, but a summary that exists outweighs it.
  saveLocalEnrichment(db, { stagingId: STAGING_ID, summaryMarkdown: 'Larch.' })
  expect(await queue.readStagingJson(STAGING_ID)).toMatchObject({ summaryFailure: null })
})

// 'his' is the real id of BEN's recording. '%' and 'h_s' would match it if an id ever reached an
// SQL LIKE as a pattern, and '../his' would lead to another folder if it were joined to a path
// unchecked.
test.each(['his', '%', 'h_s', '../his'])('with the id %j, nothing of another user is read or changed', async (text) => {
  const { db, desktop, shell, page, userDataDir } = setUpStoredData()
  const { queue, enrichment } = desktop.offline
  const { jsonPath } = addLocalRecording(db, userDataDir, BEN, { clientStagingId: 'his' }, { sync_scope: 'local' })
  saveLocalEnrichment(db, { stagingId: asStagingId('his'), parsedActionItems: [{ action: 'Call' }] })
  // In the trash, the recording is also something that restoring and deleting forever could act
  // on.
  markLocalRowTrashed(db, BEN, asStagingId('his'))
  await changeStagingFile(jsonPath, asStagingId('his'), (file) => ({ ...file, title: 'Secret' }))
  // Taken after the fixture's own last change, so that any difference at the end comes from the
  // calls below.
  const before = readFileSync(jsonPath, 'utf8')

  const id = asStagingId(text)
  const line = { start: 0, text: 'Hello there.' }
  const lines = { from: 0, through: 0, check: { first: line, last: line } }
  const replies = await Promise.all([
    queue.readStagingJson(id),
    queue.getAudioPath(id),
    queue.renameLocalRow(id, 'Mine'),
    queue.setSpeakerName(id, 'A', 'Ada'),
    queue.setSegmentSpeaker({ clientStagingId: id, ...lines, change: { kind: 'name', name: 'Ada' } }),
    queue.setLocalActionItem({ clientStagingId: id, key: 'local-0', action: 'Call', done: true }),
    queue.trashLocalRow(id),
    queue.restoreLocalRow(id),
    queue.deleteLocalRowForever(id),
    queue.deleteLocalRow(id),
    enrichment.get(id),
  ])
  for (const reply of replies) expect(reply).toMatchObject({ code: 'NOT_FOUND' })
  expect([await queue.listLocalOnly(), await queue.listTrashedLocal()]).toEqual([[], { ok: true, rows: [] }])
  // Media is served by address and not through the bridge, so it needs a check of its own.
  expect((await shell.pages.fetch(mediaAddress({ kind: 'staging', stagingId: id }))).status).toBe(404)
  expect(page.pushed('offline:queue:transcript-changed')).toEqual([])
  expect(readFileSync(jsonPath, 'utf8')).toBe(before)
})

// The path in the row is data and may point anywhere. This file exists and has the right id, but
// lies beside the staging folder, so it is treated as missing. Deleting the recording still
// succeeds, with no file removed.
test('a path that leads out of the staging folder is neither read nor deleted', async () => {
  const { db, queue, userDataDir } = setUpRecordings()
  const outside = join(userDataDir, 'a.json')
  writeFileSync(outside, JSON.stringify({ clientStagingId: 'a', segments: [] }))
  addSyncRow(db, ADA, 'a', { staging_json_path: outside })
  expect(await queue.readStagingJson(STAGING_ID)).toMatchObject({ code: 'NOT_FOUND' })
  expect(await queue.renameLocalRow(STAGING_ID, 'New')).toMatchObject({ error: 'The recording file is missing' })
  expect(await queue.deleteLocalRow(STAGING_ID)).toMatchObject({ ok: true, filesDeleted: 0 })
  expect(existsSync(outside)).toBe(true)
})

// The title names a collection by a hash sign and its slug, in any case of letters. '#old' files
// nothing because that collection is deleted.
test('a recording is filed in the collections that its title names, until the person takes it out', async () => {
  const { desktop, recordings } = setUpStoredData()
  await desktop.cache.setProjects(ADA, [
    { id: 'nowak', slug: 'nowak-interiors' },
    { id: 'old', slug: 'old', deleted_at: '2026-01-01' },
  ])
  const filed = async () => {
    const reply = await desktop.localCollections.list()
    return reply.ok && reply.rows.map(({ project_id, client_staging_id }) => `${client_staging_id} in ${project_id}`)
  }
  const clientStagingId = STAGING_ID
  const stagingJsonPath = await writeStagingFile({ clientStagingId, title: 'Call #Nowak-Interiors #old', segments: [] })
  recordings.ledger.recordLocalTranscription({
    userId: ADA,
    clientStagingId,
    stagingJsonPath,
    durationSeconds: 1,
    language: 'en',
    sttModelId: 'whisper-small',
    cloudSyncOptedOut: true,
  })
  expect(await filed()).toEqual(['a in nowak'])

  // From here on the removal outweighs the title. Neither another change to the file nor a new
  // title with the same tag brings the recording back.
  await desktop.localCollections.remove('nowak', [clientStagingId])
  await changeStagingFile(stagingJsonPath, clientStagingId, (file) => ({ ...file, language: 'en' }))
  expect(await filed()).toEqual([])
  await desktop.offline.queue.renameLocalRow(clientStagingId, 'Call about #nowak-interiors')
  expect(await filed()).toEqual([])
  // A title without the tag ends the earlier match, so the tag in the next title counts as a new
  // wish and files the recording again.
  for (const title of ['Call', 'Call #nowak-interiors']) {
    await desktop.offline.queue.renameLocalRow(clientStagingId, title)
  }
  expect(await filed()).toEqual(['a in nowak'])
})

// 'design' matches by title, without regard to case or accents ('Réview' contains 'review').
// 'weekly' matches through the meeting: its calendar event belongs to the series 'series'. 'talks'
// has no rules yet and gets nothing.
test('what files recordings in the account files those that are only here too, and a new rule also the earlier ones', async () => {
  const { db, desktop, recordings } = setUpStoredData()
  const title = (value: string) => ({ kind: 'title_contains', value })
  const collections = [
    { id: 'design', rules: [title('review')] },
    { id: 'weekly', rules: [{ kind: 'calendar_series', value: 'series' }] },
    { id: 'talks', rules: [] as object[] },
  ]
  const filed = async () => {
    const reply = await desktop.localCollections.list()
    return reply.ok && reply.rows.map(({ project_id }) => project_id)
  }
  await desktop.cache.setProjects(ADA, collections)
  const event = { id: 'event', provider: 'google', externalId: 'event', title: 'Weekly', attendees: [] }
  cacheCalendarEvents(db, [{ ...event, startTime: Date.now(), endTime: Date.now(), seriesId: 'series' }])
  // The meeting has to exist before the transcription is recorded, because the rules are applied
  // at that moment and find the series through it.
  createMeetingSession(db, { id: STAGING_ID, title: '', detectionMethod: 'calendar', calendarEventId: 'event' })
  const stagingJsonPath = await writeStagingFile({ clientStagingId: STAGING_ID, title: 'Design Réview', segments: [] })
  recordings.ledger.recordLocalTranscription({
    userId: ADA,
    clientStagingId: STAGING_ID,
    stagingJsonPath,
    durationSeconds: 1,
    language: 'en',
    sttModelId: 'whisper-small',
  })
  expect(await filed()).toEqual(['design', 'weekly'])

  await desktop.localCollections.remove('design', [STAGING_ID])
  // Storing the collections with the added rule also applies it to recordings that are already
  // here: 'talks' gains this one by the word 'design', while 'design' itself stays without it.
  collections[2]?.rules.push(title('design'))
  await desktop.cache.setProjects(ADA, collections)
  expect(await filed()).toEqual(['weekly', 'talks'])
  // A rule that was stopped and is back files nothing that was taken out.
  for (const rules of [[], [title('review')]]) {
    await desktop.cache.setProjects(ADA, [{ id: 'design', rules }, ...collections.slice(1)])
  }
  expect(await filed()).toEqual(['weekly', 'talks'])

  await desktop.localCollections.remove('weekly', [STAGING_ID])
  // The new title still contains 'review' and the series is unchanged, so neither match is new and
  // both removals hold. 'talks' was never taken out and stays.
  await desktop.offline.queue.renameLocalRow(STAGING_ID, 'Design review of May')
  expect(await filed()).toEqual(['talks'])
})
