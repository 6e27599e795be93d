/*
 * Puts stored recordings through a redo of their speakers, transcript or summary, and through
 * Undo. Most of the tests that redo a meeting ask for it through the desktop calls, follow the
 * pushed events to the end, and compare the transcript file and the database with what they held
 * before. The tables at the end test the carrying of names and letters alone, on transcripts
 * written as strings of letters.
 */
import { copyFileSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { offlineRedo, type RedoEvent } from '@bridge/namespaces/offline/redo'
import { getLocalEnrichment, saveLocalEnrichment } from '@main/database/local/enrichment'
import { listLocalTranslations, upsertLocalTranslation } from '@main/database/local/translations'
import { getMeetingNotes, saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { upsertModelState } from '@main/database/models/model-states'
import { execute } from '@main/database/statements'
import { storeSummaryChoice } from '@main/offline/enrich/notes/inputs'
import { keepReplacedSummary } from '@main/offline/recordings/redo-backup'
import { changeStagingFile } from '@main/offline/recordings/staging-file'
import { asStagingId } from '@shared/ids'
import { localStagingIdOf } from '@shared/recordings/ids'
import { replaceInLines } from '@shared/recordings/replace-words'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { carrySpeakerNames, findMovedLetters } from '@shared/speakers/carry-names'
import { nameSpeakersInText, type SpeakerNames } from '@shared/speakers/names'
import { ADA } from '@test/fixtures/database'
import { speech, testModels } from '@test/fixtures/engines'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { READY_MODELS, type ReadyFiles } from '@test/fixtures/ready-models'
import { setUpTranscriptionJobs } from '@test/fixtures/transcription-jobs'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test } from 'vitest'
import { startRedo } from './start'

const ID = asStagingId('talk')
/**
 * What is truly said in the sample, and by whom. It builds the stored transcript and is also the
 * measure for the new one.
 */
const { segments: SPOKEN, duration } = speech.meeting.truth
/**
 * A Set keeps the order of insertion, so index 0 is the first voice to speak.
 */
const VOICES = [...new Set(SPOKEN.map(({ speaker }) => speaker))]

/** Labels that the diarizer will give to other voices, since it counts them in the order in which they speak. */
const labelOf = (voice: string) => `Speaker ${'CAB'.charAt(VOICES.indexOf(voice))}`
/**
 * Together with labelOf, the first voice is stored as Speaker C and named Person 0, the second as
 * Speaker A and Person 1, the third as Speaker B and Person 2.
 */
const nameOf = (voice: string) => `Person ${VOICES.indexOf(voice)}`

/**
 * Stores a meeting with its sound and starts the redo service on it. `files` changes which models
 * are ready, and `transcript` is spread last, so it overrides any part of the stored recording.
 */
function setUpMeeting(files: ReadyFiles = {}, transcript: Partial<StagingTranscript> = {}) {
  const stored = setUpTranscriptionJobs(files)
  const { db, userDataDir, areas, desktop, page } = stored
  // Starts the service now and hands its stop function to the end of the test.
  onTestFinished(startRedo(areas))
  const segments = SPOKEN.map(({ start, end, text, speaker }) => ({ start, end, text, speaker: labelOf(speaker) }))
  // Names are kept under the letter alone, as in { C: 'Person 0' }, while the lines carry the
  // whole label.
  const speakerNames = Object.fromEntries(VOICES.map((voice) => [labelOf(voice).slice(-1), nameOf(voice)]))
  const { jsonPath, audioPath } = addLocalRecording(db, userDataDir, ADA, {
    ...{ clientStagingId: ID, title: 'Budget', durationSeconds: duration, segments, speakerNames },
    ...transcript,
  })
  // Has to follow addLocalRecording, which says where the sound belongs.
  copyFileSync(speech.meeting.path, audioPath)
  const events = () => page.pushed(offlineRedo.onChanged.channel).map(([event]) => event as RedoEvent)
  return {
    ...stored,
    redo: desktop.offline.redo,
    audioPath,
    jsonPath,
    states: () => events().map(({ kind, state }) => `${kind} ${state}`),
    // Finds the first ending among all events so far, so in a test with two redos it would return
    // the earlier one again.
    ending: () =>
      waitUntil(
        'the end of the redo',
        () => events().find(({ state }) => state === 'done' || state === 'failed'),
        100_000,
      ),
    // Read from disk at each call, so a result taken earlier stays as a picture of that moment.
    read: (): StagingTranscript => JSON.parse(readFileSync(jsonPath, 'utf8')),
  }
}

test('speakers are found again, their names follow them, and Undo brings the old labels back to the present words', async () => {
  const voiceAutoNamed = VOICES.map((voice) => ({ label: labelOf(voice), name: nameOf(voice), kind: 'voice' as const }))
  const { redo, read, states, ending, jsonPath, db, desktop } = setUpMeeting({}, { voiceAutoNamed })
  const before = read()
  // The summary holds bare labels, "Speaker C,Speaker A,Speaker B", so it would name the wrong
  // people if only the lines were relabelled.
  saveLocalEnrichment(db, { stagingId: ID, summaryMarkdown: VOICES.map(labelOf).join(), generatedAt: 1 })
  // Reads the summary the way the app does and puts in the names. A failed reply gives false,
  // which matches no expected text.
  const whoIsInSummary = async () => {
    const reply = await desktop.offline.queue.readStagingJson(ID)
    return reply.ok && nameSpeakersInText(reply.summaryMarkdown, reply.speakerNames ?? {})
  }
  expect(await redo.speakers({ clientStagingId: ID, numSpeakers: 3 })).toEqual({ ok: true })
  // The first redo is already accepted but not finished, so a second is refused instead of queued.
  expect(await redo.speakers({ clientStagingId: ID })).toMatchObject({ code: 'BUSY' })
  expect(await redo.status(ID)).toMatchObject({ running: 'speakers', undo: null })
  expect(await ending()).toEqual({ clientStagingId: ID, kind: 'speakers', state: 'done' })
  expect(states()).toEqual(['speakers queued', 'speakers running', 'speakers done'])

  const after = read()
  // Without a change of labels, the checks of names below would prove nothing.
  expect(after.segments.map(({ speaker }) => speaker)).not.toEqual(before.segments.map(({ speaker }) => speaker))
  const shownName = (line: (typeof after.segments)[0]) => after.speakerNames?.[line.speaker?.slice(-1) ?? '']
  expect(after.segments.map(shownName)).toEqual(SPOKEN.map(({ speaker }) => nameOf(speaker)))
  expect(await whoIsInSummary()).toBe(VOICES.map(nameOf).join())
  // The record of names that came from known voices has to move to the new letters too, or it
  // would disagree with the names shown.
  const byVoice = after.voiceAutoNamed?.map(({ label, name }) => [label.slice(-1), name])
  expect(Object.fromEntries(byVoice ?? [])).toEqual(after.speakerNames)

  expect(await redo.status(ID)).toMatchObject({ running: null, undo: { kind: 'speakers' }, inCloud: false })
  // An edit of the words between the redo and Undo. Applied to the old transcript, it gives what
  // Undo should leave: the old labels with the new words.
  const correct = (file: StagingTranscript) => {
    return {
      ...file,
      segments: replaceInLines(file.segments, { find: 'the budget', replace: 'our budget plan' }).lines,
    }
  }
  await changeStagingFile(jsonPath, ID, correct)
  expect(await redo.undo(ID)).toEqual({ ok: true, kind: 'speakers' })
  expect(read()).toEqual(correct(before))
  expect(await whoIsInSummary()).toBe(VOICES.map(nameOf).join())
  // Shows that the edit did change a line; otherwise the comparison above would also pass for an
  // Undo that lost it.
  expect(read()).not.toEqual(before)
  // Undo is used up after one call.
  expect(await redo.undo(ID)).toMatchObject({ code: 'NOTHING' })
})

test('a transcript is made again once the meeting has ended, and what came of the old one goes until Undo', async () => {
  // One line with a named speaker, so that the new transcript can't be mistaken for it.
  const old = {
    segments: [{ start: 0, end: 50, text: 'Blah blah.', speaker: 'Speaker A' }],
    speakerNames: { A: 'Anna' },
  }
  const { redo, read, db, areas, states, ending, desktop } = setUpMeeting({ embedding: null }, old)
  upsertLocalTranslation(db, ADA, { recordingId: ID, language: 'de', translatedText: 'Bla.', now: 1 })
  const translations = listLocalTranslations(db, ADA, [ID])
  const before = read()
  // Stands for a meeting that is still being transcribed. The redo is accepted but stays queued
  // meanwhile.
  areas.activity.beginLocalTranscription({ live: true })
  expect(await redo.transcript({ clientStagingId: ID, language: 'en_uk', accurate: true })).toEqual({ ok: true })
  const { jobs } = await desktop.offline.localWork.snapshot()
  expect(jobs).toMatchObject([
    { task: 'transcribe', subject: 'Budget', state: 'waiting' },
    { task: 'speakers', state: 'waiting' },
  ])
  expect(await redo.status(ID)).toMatchObject({ running: 'transcript', state: 'queued' })
  // Has to pass `live` as the begin did, or the live count would stay at one.
  areas.activity.endLocalTranscription({ live: true })

  expect(await ending()).toMatchObject({ state: 'done' })
  expect(states()).toEqual(['transcript queued', 'transcript running', 'transcript done'])
  const after = read()
  expect(after.segments.map(({ text }) => text).join(' ')).toContain('The next topic is the budget')
  // There are no speaker models, so the lines keep the speaker who was known.
  expect([after.segments[0]?.speaker, after.speakerNames, after.title]).toEqual(['Speaker A', { A: 'Anna' }, 'Budget'])
  // The translation was made from the old words, so it goes with them. Undo returns it below.
  expect(listLocalTranslations(db, ADA, [ID])).toEqual([])
  expect((await desktop.offline.localWork.snapshot()).jobs).toEqual([])

  expect(await redo.undo(ID)).toEqual({ ok: true, kind: 'transcript' })
  expect([read(), listLocalTranslations(db, ADA, [ID])]).toEqual([before, translations])
})

test('without the old names, a known voice can be named again, unless the person took that name back', async () => {
  // Anna is still among the speaker names and Ben is not, which marks his as the name that was
  // taken back. Only his entry outlives the redo, so that he isn't named again, while Anna's voice
  // is free to be recognised anew.
  const [known, takenBack] = [
    { label: 'Speaker A', name: 'Anna', kind: 'voice' as const },
    { label: 'Speaker B', name: 'Ben', kind: 'voice' as const },
  ]
  const { redo, read, ending } = setUpMeeting(
    { embedding: null },
    { speakerNames: { A: 'Anna' }, voiceAutoNamed: [known, takenBack] },
  )
  const before = read()
  await redo.transcript({ clientStagingId: ID, keepNames: false })
  expect(await ending()).toMatchObject({ state: 'done' })
  // That voice is the third one to speak.
  expect(read()).toMatchObject({ speakerNames: {}, voiceAutoNamed: [{ ...takenBack, label: 'Speaker C' }] })
  await redo.undo(ID)
  expect(read()).toEqual(before)
})

test('a failed redo changes nothing, and one that is not possible says why', async () => {
  const { redo, read, db, ending, audioPath, desktop } = setUpMeeting()
  const before = read()
  const speakers = () => redo.speakers({ clientStagingId: ID })
  const transcript = () => redo.transcript({ clientStagingId: ID })
  // Each change is written over the one before, on the only recording there is. Both kinds of redo
  // have to give the same reason.
  for (const [changes, code] of [
    ["state = 'enriching'", 'BUSY'],
    ["state = 'uploading'", 'NOT_LOCAL'],
    ["state = 'synced', server_transcript_id = 't'", 'IN_CLOUD'],
  ] as const) {
    execute(db, `UPDATE offline_pending_sync SET ${changes}`)
    expect([await speakers(), await transcript()]).toMatchObject([{ code }, { code }])
  }
  // The last case also set a transcript id, so both columns are put back before a redo can be
  // accepted.
  execute(db, "UPDATE offline_pending_sync SET state = 'pending', server_transcript_id = NULL")
  await speakers()
  // Moving the recording to the trash ends its redo as failed. Once restored, it has its old
  // transcript and nothing to undo.
  await desktop.offline.queue.trashLocalRow(ID)
  expect(await ending()).toMatchObject({ state: 'failed' })
  await desktop.offline.queue.restoreLocalRow(ID)
  expect([read(), await redo.undo(ID)]).toMatchObject([before, { code: 'NOTHING' }])

  for (const model_id of [READY_MODELS.sttModelId, READY_MODELS.embeddingModelId]) {
    upsertModelState(db, { model_id, state: 'failed' })
  }
  expect([await speakers(), await transcript()]).toMatchObject([{ code: 'NO_MODEL' }, { code: 'NO_MODEL' }])
  // The models are still marked as failed here, so this also shows that missing sound is reported
  // ahead of a missing model.
  rmSync(audioPath)
  expect([await speakers(), await transcript()]).toMatchObject([{ code: 'NO_AUDIO' }, { code: 'NO_AUDIO' }])
})

test('a new transcript that can not be written costs neither the translations nor an earlier way back', async () => {
  const { redo, db, read, ending, jsonPath } = setUpMeeting({ embedding: null })
  upsertLocalTranslation(db, ADA, { recordingId: ID, language: 'de', translatedText: 'Bla.' })
  saveLocalEnrichment(db, { stagingId: ID, summaryMarkdown: 'Good.', generatedAt: 1 })
  // Creates the earlier way back, a kept summary, which the failed redo must not replace.
  await keepReplacedSummary(db, ADA, read())
  // The three things at stake: the transcript, the translations and what Undo offers.
  const state = async () => [read(), listLocalTranslations(db, ADA, [ID]), (await redo.status(ID)).undo]
  const before = await state()
  // Nothing can be written in its place, as on a full disk.
  mkdirSync(`${jsonPath}.draft`)
  await redo.transcript({ clientStagingId: ID })
  expect(await ending()).toMatchObject({ state: 'failed' })
  expect(await state()).toEqual(before)
})

test('a redo gives way to the deletion of its recording, also while it waits for another one', async () => {
  const { redo, db, userDataDir, desktop, states } = setUpMeeting()
  const waiting = asStagingId('waiting')
  // A second recording with the same sound, so that one redo can run while the other waits.
  const second = { clientStagingId: waiting, durationSeconds: duration, segments: SPOKEN }
  copyFileSync(speech.meeting.path, addLocalRecording(db, userDataDir, ADA, second).audioPath)
  await redo.transcript({ clientStagingId: ID })
  await redo.transcript({ clientStagingId: waiting })
  // Only from here on is it certain which of the two is running and which is waiting.
  await waitUntil('the first redo', async () => (await redo.status(ID)).state === 'running')

  await desktop.offline.queue.trashLocalRow(waiting)
  expect(await redo.status(waiting)).toMatchObject({ running: null })
  expect(await desktop.offline.queue.deleteLocalRowForever(waiting)).toMatchObject({ ok: true })
  // Removing the waiting one must not touch the one that runs.
  expect(await redo.status(ID)).toMatchObject({ state: 'running' })
  expect(await desktop.offline.queue.deleteLocalRow(ID)).toMatchObject({ ok: true })
  // One failure for each of the two, and no later event from a job that went on regardless.
  expect(states().slice(-2)).toEqual(['transcript failed', 'transcript failed'])
  expect((await desktop.offline.localWork.snapshot()).jobs).toEqual([])
})

test('the summary before the last one can be brought back, also of a recording in the cloud', async () => {
  const { redo, db, read } = setUpMeeting({ speech: testModels.whisperNotes })
  saveLocalEnrichment(db, { stagingId: ID, summaryMarkdown: 'Good.', generatedAt: 1 })
  const before = getLocalEnrichment(db, ID)
  const key = localStagingIdOf(ID)
  const notes = () => getMeetingNotes(db, key)?.enhanced_content
  saveMeetingNotes(db, key, { rawContent: 'Larch', enhancedContent: 'Larch, said Anna' })
  // From here on the recording counts as being in the cloud. That rules out new speakers or a new
  // transcript, but not a new summary.
  execute(db, "UPDATE offline_pending_sync SET state = 'synced', server_transcript_id = 't'")
  expect(await redo.prepareSummary(ID)).toEqual({ ok: true })
  // Must come before the next save, or the worse summary would be the one that is kept.
  await keepReplacedSummary(db, ADA, read())
  saveLocalEnrichment(db, { stagingId: ID, summaryMarkdown: 'Worse.' })
  const writeUp = { fromNotes: true, writeUp: 'Larch, says a worse text', templateId: null }
  // Writes over the enhanced notes as well, which the next check confirms, so Undo has two texts
  // to bring back.
  storeSummaryChoice(db, ID, writeUp)
  expect(notes()).toContain('worse')
  expect(await redo.status(ID)).toMatchObject({ undo: { kind: 'summary' }, inCloud: true })
  expect(await redo.undo(ID)).toEqual({ ok: true, kind: 'summary' })
  // Newer than what the account has, so it goes there.
  expect(getLocalEnrichment(db, ID)).toEqual({ ...before, generatedAt: expect.any(Number) })
  expect(notes()).toBe('Larch, said Anna')

  await keepReplacedSummary(db, ADA, read())
  storeSummaryChoice(db, ID, writeUp)
  // The person's own edit comes after the write-up, so Undo leaves the notes alone this time.
  saveMeetingNotes(db, key, { rawContent: 'Larch', enhancedContent: 'Edited since' })
  await redo.undo(ID)
  expect(notes()).toBe('Edited since')
})

// Each letter is the speaker of one second, and "_" is a second without speech. In the first case
// Anna's seconds 0 and 1 pass from A to C, so her name moves to C. When two voices become one,
// Anna has three of its seconds and Ben one, so her name stays. A voice with no second in common
// keeps its letter.
test.each([
  {
    about: 'swapped labels',
    before: 'AABB',
    after: 'CCAA',
    names: { A: 'Anna', B: 'Ben' },
    expected: { C: 'Anna', A: 'Ben' },
  },
  {
    about: 'a voice that is heard elsewhere now',
    before: 'A___',
    after: '__A_',
    names: { A: 'Anna' },
    expected: { A: 'Anna' },
  },
  {
    about: 'two voices that became one',
    before: 'AAAB',
    after: 'AAAA',
    names: { A: 'Anna', B: 'Ben' },
    expected: { A: 'Anna' },
  },
  { about: 'no names', before: 'AB__', after: 'BA__', names: {}, expected: {} },
] as { about: string; before: string; after: string; names: SpeakerNames; expected: SpeakerNames }[])(
  'names after $about',
  ({ before, after, names, expected }) => {
    expect(carrySpeakerNames(linesBy(before), names, linesBy(after))).toEqual(expected)
  },
)

// The expected letters stand for A, B and C of the summary, in that order. In "finds one more
// voice", B shares one second with the new B and three with C, so it becomes C. The summary's own
// C has no lines and moves to the free letter D, or it would be taken for that voice.
test.each([
  { about: 'swaps two letters', before: 'AABBCC', after: 'BBAACC', expected: 'BAC' },
  { about: 'joins two voices', before: 'AAABBC', after: 'AAAAAB', expected: 'ADB' },
  { about: 'joins two voices and divides another', before: 'AAABBCCC', after: 'AAAAABBC', expected: 'ADB' },
  { about: 'finds one more voice', before: 'AABBBB', after: 'AABCCC', expected: 'ACD' },
  { about: 'finds somebody at other times alone', before: 'AABB__', after: '____CC', expected: 'ABC' },
])('a summary after a redo that $about names nobody else, and Undo leads back', ({ before, after, expected }) => {
  const summary = 'Speaker A, Speaker B, Speaker C'
  const relabelled = nameSpeakersInText(summary, findMovedLetters(linesBy(before), linesBy(after)))
  expect(relabelled.replace(/Speaker |, /g, '')).toBe(expected)
  // The same function with its arguments swapped gives the way back, which works only if no two
  // speakers were given one letter.
  expect(nameSpeakersInText(relabelled, findMovedLetters(linesBy(after), linesBy(before)))).toBe(summary)
})

/** One letter a second. */
function linesBy(labels: string) {
  // A silent second gives no line but still counts: "__A_" is one line from 2 to 3.
  return [...labels].flatMap((label, start) =>
    label === '_' ? [] : { start, end: start + 1, speaker: `Speaker ${label}` },
  )
}
