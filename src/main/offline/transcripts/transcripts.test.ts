import { rmSync } from 'node:fs'
import { upsertLocalAudioPath } from '@main/database/local/audio-paths'
import { upsertLocalTranslation } from '@main/database/local/translations'
import { saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { setCurrentUserId } from '@main/session'
import { HOUR } from '@shared/time/durations'
import { ADA, BEN } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'

const UNKNOWN = { kind: 'unknown', transcriptId: null, stagingId: null }

async function setUpRecordings() {
  const { db, desktop, userDataDir } = setUpStoredData()
  const segments = [
    { start: 0, end: 1, text: 'Hi', speaker: 'A', speakerOverride: 'Ben' },
    { start: 1, end: 2, text: 'Hm', speaker: 'UNKNOWN' },
  ]
  addLocalRecording(db, userDataDir, ADA, { clientStagingId: 'unsent' })
  const { audioPath } = addLocalRecording(db, userDataDir, ADA, { clientStagingId: 'sent', segments })
  upsertLocalAudioPath(db, ADA, 'synced', audioPath)
  await desktop.cache.setTranscripts([{ id: 'cached', mediaId: 'media' }])
  return { db, transcript: desktop.transcript, audioPath }
}

test.each([
  { id: 'synced', kind: 'transcript', transcriptId: 'synced', stagingId: null },
  { id: 'cached', kind: 'transcript', transcriptId: 'cached', stagingId: null },
  { id: 'media', kind: 'media', transcriptId: 'cached', stagingId: null },
  { id: 'sent', kind: 'staging', transcriptId: 'synced', stagingId: 'sent' },
  { id: 'local:unsent', kind: 'staging', transcriptId: null, stagingId: 'unsent' },
  { id: '%', ...UNKNOWN },
])('the id $id is $kind for its owner, and unknown to others', async ({ id, ...resolved }) => {
  const { transcript } = await setUpRecordings()
  expect(await transcript.resolveTranscriptId(id)).toEqual(resolved)
  setCurrentUserId(BEN)
  expect(await transcript.resolveTranscriptId(id)).toEqual(UNKNOWN)
})

test("audio is local only while the user's file lies in the staging folder", async () => {
  const { db, transcript, audioPath } = await setUpRecordings()
  const notHere = { ok: true, hasLocal: false }
  expect(await transcript.hasLocalAudio('synced')).toEqual({
    ok: true,
    hasLocal: true,
    mimeType: 'audio/wav',
    sizeBytes: 4,
  })
  upsertLocalAudioPath(db, ADA, 'outside', import.meta.filename)
  expect(await transcript.hasLocalAudio('outside')).toEqual(notHere)
  setCurrentUserId(BEN)
  expect(await transcript.hasLocalAudio('synced')).toEqual(notHere)
  setCurrentUserId(ADA)
  rmSync(audioPath)
  expect(await transcript.hasLocalAudio('synced')).toEqual(notHere)
  setCurrentUserId(null)
  expect([await transcript.hasLocalAudio(''), await transcript.hasLocalAudio('synced')]).toMatchObject([
    { code: 'BAD_INPUT', error: 'serverTranscriptId is required' },
    { code: 'NO_USER' },
  ])
})

test('of 50,000 ids the first ten that are not empty are looked up', async () => {
  const { db, transcript } = await setUpRecordings()
  upsertLocalTranslation(db, ADA, { recordingId: 'r9', language: 'de', translatedText: 'Zehnte' })
  upsertLocalTranslation(db, ADA, { recordingId: 'r10', language: 'fr', translatedText: 'Onzième' })
  const ids = ['', '', ...Array.from({ length: 50_000 }, (_, index) => `r${index}`)]
  expect(await transcript.listLocalTranslations(ids)).toMatchObject({ translations: [{ language: 'de' }] })
  expect(await transcript.listLocalTranslations([''])).toMatchObject({ code: 'BAD_INPUT' })
})

test.each(['sent', 'local:sent', 'local-staging:sent', 'synced'])(
  'a translation of a recording made here is listed under %s',
  async (id) => {
    const { db, transcript } = await setUpRecordings()
    upsertLocalTranslation(db, ADA, { recordingId: 'sent', language: 'de', translatedText: 'Hallo' })
    expect(await transcript.listLocalTranslations([id])).toMatchObject({ translations: [{ translatedText: 'Hallo' }] })
  },
)

test("a cloud transcript falls back to its owner's notes and words on this computer", async () => {
  const { db, transcript } = await setUpRecordings()
  saveMeetingNotes(db, 'local-staging:sent', { rawContent: 'typed' })
  expect(await transcript.getLocalFallbackSummary('synced')).toMatchObject({
    stagingId: 'sent',
    originalContent: 'typed',
    enhancedContent: '',
    transcriptText: 'Ben: Hi\nHm',
  })
  setCurrentUserId(BEN)
  for (const id of ['synced', 'local:sent']) expect(await transcript.getLocalFallbackSummary(id)).toBeNull()
})

test('an edit of the notes that came after the recording had gone to the cloud is known until the cloud has it', async () => {
  const { db, transcript } = await setUpRecordings()
  const hasLateNotes = async () => (await transcript.getLocalFallbackSummary('synced'))?.hasLateNotes
  const saveAt = (time: number, key: string) => {
    saveMeetingNotes(db, key, { rawContent: 'typed' })
    db.prepare('UPDATE meeting_notes SET updated_at = ? WHERE meeting_session_id = ?').run(time, key)
  }
  saveAt(Date.now() - HOUR, 'local-staging:sent')
  expect(await hasLateNotes()).toBe(false)
  saveAt(Date.now() + HOUR, 'local-staging:sent')
  expect(await hasLateNotes()).toBe(true)
  saveAt(Date.now() + 2 * HOUR, 'synced')
  expect(await hasLateNotes()).toBe(false)
})
