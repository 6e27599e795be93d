/*
 * Checks how a meeting that was cut short is brought back, from the backup files in the recordings
 * folder to the finished recording with its title, names and notes. Most tests act as the page
 * through the desktop bridge, while others call the recovery functions directly to choose the user
 * or the start time of the run. The link that carries them is the id wav1: the WAV name leads to
 * the meeting m1, whose backups are then applied to the recording of the job j1. The signed-in
 * user is shared state, so a test that switches to Ben has to switch back before it acts for Ada
 * again.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { cacheCalendarEvents } from '@main/database/cache/calendar-events'
import { upsertLocalAudioPath } from '@main/database/local/audio-paths'
import { listLocalCollectionMembers } from '@main/database/local/collection-members'
import { insertTranscribeJob, recordStagingIdOnJob, setJobStatus } from '@main/database/local/transcribe-queue'
import { getMeetingNotes, saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { createMeetingSession, getMeetingSession } from '@main/database/meetings/meeting-sessions'
import { execute } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { startNotifications } from '@main/notifications'
import { setRecordingState } from '@main/recording/state'
import { setCurrentUserId } from '@main/session'
import { buildSilenceWav } from '@node/speech/window-wav'
import { asStagingId } from '@shared/ids'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { speakerDisplayName } from '@shared/speakers/segment-speakers'
import { SECOND } from '@shared/time/durations'
import { ADA, BEN } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { describe, expect, onTestFinished, test } from 'vitest'
import { readRecordingAudioTiming, recordingSessionIdFromWavPath } from './find-meeting'
import { completeRecoveredRecording } from './finish'
import { readMeetingLiveState } from './live-state'
import { closeMeetingsOfEarlierRuns, startMeetingRecovery } from './start'
import { readLiveTurnsBackup } from './turns-backup'

const RECORDING = asStagingId('made')

/** Ada's meeting `m1`, whose WAV backup is `active-wav1.wav`. */
function setUp(title = 'Untitled Meeting') {
  // The data comes first because starting the recovery needs its recordings, and the bridge calls
  // in the tests are served by that start.
  const data = setUpStoredData()
  const recovery = startMeetingRecovery(data)
  // Without the stop, the listeners for user changes and interrupted recordings would still react
  // during later tests.
  onTestFinished(recovery.stop)
  const folder = join(data.userDataDir, 'recordings')
  const row = { id: 'm1', title, detectionMethod: 'manual', recordingSessionId: 'wav1', userId: ADA } as const
  return { ...data, recovery, folder, meeting: createMeetingSession(data.db, { ...row, attendees: ['Robin Hart'] }) }
}

test('the live state is merged, cleaned, and invisible to another user', async () => {
  const { desktop, page, folder } = setUp('Weekly sync')
  // Takes an unknown patch and calls the channel by name, so that malformed patches can be sent as
  // well.
  const save = (patch: unknown) => page.call('meeting:save-live-state', 'm1', patch)
  const read = () => readMeetingLiveState(folder, 'm1', ADA)
  // Reads the title through the recovery context, which falls back to the title in the meeting's
  // row when the live state has none.
  const title = async () => (await desktop.meeting.getRecoverContext('wav1'))?.title

  await save({
    title: ' Weekly  sync, week 12 ',
    speakerNames: { A: ' Robin ', B: ' ', C: 7, '': 'Nobody', D: 'x'.repeat(500) },
    autoNamedSpeakerLabels: { A: true, B: 'true' },
    collectionIds: ['client-x', 7],
    screenSessionId: 'screen-1',
  })
  // Neither field counts: '../x' is no usable id, so 'screen-1' stays, and the owner is the
  // signed-in user whatever the patch says.
  await save({ screenSessionId: '../x', userId: BEN })
  // A patch that is no object is taken as an empty one, so the stored values stay.
  await save('nonsense')
  // B is blank after trimming, C is no text and one label is empty, so those three names go, while
  // the 500 letters of D are cut to 120. The flag of B is the text 'true' and not the boolean, so
  // it goes too.
  expect(read()).toEqual({
    v: 1,
    userId: ADA,
    title: 'Weekly sync, week 12',
    speakerNames: { A: 'Robin', D: 'x'.repeat(120) },
    autoNamedSpeakerLabels: { A: true },
    collectionIds: ['client-x'],
    screenSessionId: 'screen-1',
    updatedAt: expect.any(Number),
  })
  expect(await title()).toBe('Weekly sync, week 12')

  // A blank title removes the stored one, so the row's 'Weekly sync' shows again. The empty map
  // replaces the whole map of names.
  await save({ title: ' ', speakerNames: {} })
  expect([await title(), read()?.speakerNames]).toEqual(['Weekly sync', {}])

  expect(readMeetingLiveState(folder, 'm1', BEN)).toBeNull()
  setCurrentUserId(BEN)
  expect(await title()).toBeUndefined()
  setCurrentUserId(null)
  // Signed out, even an empty patch is refused before anything is written.
  expect(await save({})).toEqual({ saved: false, error: 'No user signed in' })
})

test('the turns are found by the id of the WAV too, only by their owner, and take the live state with them', async () => {
  const { desktop, folder } = setUp()
  const { transcript, meeting } = desktop
  // The first turn has a number as its text and as its speaker, the second has a text as its
  // start, and the third is null.
  const turns = JSON.stringify([{ startMs: 0, endMs: 9, text: 7, speaker: 1 }, { startMs: '10', endMs: 20 }, null])
  await transcript.saveTurns('m1', turns)
  await meeting.saveLiveState('m1', {})
  // The page gets back exactly the text it saved, faulty turns included. The cleaning happens in
  // the reader checked next.
  expect(await transcript.loadTurns('wav1')).toBe(turns)
  // The wrong text becomes empty and the wrong speaker is left out, but the turn survives because
  // both its times are numbers. The other two turns lack usable times and are dropped.
  expect(readLiveTurnsBackup(folder, 'm1')).toEqual([{ startMs: 0, endMs: 9, text: '' }])

  setCurrentUserId(BEN)
  // For Ben the meeting's id is replaced by an invalid one, so loading gives null and discarding
  // deletes nothing.
  expect([await transcript.loadTurns('m1'), (await transcript.discardTurns('m1')).deleted]).toEqual([null, false])
  setCurrentUserId(ADA)

  // The two texts fail at different points: '{}' parses but is no array, while '[{"te' is not even
  // JSON. Both have to end as an empty list.
  for (const damaged of ['{}', '[{"te']) {
    await transcript.saveTurns('m1', damaged)
    expect(readLiveTurnsBackup(folder, 'm1')).toEqual([])
  }
  expect(await transcript.discardTurns('wav1')).toEqual({ deleted: true })
  expect(await transcript.saveTurns('../m1', '[]')).toEqual({ saved: false, error: 'Invalid session ID' })
  // An empty folder shows two things: discarding by the WAV's id took the live state along, and
  // the refused '../m1' wrote nothing.
  expect(readdirSync(folder)).toEqual([])
})

test('the backups of a saved or discarded meeting go, at the save or at the next start', async () => {
  const { desktop, folder, recovery } = setUp()
  const [saved, savedBeforeCrash] = [await desktop.meeting.start(), await desktop.meeting.start()]
  // The id 'discarded' has backups but no row in the database, which is the state the sweep takes
  // for a discarded meeting.
  for (const id of ['m1', saved.id, savedBeforeCrash.id, 'discarded']) {
    await desktop.transcript.saveTurns(id, '[]')
    await desktop.meeting.saveLiveState(id, {})
  }
  await desktop.saveQueue.insert({ id: saved.id })
  await desktop.saveQueue.update(saved.id, { transcript_id: 't1', media_id: 'a1' })
  // This transcript id names a recording that is only staged locally and has no row here, so m1
  // does not count as saved and must keep its backups.
  await desktop.saveQueue.insert({ id: 'm1', transcript_id: 'local-staging:not-written-yet' })
  // Once its queue row has both a transcript and a media id, the backups are gone without waiting
  // for the next start.
  expect(await desktop.transcript.loadTurns(saved.id)).toBeNull()

  await desktop.saveQueue.insert({ id: savedBeforeCrash.id, transcript_id: 't2', media_id: 'a2' })
  await recovery.afterStartUp()
  // The sweep leaves m1 alone. The meeting saved before the crash and the one without a row have
  // lost both files.
  expect(readdirSync(folder).sort()).toEqual(['live-state-m1.json', 'transcript-m1.json'])
})

test('a meeting ended at its Stop, or else with its sound', async () => {
  const { db, desktop, folder, meeting } = setUp()
  const { findEnd, stop } = desktop.meeting
  // A meeting that is still open has no end yet, and an unknown id gives the same null.
  expect([await findEnd('m1'), await findEnd('unknown')]).toEqual([null, null])
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'active-wav1.wav'), buildSilenceWav(7))
  // With the largest safe integer as the start of the run, a meeting made a moment ago counts as
  // one of an earlier run.
  closeMeetingsOfEarlierRuns(db, folder, ADA, Number.MAX_SAFE_INTEGER)
  // Nobody pressed Stop, so the end is worked out from the start plus the 7 seconds of sound in
  // the WAV.
  expect(await findEnd('m1')).toBe(meeting.started_at + 7 * SECOND)

  const stopped = await desktop.meeting.start()
  await stop(stopped.id)
  // A fixed value tells the stored end apart from one that was calculated.
  execute(db, 'UPDATE meeting_sessions SET ended_at = 9 WHERE id = ?', stopped.id)
  expect(await findEnd(stopped.id)).toBe(9)
  setCurrentUserId(BEN)
  expect(await findEnd(stopped.id)).toBeNull()
})

test.each([
  ['C:\\Users\\ada\\recordings\\active-oc1-0f6a2b.wav', 'oc1-0f6a2b'],
  ['/data/completed-abc.wav', 'abc'],
  ['/data/recording.webm', null],
])('%s belongs to the session %s', (path, id) => {
  // The id is what stands between 'active-' or 'completed-' and '.wav', after either kind of path
  // separator. Other file names give null.
  expect(recordingSessionIdFromWavPath(path)).toBe(id)
})

describe('a meeting that ended without a Stop', () => {
  function setUpWithSound() {
    const data = setUp()
    startNotifications()
    mkdirSync(data.folder, { recursive: true })
    // A thousand zero bytes are no valid WAV, but they are enough for the file to count as having
    // sound.
    writeFileSync(join(data.folder, 'active-wav1.wav'), new Uint8Array(1000))
    return data
  }

  test('in an earlier run is closed and announced once, to its owner', async () => {
    const { db, folder, shell, meeting } = setUpWithSound()
    // The run starts at the very moment the meeting was created, so the meeting is not older than
    // the run and has to stay open.
    closeMeetingsOfEarlierRuns(db, folder, ADA, meeting.created_at)
    // The start time would include the meeting now, but Ben does not own it.
    closeMeetingsOfEarlierRuns(db, folder, BEN, Number.MAX_SAFE_INTEGER)
    expect(getMeetingSession(db, 'm1')?.status).toBe('recording')
    closeMeetingsOfEarlierRuns(db, folder, ADA, Number.MAX_SAFE_INTEGER)
    // The first call has set the status to failed, so this one finds no open meeting and must not
    // announce it again. The list expected below has exactly one notice.
    closeMeetingsOfEarlierRuns(db, folder, ADA, Number.MAX_SAFE_INTEGER)
    await expect.poll(() => shell.notifications.shown).toMatchObject([{ title: 'A meeting was interrupted' }])
    expect(getMeetingSession(db, 'm1')?.status).toBe('failed')
  })

  test('before there was any sound leaves its notes to the next one', async () => {
    const { db, desktop, folder } = setUp()
    // Closing a meeting hands its notes on only when the scope is local, so the row is changed
    // before the close.
    execute(db, "UPDATE meeting_sessions SET processing_scope = 'local'")
    mkdirSync(folder, { recursive: true })
    // Zero seconds of silence give a WAV file without any sound, in contrast to the bytes written
    // in setUpWithSound.
    writeFileSync(join(folder, 'active-wav1.wav'), buildSilenceWav(0))
    await desktop.notes.save('m1', 'Larch')
    closeMeetingsOfEarlierRuns(db, folder, ADA, Number.MAX_SAFE_INTEGER)
    expect(await desktop.meeting.findUnstarted()).toMatchObject({ id: 'm1', notes: 'Larch' })
  })

  test('with its window is announced at once', async () => {
    const { shell } = setUpWithSound()
    const window = shell.openWindow()
    // The recording is tied to this window's page, so destroying the window counts as an
    // interruption. The closing runs in the background, hence the polling below.
    setRecordingState({ kind: 'meeting', meetingSessionId: 'm1' }, window.page)
    window.destroy()
    await expect.poll(() => shell.notifications.shown).toHaveLength(1)
  })
})

describe('finishing a recovered meeting', () => {
  // Transcript lines count in seconds, while the live turns of the next helper count in
  // milliseconds.
  const line = (start: number, speaker: string): TranscriptSegment => ({ start, end: start + 4, speaker, text: 'Hi.' })
  // Each turn lasts 4.5 seconds against the 4 of a line, so the times overlap without being equal:
  // turn(5) covers 5000 to 9500 ms, and line(5) covers 5 to 9 s.
  const turn = (start: number, more: object) => ({ startMs: start * 1000, endMs: start * 1000 + 4500, ...more })

  function setUpJob(segments: TranscriptSegment[] = [line(0, 'UNKNOWN')]) {
    const data = setUp()
    const { db, folder, userDataDir } = data
    const { jsonPath } = addLocalRecording(db, userDataDir, ADA, { clientStagingId: RECORDING, segments })
    const job = { job_id: 'j1', user_id: ADA, opts: '{}', source_panel: 'screen-recording', display_name: '' } as const
    // The path ties the job to its meeting: active-wav1.wav gives the session wav1, and that
    // belongs to m1.
    insertTranscribeJob(db, { ...job, audio_path: join(folder, 'active-wav1.wav') })
    recordStagingIdOnJob(db, 'j1', RECORDING)
    // Completing the job is left to the test, which first has to store its backups or wants to see
    // the answer for an unfinished job.
    return { ...data, jsonPath, complete: () => setJobStatus(db, 'j1', 'completed') }
  }

  // Live label A is named Robin, and its turn matches the first line, whose speaker the transcript
  // calls Speaker B, so Robin goes there by time and not by label. Live label B has no name, so
  // the second line keeps Speaker A. Kim was typed for one turn and goes to the third line alone,
  // although Speaker A says the second line too. That makes two names applied in both cases.
  test.each([
    { found: ['Speaker B', 'Speaker A', 'Speaker A'], shown: ['Robin', 'Speaker A', 'Kim'] },
    { found: ['UNKNOWN', 'UNKNOWN', 'UNKNOWN'], shown: ['Robin', null, 'Kim'] },
  ])('carries title, guests, names and notes to a recording with the speakers $found', async ({ found, shown }) => {
    const { db, desktop, folder, jsonPath, complete, meeting } = setUpJob(found.map((each, at) => line(at * 5, each)))
    const turns = [turn(0, { speaker: 'A' }), turn(5, { speaker: 'B' }), turn(10, { speakerOverride: 'Kim' })]
    await desktop.transcript.saveTurns('m1', JSON.stringify(turns))
    await desktop.meeting.saveLiveState('m1', { title: 'Budget', speakerNames: { A: 'Robin' }, screenSessionId: 's1' })
    saveMeetingNotes(db, 'm1', { rawContent: 'Ask Robin', lineTimesJson: '[1]' })
    complete()

    expect(await desktop.meeting.finishRecover('j1')).toEqual({
      ok: true,
      clientStagingId: RECORDING,
      hasAudio: true,
      meetingSessionId: 'm1',
      screenSessionId: 's1',
      namesApplied: 2,
    })
    // The notes move from the meeting's id to the key 'local:' followed by the recording's staging
    // id.
    expect(getMeetingNotes(db, 'local:made')).toMatchObject({ raw_content: 'Ask Robin', line_times_json: '[1]' })
    // Finishing twice has to be harmless: the second call must not put the meeting's old notes
    // over what was typed since.
    saveMeetingNotes(db, 'local:made', { rawContent: 'Typed later' })
    await desktop.meeting.finishRecover('j1')

    const file = JSON.parse(readFileSync(jsonPath, 'utf8'))
    expect(file).toMatchObject({ title: 'Budget', surface: 'meeting-live', attendees: ['Robin Hart'] })
    expect(getSyncRowByStagingId(db, ADA, RECORDING)?.surface).toBe('meeting-live')
    expect(file.segments.map((each: TranscriptSegment) => speakerDisplayName(each, file.speakerNames))).toEqual(shown)
    expect(getMeetingNotes(db, 'local:made')?.raw_content).toBe('Typed later')
    expect(getMeetingSession(db, 'm1')).toMatchObject({ status: 'completed', transcript_id: 'local-staging:made' })
    // Both the turns and the live state are removed once the recording carries their content.
    expect(readdirSync(folder)).toEqual([])
    // Ben gets the same answer as for a recording without a meeting, so he learns nothing about
    // Ada's.
    expect([ADA, BEN].map((user) => readRecordingAudioTiming(db, user, RECORDING))).toEqual([
      { audioStartedAtMs: meeting.started_at, audioCutByCrash: true },
      { audioStartedAtMs: null, audioCutByCrash: false },
    ])
  })

  test('files the recording once where the meeting belongs: in the collections that were picked, and in that of its series', async () => {
    const { db, desktop, complete } = setUpJob()
    // Both collections have a rule for a calendar series, but only 'weekly' names the series of
    // the event that is linked to the meeting below.
    await desktop.cache.setProjects(ADA, [
      { id: 'weekly', rules: [{ kind: 'calendar_series', value: 'series' }] },
      { id: 'other', rules: [{ kind: 'calendar_series', value: 'other' }] },
    ])
    const event = { id: 'event', provider: 'google', externalId: 'event', title: 'Weekly', attendees: [] }
    cacheCalendarEvents(db, [{ ...event, startTime: Date.now(), endTime: Date.now(), seriesId: 'series' }])
    execute(db, "UPDATE meeting_sessions SET calendar_event_id = 'event'")
    await desktop.meeting.saveLiveState('m1', { collectionIds: ['client-x'] })
    complete()
    await completeRecoveredRecording(ADA, 'j1')
    const filed = () => listLocalCollectionMembers(db, ADA).map(({ project_id }) => project_id)
    expect(filed()).toEqual(['client-x', 'weekly'])

    // The person takes the recording out of a collection. The second finish must not file it there
    // again, although 'client-x' was picked during the meeting.
    await desktop.localCollections.remove('client-x', [RECORDING])
    await desktop.meeting.finishRecover('j1')
    expect(filed()).toEqual(['weekly'])
  })

  test('a word that the person had corrected is not misheard again, and may be changed again', async () => {
    const words = ['Mister', 'Dashwood', 'is', 'here.'].map((text, at) => ({ text, start: at, end: at + 1 }))
    const { desktop, jsonPath, complete } = setUpJob([{ ...line(0, 'A'), text: 'Mister Dashwood is here.', words }])
    // What was recognized live, before the correction. Together with the corrected text it shows
    // which word was changed: Dashwood to Ashwood.
    const recognizedText = 'Mister Dashwood is'
    const corrected = turn(0, { text: 'Mister Ashwood is', recognizedText })
    await desktop.transcript.saveTurns('m1', JSON.stringify([corrected]))
    complete()
    await completeRecoveredRecording(ADA, 'j1')
    const file = JSON.parse(readFileSync(jsonPath, 'utf8'))
    // The correction covers three words, so 'here.' stays as transcribed. The segment also loses
    // its word timings.
    expect(file.segments).toEqual([{ ...line(0, 'A'), text: 'Mister Ashwood is here.' }])

    // The person changes the word back by hand. Another finish must leave that alone and not apply
    // the live correction a second time.
    const changed = [{ ...file.segments[0], text: 'Mister Dashwood is here.' }]
    writeFileSync(jsonPath, JSON.stringify({ ...file, segments: changed }))
    await desktop.meeting.finishRecover('j1')
    expect(JSON.parse(readFileSync(jsonPath, 'utf8')).segments).toEqual(changed)
  })

  test('a name that was typed while its line was still being spoken goes to that line', async () => {
    const said = ['Good morning.', 'The conference will begin.', 'The end.']
    const { desktop, jsonPath, complete } = setUpJob(said.map((text, at) => ({ ...line(at * 5, 'A'), text })))
    // As it is heard live, a line begins in the pause before it.
    const heard = { text: 'The confer', startMs: 4100, endMs: 4400, speakerOverride: 'Robin' }
    await desktop.transcript.saveTurns('m1', JSON.stringify([turn(0, { text: 'Good morning.' }), heard]))
    complete()
    await desktop.meeting.finishRecover('j1')
    const { segments } = JSON.parse(readFileSync(jsonPath, 'utf8'))
    expect(segments.map(({ speakerOverride = null }) => speakerOverride)).toEqual([null, 'Robin', null])
  })

  test.each([
    ['a WAV backup', 'completed-alone.wav', 'live-record', 5000],
    ["a file of the person's", '../Music/completed-alone.wav', 'pick-file', expect.any(Number)],
  ])('lists the recording of %s without a meeting as what it is', async (_, name, surface, created_at) => {
    const { db, folder } = setUpJob()
    const path = join(folder, name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, '')
    // The times are given in seconds, so 5 becomes the created_at of 5000 ms expected for the WAV
    // backup.
    utimesSync(path, 5, 5)
    execute(db, 'UPDATE offline_transcribe_queue SET audio_path = ?', path)
    // Both cases start as 'pick-file', so 'live-record' can only come from the completion
    // recognizing a backup in the recordings folder.
    execute(db, "UPDATE offline_pending_sync SET surface = 'pick-file'")
    await completeRecoveredRecording(ADA, 'j1')
    expect(getSyncRowByStagingId(db, ADA, RECORDING)).toMatchObject({ surface, created_at })
  })

  test.each(['here', 'in the cloud'])(
    'gives its sound to a recording %s that a full disk left without',
    async (place) => {
      const { db, desktop, folder, userDataDir, complete } = setUpJob()
      const { finishRecover, getRecoverContext, saveLiveState } = desktop.meeting
      const sound = join(userDataDir, 'offline-staging', `${RECORDING}.wav`)
      await saveLiveState('m1', { title: 'Budget' })
      saveMeetingNotes(db, 'm1', { rawContent: 'Ask Robin' })
      complete()
      rmSync(sound)
      execute(db, 'UPDATE offline_pending_sync SET staging_audio_path = NULL')
      // For a recording in the cloud the pending row is gone, and what is left is a stored local
      // path to a file that no longer exists.
      if (place === 'in the cloud') {
        upsertLocalAudioPath(db, ADA, 't1', sound)
        execute(db, 'DELETE FROM offline_pending_sync')
      }
      // A backup that cannot be read stands for a disk without room.
      expect(await finishRecover('j1')).toMatchObject({ ok: true, hasAudio: false })
      // The title still comes from the live state, so the backups are kept for as long as the
      // sound is missing.
      expect(await getRecoverContext('wav1')).toMatchObject({ title: 'Budget' })

      // Emptied on purpose: the retry must not take empty notes for notes that were never copied
      // and fill them again.
      saveMeetingNotes(db, 'local:made', { rawContent: '' })
      writeFileSync(join(folder, 'active-wav1.wav'), 'All of it')
      expect(await finishRecover('j1')).toMatchObject({ ok: true, clientStagingId: RECORDING, hasAudio: true })
      // The sound was copied and not moved, as the WAV backup is still there. The live state went
      // once the recording had its sound.
      expect([readFileSync(sound, 'utf8'), readdirSync(folder)]).toEqual(['All of it', ['active-wav1.wav']])
      expect(getMeetingNotes(db, 'local:made')?.raw_content).toBe('')
    },
  )

  test('leaves a recording without its sound in the Trash', async () => {
    const { db, desktop, userDataDir, complete } = setUpJob()
    complete()
    rmSync(join(userDataDir, 'offline-staging', `${RECORDING}.wav`))
    // The missing sound alone would not stop the finish, as the cases above show. In the Trash the
    // recording is answered with NOT_READY.
    execute(db, 'UPDATE offline_pending_sync SET trashed_at = 1')
    expect(await desktop.meeting.finishRecover('j1')).toMatchObject({ code: 'NOT_READY' })
  })

  test('knows the recording once it is in the cloud, and whether its sound is still here', async () => {
    const { db, desktop, userDataDir, complete } = setUpJob()
    complete()
    const wav = join(userDataDir, 'offline-staging', `${RECORDING}.wav`)
    upsertLocalAudioPath(db, ADA, 't1', wav)
    execute(db, 'DELETE FROM offline_pending_sync')
    const finish = () => desktop.meeting.finishRecover('j1')
    expect(await finish()).toMatchObject({ ok: true, meetingSessionId: 'm1', hasAudio: true })
    rmSync(wav)
    // The stored path has not changed since the call before, so hasAudio follows the file on disk
    // and not the row.
    expect(await finish()).toMatchObject({ ok: true, hasAudio: false })
  })

  test('says why it cannot, and still copies the notes when the transcript is damaged', async () => {
    const { db, desktop, jsonPath, complete } = setUpJob()
    const finish = desktop.meeting.finishRecover
    // An empty job id is refused as input, while j1 exists but has not completed yet.
    expect([await finish(''), await finish('j1')]).toMatchObject([{ code: 'INVALID_INPUT' }, { code: 'NOT_READY' }])
    complete()
    setCurrentUserId(BEN)
    // Another user's job is answered as if it did not exist.
    expect(await finish('j1')).toMatchObject({ code: 'NOT_FOUND' })

    setCurrentUserId(ADA)
    saveMeetingNotes(db, 'm1', { rawContent: 'Ask Robin' })
    // Damages the transcript file, so the names cannot be applied. The finish still succeeds,
    // reports the problem in namesError and copies the notes.
    writeFileSync(jsonPath, '{')
    expect(await finish('j1')).toMatchObject({ ok: true, namesApplied: 0, namesError: expect.any(String) })
    expect(getMeetingNotes(db, 'local:made')?.raw_content).toBe('Ask Robin')
  })
})
