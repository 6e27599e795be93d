/*
 * Checks the naming of speakers by voice, first through `LocalVoiceMatcher` and then through the
 * pure functions beneath it. The matcher tests start from `setUp`, which stores a recording with
 * two speakers and two voiceprints and replaces the voice model with fixed vectors, so each
 * likeness is known beforehand. They then look at the answer, at the staging file on disk and at
 * what the account would be told. Many steps within a test build on the state that the steps
 * before them left behind.
 */
import { copyFileSync, readFileSync } from 'node:fs'
import { deleteInPersonVoice, insertInPersonVoice } from '@main/database/local/in-person-voices'
import { readVoiceMatches, type VoiceMatch } from '@main/database/local/voice-matches'
import {
  deleteVoiceprint,
  recordCloudAnswer,
  replaceVoiceprints,
  setLocalVoiceOptIn,
  type VoiceprintKind,
} from '@main/database/local/voiceprints'
import { markReadyForSync } from '@main/database/sync/pending-sync-states'
import { changeStagingFile } from '@main/offline/recordings/staging-file'
import { getCurrentUserId, setCurrentUserId } from '@main/session'
import { asStagingId } from '@shared/ids'
import { VOICEPRINT_MODEL_ID } from '@shared/live-speakers/params'
import { voiceMatchRule } from '@shared/live-speakers/stored-voices'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { encodeVector } from '@shared/speakers/vectors'
import { ADA, BEN } from '@test/fixtures/database'
import { speech } from '@test/fixtures/engines'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test, vi } from 'vitest'
import { pickLocalAutoNames, readVoiceAutoNamed } from './auto-names'
import { greedyAssign, isClearVoiceMatch, readVoiceTurns, selectVoiceRanges, type VoiceScore } from './compare'
import { LocalVoiceMatcher, listVoiceSuggestions } from './matcher'

const ID = asStagingId('a')
/**
 * At right angles to each other: a voice scores 1 against its own voiceprint and 0 against the
 * other, so the pairs are beyond doubt.
 */
const [OWN, GAMMA] = [
  [1, 0, 0],
  [0, 1, 0],
]

function line(speaker: string, start: number, end: number) {
  return { speaker, start, end, text: 'Some words.' }
}

/** A recording in which Speaker A sounds like the user, and Speaker B like Gamma. */
function setUp(file: Partial<StagingTranscript> = {}, kind: VoiceprintKind = 'named', voices = [OWN, GAMMA]) {
  // The turns of 12 and 10 seconds both pass the five seconds of speech that a speaker needs. The
  // state `enriching` matters to the case with pending speakers, who are left unnamed just in that
  // state.
  const { db, userDataDir } = setUpStoredData()
  const segments = [line('Speaker A', 0, 12), line('Speaker B', 12, 22)]
  const recording = { clientStagingId: ID, language: 'en', segments, ...file }
  const { jsonPath, audioPath } = addLocalRecording(db, userDataDir, ADA, recording, { initial_state: 'enriching' })
  // The matcher converts the audio before it calls the fake `embedSpeakers`, so the file has to be
  // real sound, though its content has no effect on the vectors.
  copyFileSync(speech.meeting.path, audioPath)
  recordCloudAnswer(db, ADA, { available: true, enrolled: true, thresholds: { high: 0.62, medium: 0.5 } })
  const voiceprint = { model: VOICEPRINT_MODEL_ID, person: null }
  // A function, because opting out removes the voiceprints and a test may want them back.
  const keep = () =>
    replaceVoiceprints(db, ADA, [
      { ...voiceprint, profileId: 'own', kind: 'self', name: 'Alpha Beta', vector: OWN },
      { ...voiceprint, profileId: 'gamma', kind, name: 'Gamma', vector: GAMMA },
    ])
  keep()
  // Tests replace members of this object after the matcher is built. The fake measurement gives
  // Speaker A the first vector and any other speaker the second, or null if there is none.
  const needs = {
    db,
    getUserId: getCurrentUserId,
    isRecording: () => false,
    getModelPath: (): string | null => '/model.onnx',
    startModelDownload: vi.fn(),
    embedSpeakers: vi.fn(async (_: string, __: string, speakers: { id: string }[]) =>
      speakers.map(({ id }) => ({ id, seconds: 10, vector: voices[id === 'Speaker A' ? 0 : 1] ?? null })),
    ),
  }
  const stored = (): StagingTranscript => JSON.parse(readFileSync(jsonPath, 'utf8'))
  return { db, needs, keep, stored, jsonPath, matcher: new LocalVoiceMatcher(needs) }
}

const ALPHA_NAMED = { label: 'Speaker A', name: 'Alpha Beta', kind: 'self' }
/**
 * With the kind `named`, a high score alone names nobody, so Gamma stays a suggestion unless the
 * name was shown live.
 */
const GAMMA_CHIP = { label: 'Speaker B', name: 'Gamma', confidence: 'high' }

test('the own voice is named, and a name that the person took back is not given again', async () => {
  const { db, matcher, needs, jsonPath, stored } = setUp()
  const forAccount = () => listVoiceSuggestions(db, ADA, stored())
  // Nothing has been compared yet, and asking for the account's list does not start a comparison.
  expect(forAccount()).toEqual([])
  const speakerNames = { A: 'Alpha Beta' }
  const answer = { ok: true, suggestions: [GAMMA_CHIP], autoNamed: [ALPHA_NAMED] }
  // Both calls share one promise, so both report the names that were written. The separate call
  // after them adds nothing and has no `speakerNames`.
  expect(await Promise.all([matcher.match(ID), matcher.match(ID)])).toEqual([
    { ...answer, speakerNames },
    { ...answer, speakerNames },
  ])
  expect(stored()).toMatchObject({ speakerNames, voiceAutoNamed: [ALPHA_NAMED] })
  expect(await matcher.match(ID)).toEqual(answer)
  expect(forAccount()).toMatchObject([{ name: 'Alpha Beta', profileId: 'own' }, { name: 'Gamma' }])
  // The later call found the stored matches under an unchanged key.
  expect(needs.embedSpeakers).toHaveBeenCalledOnce()
  // Takes the name back but leaves `voiceAutoNamed` in place. That record is what keeps the next
  // match from giving the name again.
  await changeStagingFile(jsonPath, ID, (file) => ({ ...file, speakerNames: {} }))
  expect(await matcher.match(ID)).toEqual({ ok: true, suggestions: [GAMMA_CHIP] })
  expect(stored().speakerNames).toEqual({})
  expect(forAccount()).toMatchObject([{ name: 'Gamma' }])
  // Removing one voice changes the key, so the stored matches no longer count for the account, not
  // even the one for the own voice.
  deleteVoiceprint(db, ADA, 'gamma')
  expect(forAccount()).toEqual([])
})

// Speaker A matches the own voice and Speaker B matches Gamma, unless a row changes the vectors.
// In the row `nobody twice`, B already bears the name, in other case and spacing, so A does not
// get it. The vector `[0.6, 0, 0.8]` scores 0.6 against the own voice, under the high threshold of
// 0.62; 0.65 is above that, but French asks for more.
test.each([
  { name: 'a voice met in person', kind: 'invitee', names: { A: 'Alpha Beta', B: 'Gamma' } },
  { name: 'a name that was shown live', file: { liveShownNames: ['GAMMA '] }, names: { A: 'Alpha Beta', B: 'Gamma' } },
  { name: 'nobody whose speaker has a name', file: { speakerNames: { A: 'Someone' } }, names: { A: 'Someone' } },
  { name: 'nobody twice', file: { speakerNames: { B: 'alpha  beta' } }, names: { B: 'alpha  beta' } },
  { name: 'nobody while the speakers are still worked out', file: { speakersPending: true }, names: undefined },
  { name: 'nobody on a weak match', voices: [[0.6, 0, 0.8], GAMMA], names: undefined },
  {
    name: 'nobody on that match in another language',
    voices: [[0.65, 0, 0.76], GAMMA],
    file: { language: 'fr' },
    names: undefined,
  },
] as const)('a match names $name', async ({ file, kind, voices, names }) => {
  const { matcher, stored } = setUp(file as Partial<StagingTranscript>, kind, voices as unknown as number[][])
  const before = stored()
  expect(await matcher.match(ID)).toMatchObject({ ok: true })
  expect(stored().speakerNames).toEqual(names)
  // Where no name is given, the file must stay as it was, without even an empty `voiceAutoNamed`.
  if (!names) expect(stored()).toEqual(before)
})

// Follows the checks of `#match` roughly in their order, lifting one obstacle before the next is
// set up.
test('who may not be compared is not, and a failure costs nothing', async () => {
  const { db, matcher, needs, keep } = setUp()
  const code = async () => {
    const answer = await matcher.match(ID)
    return answer.ok ? 'ok' : answer.code
  }
  setCurrentUserId(null)
  expect(await code()).toBe('NO_USER')
  // Ben is signed in, but the recording belongs to Ada, so no row is found for him.
  setCurrentUserId(BEN)
  expect(await code()).toBe('NOT_FOUND')
  setCurrentUserId(ADA)
  needs.isRecording = () => true
  expect(await code()).toBe('BUSY')
  needs.isRecording = () => false
  needs.getModelPath = () => null
  // A missing model is answered like a busy computer, but the download is started.
  expect([await code(), needs.startModelDownload.mock.calls.length]).toEqual(['BUSY', 1])
  needs.getModelPath = () => '/model.onnx'
  needs.embedSpeakers.mockRejectedValueOnce(new Error('crashed'))
  // The second call succeeds, which shows that a failure is not stored and does not block the
  // queue.
  expect([await code(), await code()]).toEqual(['FAILED', 'ok'])
  setLocalVoiceOptIn(db, ADA, false)
  expect(await code()).toBe('OFF')
  setLocalVoiceOptIn(db, ADA, true)
  // Opting in again does not bring back the voiceprints that opting out removed.
  expect(await code()).toBe('NO_VOICEPRINT')
  keep()
  // Three measurements: the one that crashed, the one after it, and one more now. The same
  // voiceprints are back, yet the matches from before the opt-out are not used again.
  expect([await code(), needs.embedSpeakers.mock.calls.length]).toEqual(['ok', 3])
})

test('a voice that is forgotten during the comparison names nobody', async () => {
  // As an `invitee`, Gamma would be named without any help, so a missing name can be put down to
  // the deletion.
  const { db, matcher, needs, stored } = setUp({}, 'invitee')
  const { getMockImplementation } = needs.embedSpeakers
  const measure = getMockImplementation()
  // Deletes the voice after the plan was made and before the scores are stored. The vectors still
  // include Speaker B, so it is the second look at the key that stops the match.
  needs.embedSpeakers.mockImplementationOnce(async (...job) => {
    deleteVoiceprint(db, ADA, 'gamma')
    return measure?.(...job) ?? []
  })
  expect(await matcher.match(ID)).toMatchObject({ ok: false })
  expect(await matcher.match(ID)).toMatchObject({ suggestions: [], autoNamed: [ALPHA_NAMED] })
  expect(stored().speakerNames).toEqual({ A: 'Alpha Beta' })
})

test('a voice that is kept only here is named, but the account is told nothing of it', async () => {
  const { db, matcher, stored } = setUp()
  // Opting out and in again clears the account's voiceprints, so the voice added below is the sole
  // one to compare with.
  setLocalVoiceOptIn(db, ADA, false)
  setLocalVoiceOptIn(db, ADA, true)
  const consent = {
    consented_at: Date.now(),
    last_seen_at: null,
    card_version: '',
    consent_version: '',
    consent_by: 'self',
  }
  const voice = {
    model: VOICEPRINT_MODEL_ID,
    embedding: Buffer.from(encodeVector(GAMMA)),
    sealed: 0 as const,
    consent_clip: null,
  }
  // Has Gamma's vector and so matches Speaker B. Without a person key, the voice's own id stands
  // for the person.
  insertInPersonVoice(db, {
    id: 'local-1',
    user_id: ADA,
    name: 'Robin',
    person_key: null,
    language: 'en',
    ...consent,
    ...voice,
  })
  expect(await matcher.match(ID)).toMatchObject({ autoNamed: [{ label: 'Speaker B', name: 'Robin', kind: 'voice' }] })
  // The file now names Speaker B, and the match is stored, but its profile id marks a voice of
  // this computer.
  expect(listVoiceSuggestions(db, ADA, stored())).toEqual([])
  deleteInPersonVoice(db, ADA, 'local-1')
  expect(await matcher.match(ID)).toEqual({ ok: false, code: 'NO_VOICEPRINT' })
})

test('who was refused for a speaker is not suggested for them again', async () => {
  const { db, matcher, stored } = setUp()
  expect(await matcher.match(ID)).toMatchObject({ suggestions: [GAMMA_CHIP] })
  // Gamma was merely suggested and never given. The refusal is recorded as if it had been given
  // and taken back, which hides it from the person and from the account.
  await matcher.refuse(ADA, ID, GAMMA_CHIP.label, GAMMA_CHIP.name)
  expect(await matcher.match(ID)).toEqual({ ok: true, suggestions: [], autoNamed: [ALPHA_NAMED] })
  expect(listVoiceSuggestions(db, ADA, stored())).toMatchObject([{ name: 'Alpha Beta' }])
})

test('what follows a save does not wait for a slow match, which is kept all the same', async () => {
  const { db, matcher, stored } = setUp()
  // With no time to wait, the caller gets its answer while the match is still running.
  expect(await matcher.matchVoicesAfterSave(ID, 0)).toBe('TIMED_OUT')
  // The recording leaves the state `enriching` under the running match, which must still be able
  // to write its names.
  markReadyForSync(db, ADA, ID)
  await matcher.match(ID)
  expect(stored().speakerNames).toEqual({ A: 'Alpha Beta' })
  // Matches are found under the key they were stored with, so a changed comparison cannot pick up
  // old ones.
  expect(readVoiceMatches(db, ADA, ID, 'another key')).toBeNull()
})

test('a speaker is known by their longest turns', () => {
  // The first pause of A is 0.5 seconds and joins two lines into one turn from 0 to 8. The next is
  // exactly one second, which is no longer short enough. The unknown speaker is dropped.
  const turns = readVoiceTurns([
    line('A', 0, 4),
    line('A', 4.5, 8),
    line('A', 9, 10),
    line('UNKNOWN', 10, 20),
    line('B', 20, 24.5),
    line('C', 25, 90),
  ])
  expect(turns.map(({ label, start, end }) => [label, start, end])).toEqual([
    ['A', 0, 8],
    ['A', 9, 10],
    ['B', 20, 24.5],
    ['C', 25, 90],
  ])
  // B has 4.5 seconds, less than the five required. A loses the turn of one second, which is under
  // 1.5. Two speakers remain, with 90 seconds each by share but 30 by the cap, so C is cut from 65
  // seconds to the first 30.
  expect(selectVoiceRanges(turns)).toEqual([
    { id: 'C', ranges: [[25, 55]] },
    { id: 'A', ranges: [[0, 8]] },
  ])
})

function scoreOf(label: string, person: string, score: number, profileId = person): VoiceScore {
  return { label, person, profileId, name: person, kind: 'invitee', score }
}

test('each speaker gets one person at most, and each person one speaker', () => {
  const rule = { high: 0.7, medium: 0.55, margin: 0 }
  // The 0.8 gives P to A. B's 0.75 would pass the threshold, but P is taken by then, even though
  // the score comes from another voiceprint.
  const scores = [scoreOf('A', 'P', 0.41, 'p1'), scoreOf('A', 'P', 0.8, 'p2'), scoreOf('B', 'P', 0.75, 'p1')]
  expect(greedyAssign(scores, rule)).toMatchObject([{ label: 'A', profileId: 'p2', confidence: 'high' }])
  expect(voiceMatchRule({ high: 0.62, medium: 0.5 }, 'fr', 1)).toEqual({ high: 0.68, medium: 0.62, margin: 0.1 })
  // P leads Q by 0.09, short of the margin of 0.1, so A gets nobody although both scores are high.
  const close = [scoreOf('A', 'P', 0.8), scoreOf('A', 'Q', 0.71)]
  expect(greedyAssign(close, { ...rule, margin: 0.1 })).toEqual([])
})

// The rival is set beside a match of A with P at 0.8, with 0.62 as the high threshold. It spoils
// the match from that threshold on, if it is another person for A or P for another speaker. A
// label of another connection, such as `4:C`, may be the same person, and a second sample of P is
// no rival.
test.each([
  { rival: scoreOf('A', 'Q', 0.5), isClear: true },
  { rival: scoreOf('4:C', 'P', 0.9), isClear: true },
  { rival: scoreOf('A', 'P', 0.7, 'other sample'), isClear: true },
  { rival: scoreOf('A', 'Q', 0.63), isClear: false },
  { rival: scoreOf('B', 'P', 0.7), isClear: false },
])('a match beside $rival.label $rival.person $rival.score is clear: $isClear', ({ rival, isClear }) => {
  const match = scoreOf('A', 'P', 0.8)
  expect(isClearVoiceMatch(match, [match, rival], 0.62)).toBe(isClear)
})

test('of two speakers with the own voice, only the better one is named', () => {
  const match: VoiceMatch = { label: 'A', name: 'Me', kind: 'self', confidence: 'high', profileId: 'own', score: 0.7 }
  const known = { speakerNames: {}, liveShownNames: [], done: [] }
  // The weaker match comes first in the list, so the result depends on sorting by score. After A#2
  // has the name, A cannot get it.
  expect(pickLocalAutoNames([match, { ...match, label: 'A#2', score: 0.8 }], known)).toMatchObject([{ label: 'A#2' }])
  const entry = { label: 'A', name: 'Me', kind: 'self' }
  // Of 203 entries the first 100 are looked at: three written out and 97 copies. The unknown kind
  // and the blank name fall out, which leaves 98.
  const stored = [entry, { ...entry, kind: 'other' }, { ...entry, name: ' ' }, ...new Array(200).fill(entry)]
  expect(readVoiceAutoNamed(stored)).toHaveLength(98)
})
