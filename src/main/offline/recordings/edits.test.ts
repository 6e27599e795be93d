/*
 * Checks the edits a person makes to a recording on this computer: its title, speaker names, the
 * speaker of a line and action items. Each test stores one recording with two lines, sends
 * requests through the queue's handlers, and compares the reply with what is then on disk or in
 * the database. Refusals are told apart by their code, and several tests also check that a refused
 * edit left the stored data alone.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { saveLocalEnrichment } from '@main/database/local/enrichment'
import { ensureMeetingSessionExists, getMeetingSession } from '@main/database/meetings/meeting-sessions'
import { markReadyForSync } from '@main/database/sync/pending-sync-states'
import { asStagingId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { ADA } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'
import { changeStagingFile } from './staging-file'

const clientStagingId = asStagingId('a')
const first = { start: 0, end: 1, text: 'One.', speaker: 'Speaker A' }
const second = { start: 1.5, end: 2, text: 'Two.', speaker: 'Speaker B' }

function setUpRecording(fields: Partial<StagingTranscript> = {}) {
  const { db, desktop, userDataDir, recordings } = setUpStoredData()
  // `ofALaterVersion` stands for a field this code does not know. Edits rewrite the whole file, so
  // it must come through them unchanged.
  const file = { clientStagingId, segments: [first, second], ofALaterVersion: 7, ...fields }
  const { jsonPath } = addLocalRecording(db, userDataDir, ADA, file, { initial_state: 'enriching' })
  // Reads the disk anew at each call, so that a test sees the file as it is after the latest edit.
  const stored = () => JSON.parse(readFileSync(jsonPath, 'utf8'))
  return { db, offline: desktop.offline, queue: desktop.offline.queue, recordings, file, jsonPath, stored }
}

// Every edit reads the file, changes it and writes it back. If two of them overlapped, the later
// write would undo the earlier one.
test('changes made at the same time are all kept, also beside one that fails', async () => {
  const { db, queue, file, jsonPath, stored } = setUpRecording()
  ensureMeetingSessionExists(db, 'local-staging:a')
  writeFileSync(`${jsonPath}.draft`, 'left by a crash')
  // All five start without waiting for each other. `allSettled` also waits for the rest after the
  // faulty change rejects, where `all` would give up early.
  await Promise.allSettled([
    queue.renameLocalRow(clientStagingId, ' Team \n call '),
    changeStagingFile(jsonPath, clientStagingId, () => {
      throw new Error('A faulty change')
    }),
    queue.setSpeakerName(clientStagingId, 'Speaker A', 'Ada'),
    changeStagingFile(jsonPath, clientStagingId, (file) => ({ ...file, translatedText: 'Eins.' })),
    queue.setSpeakerName(clientStagingId, 'b', 'Ben'),
  ])
  // "Speaker A" and "b" are stored under the short keys A and B, whichever form the request used.
  const speakerNames = { A: 'Ada', B: 'Ben' }
  expect(stored()).toEqual({
    ...file,
    title: 'Team call',
    translatedText: 'Eins.',
    speakerNames,
    speakersPending: false,
  })
  // The new title reaches the meeting's row as well as the file.
  expect(getMeetingSession(db, 'local-staging:a')).toMatchObject({ title: 'Team call' })
})

test('a change that cannot be made leaves the file as it is', async () => {
  const { queue, file, jsonPath, stored } = setUpRecording()
  expect(await queue.renameLocalRow(clientStagingId, ' \n')).toMatchObject({ code: 'INVALID_INPUT' })
  // A folder in the draft's place makes the write fail before the real file is touched.
  mkdirSync(`${jsonPath}.draft`)
  expect(await queue.renameLocalRow(clientStagingId, 'New')).toMatchObject({ code: 'WRITE_FAILED' })
  expect(stored()).toEqual(file)
  // JSON that breaks off cannot be edited, and its text must stay as it was rather than be
  // replaced.
  writeFileSync(jsonPath, '{"segm')
  expect(await queue.renameLocalRow(clientStagingId, 'New')).toMatchObject({ code: 'WRITE_FAILED' })
  expect(readFileSync(jsonPath, 'utf8')).toBe('{"segm')
})

test('a speaker is named once nobody works on the speakers, and guessed names do not come back with it', async () => {
  const { db, queue, recordings } = setUpRecording({ speakersPending: true, speakerNames: { B: 'A guess' } })
  const named: string[] = []
  recordings.events.on('speaker-named', (_row, _label, name) => named.push(name))
  expect(await queue.setSpeakerName(clientStagingId, 'A', 'Ada')).toMatchObject({ code: 'SPEAKERS_PENDING' })
  // Ends the `enriching` state that the recording was set up in; until then naming is refused.
  markReadyForSync(db, ADA, clientStagingId)
  // The second name differs only in case. It is stored, but `named` below shows that just the
  // first was announced.
  for (const name of ['Ada', 'ADA']) await queue.setSpeakerName(clientStagingId, 'Speaker A', name)
  expect(await queue.readStagingJson(clientStagingId)).toEqual(expect.objectContaining({ speakerNames: { A: 'ADA' } }))
  // An empty name takes the entry away, and B's guess does not return in its place.
  expect(await queue.setSpeakerName(clientStagingId, 'A', '')).toEqual({ ok: true, speakerNames: {} })
  expect(named).toEqual(['Ada'])
})

test('lines get another speaker only while they still read as the page saw them', async () => {
  const { queue, stored } = setUpRecording()
  const change = { kind: 'speaker', label: 'Speaker B', name: 'Ben' } as const
  const request = { clientStagingId, from: 0, through: 0, change, check: { first, last: first } }
  // In turn: the last line has another start than the page saw, the range ends on the second line
  // while the check describes the first, and the range runs past the two lines there are.
  for (const outdated of [{ check: { first, last: { ...first, start: 0.5 } } }, { through: 1 }, { through: 9 }]) {
    expect(await queue.setSegmentSpeaker({ ...request, ...outdated })).toMatchObject({ code: 'LINES_CHANGED' })
  }
  expect(await queue.setSegmentSpeaker(request)).toEqual({ ok: true })
  // The line keeps its own speaker, A; the new one is put beside it as an override.
  expect(stored().segments).toEqual([{ ...first, speakerOverride: 'Ben', speakerOverrideLabel: 'Speaker B' }, second])
})

test('lines keep their speaker while new ones are being made, which would take their place', async () => {
  const { queue, recordings, stored } = setUpRecording()
  const change = { kind: 'speaker', label: 'Speaker B', name: 'Ben' } as const
  const request = { clientStagingId, from: 0, through: 0, change, check: { first, last: first } }
  // Holds the recording as a redo would. The claim returns the function that releases it, after
  // which the same request goes through.
  const endRedo = recordings.busy.claim(clientStagingId, 'redo')
  expect(await queue.setSegmentSpeaker(request)).toMatchObject({ code: 'SPEAKERS_PENDING' })
  expect(stored().segments).toEqual([first, second])
  endRedo?.()
  expect(await queue.setSegmentSpeaker(request)).toEqual({ ok: true })
})

test('an action item changes unless the request is invalid or a new summary replaced it', async () => {
  const { db, offline, queue } = setUpRecording()
  const item = { clientStagingId, key: 'local-0', action: 'Call' }
  // No summary has been saved yet, so there is no item to change.
  expect(await queue.setLocalActionItem({ ...item, done: true })).toMatchObject({ code: 'NOT_FOUND' })
  saveLocalEnrichment(db, { stagingId: clientStagingId, parsedActionItems: [{ action: 'Call', owner: 'Ben' }] })
  // In turn: nothing to change, a `done` that is no boolean, an owner that is too long, and a key
  // out of range.
  for (const invalid of [{}, { done: 'yes' as never }, { owner: 'x'.repeat(201) }, { key: 'local-1000', done: true }]) {
    expect(await queue.setLocalActionItem({ ...item, ...invalid })).toMatchObject({ code: 'INVALID_INPUT' })
  }
  // The request names the action it saw. "Write" is not the stored "Call", so the key now points
  // at another item.
  expect(await queue.setLocalActionItem({ ...item, action: 'Write', done: true })).toMatchObject({
    code: 'ITEMS_CHANGED',
  })
  // A blank owner clears "Ben", and the line break in the due date shrinks to one space.
  const changed = { done: true, owner: '', due: 'next week' }
  expect(await queue.setLocalActionItem({ ...item, done: true, owner: ' ', due: 'next \n week' })).toMatchObject({
    item: changed,
  })
  expect(await offline.enrichment.get(clientStagingId)).toMatchObject({ row: { parsedActionItems: [changed] } })
})
