/*
 * Checks the serving of local sound and film from end to end: a recording is stored, its address
 * is asked for over the bridge, and the page's fetch reads it. The cases cover ranges, ownership,
 * transcript ids that must lead nowhere, and finding a file whose path the row does not hold.
 */
import { renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { upsertLocalAudioPath } from '@main/database/local/audio-paths'
import { getSyncRow } from '@main/database/sync/pending-sync'
import { runFfmpeg } from '@main/programs/ffmpeg'
import { setCurrentUserId } from '@main/session'
import { asStagingId } from '@shared/ids'
import { MINUTE } from '@shared/time/durations'
import { ADA, BEN } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'

const STAGING_ID = asStagingId('a')

function setUpSound() {
  const { db, desktop, shell, userDataDir } = setUpStoredData()
  // With no media path in the row, the file has to be found beside the transcript by trying
  // extensions.
  const { audioPath } = addLocalRecording(db, userDataDir, ADA, { clientStagingId: 'a' }, { staging_audio_path: null })
  const describe = async () => {
    const reply = await desktop.offline.queue.getAudioPath(STAGING_ID)
    return reply.ok ? reply : expect.unreachable(reply.error)
  }
  return { db, pages: shell.pages, userDataDir, audioPath, describe }
}

test('the sound is served in ranges to its owner alone, under an address that changes with the file', async () => {
  const { db, pages, audioPath, describe } = setUpSound()
  const before = await describe()
  // Replaces the sound by ten known bytes, which gives the file a new version and so a new
  // address.
  writeFileSync(audioPath, '0123456789')
  const { fileUrl } = await describe()
  expect(fileUrl).not.toBe(before.fileUrl)
  upsertLocalAudioPath(db, ADA, 'in-cloud', audioPath)

  const addresses = [fileUrl, '/media/transcript/in-cloud']
  for (const address of addresses) {
    const response = await pages.fetch(address, { headers: { Range: 'bytes=2-4' } })
    // Both ends of a range are included: bytes 2 to 4 of 0123456789 are 234.
    expect([response.status, await response.text()]).toEqual([206, '234'])
    expect(Object.fromEntries(response.headers)).toMatchObject({
      'content-type': 'audio/wav',
      'cache-control': 'no-store',
    })
  }
  // Another user and nobody signed in get the same 404, at both kinds of address.
  for (const userId of [BEN, null]) {
    setCurrentUserId(userId)
    for (const address of addresses) expect((await pages.fetch(address)).status).toBe(404)
  }
})

test.each(['', 'outside', 'folder', 'gone', '..%2Fa', '%E0%A4'])('the transcript id %j is refused', async (id) => {
  const { db, pages, userDataDir, audioPath } = setUpSound()
  upsertLocalAudioPath(db, ADA, 'outside', join(userDataDir, 'quorvel.db'))
  upsertLocalAudioPath(db, ADA, 'folder', join(userDataDir, 'offline-staging'))
  upsertLocalAudioPath(db, ADA, 'gone', `${audioPath}.gone`)
  // This row points to a real sound file, so a missing row or file can't be what causes the 404
  // for `..%2Fa`.
  upsertLocalAudioPath(db, ADA, '../a', audioPath)
  expect((await pages.fetch(`/media/transcript/${id}`)).status).toBe(404)
})

test.each([
  { extension: '.webm', source: 'sine', type: 'audio/webm', isVideo: false },
  { extension: '.webm', source: 'color=size=16x16', type: 'video/webm', isVideo: true },
  { extension: '.mkv', source: 'color=size=16x16', type: 'video/x-matroska', isVideo: true },
  { extension: '.mp4', source: 'color=size=16x16', type: 'video/mp4', isVideo: true },
])('a row without a media path finds $type beside its transcript', async ({ extension, source, type, isVideo }) => {
  const { db, pages, audioPath, describe } = setUpSound()
  // Out of the way, because `.wav` is the first extension tried and would be found before the new
  // file.
  renameSync(audioPath, `${audioPath}.old`)
  const path = audioPath.replace(/\.wav$/, extension)
  // `sine` makes sound alone and `color` a picture alone, so the two `.webm` cases differ only in
  // content.
  await runFfmpeg(['-filter_complex', source, '-t', '0.1', path], { timeoutMs: MINUTE })
  const found = await describe()
  const response = await pages.fetch(found.fileUrl)
  await response.arrayBuffer()
  expect([found.isVideo, response.headers.get('Content-Type')]).toEqual([isVideo, type])
  // Asking for the address also stored the path that was found, so the next lookup can start from
  // the row.
  expect(getSyncRow(db, 'row-a')?.staging_audio_path).toBe(path)
})
