/*
 * Runs a cloud meeting whose recorder output is replaced by random bytes, and compares what the
 * cloud stores with what was handed to the page. The recorder must be taken over before the
 * meeting starts, and data can be delivered only after that start. The chunks stay in the page's
 * global `recorded`, which delivery fills and the hash reads.
 */
import { createHash } from 'node:crypto'
import { selectAll } from '@main/database/statements'
import type { TranscriptsPage } from '@shared/cloud/transcripts'
import type { Media } from '@shared/cloud/uploads'
import { storedFiles } from '@test/fixtures/cloud/stored-files'
import { startSoundServer } from '@test/fixtures/sound-server'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startMeeting } from '../support/meeting-steps'
import { launchReady } from '../support/transcription-steps'

const SLOWLY = { timeout: 60_000 }

declare const recorded: { recorder: MediaRecorder; onData: MediaRecorder['ondataavailable']; chunks: Blob[] }

/** Keeps what the page's next recorder delivers from the page, which gets only what the test delivers. */
function takeOverRecorder(page: Page): Promise<void> {
  // The handler is read at the moment of start, so the page must have set it by then. With it set
  // to null, sound that is really recorded reaches neither the page nor the hash.
  return page.evaluate(() => {
    const { start } = MediaRecorder.prototype
    MediaRecorder.prototype.start = function (sliceMs) {
      Object.assign(globalThis, { recorded: { recorder: this, onData: this.ondataavailable, chunks: [] } })
      this.ondataavailable = null
      start.call(this, sliceMs)
    }
  })
}

/** In place of the half hour that it takes to record as much. */
function deliver(page: Page, megabytes: number): Promise<void> {
  return page.evaluate((count) => {
    // One call of getRandomValues fills at most 65,536 bytes, so a megabyte takes 16 pieces, and
    // 27 megabytes take 432.
    const pieces = Array.from({ length: count * 16 }, () => crypto.getRandomValues(new Uint8Array(65_536)))
    const data = new Blob(pieces, { type: 'audio/webm' })
    recorded.chunks.push(data)
    recorded.onData?.call(recorded.recorder, new BlobEvent('dataavailable', { data }))
  }, megabytes)
}

function hashRecorded(page: Page): Promise<number[]> {
  return page.evaluate(async () => [
    ...new Uint8Array(await crypto.subtle.digest('SHA-256', await new Blob(recorded.chunks).arrayBuffer())),
  ])
}

test('a long meeting is uploaded while it runs, also past a refused part, and Stop sends only the rest', async () => {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const { page, db, cloud, account } = await launchReady({ env: sound.env })
  const get = async <Reply>(path: string) => (await cloud.call<Reply>(account, 'GET', path)).body
  const readRows = () =>
    selectAll(db, 'SELECT status, json_array_length(r2_parts_json) AS parts FROM meeting_save_queue')
  await takeOverRecorder(page)
  await startMeeting(page, { engine: 'cloud', title: 'Zebra' })
  await page.waitForFunction(() => 'recorded' in globalThis)

  // Set before any data is delivered, so that the refusal meets an upload made while the meeting
  // runs.
  cloud.fail({ kind: 'status', status: 503, path: '/storage/uploads/', times: 1 })
  await deliver(page, 27)
  await expect.poll(readRows, SLOWLY).toEqual([{ status: 'uploading_incremental', parts: 5 }])
  await page.getByRole('button', { name: 'Stop', exact: true }).click()

  const listRecordings = async () => (await get<TranscriptsPage>('/transcripts')).transcripts
  await expect.poll(listRecordings, SLOWLY).toMatchObject([{ fileName: 'Zebra' }])
  const [{ mediaId = '' } = {}] = await listRecordings()
  const stored = await (await fetch((await get<Media>(`/media/${mediaId}`)).downloadUrl ?? '')).bytes()
  expect([...createHash('sha256').update(stored).digest()]).toEqual(await hashRecorded(page))
  // Five parts before Stop, one refused request and one for the rest after Stop make seven;
  // sending earlier parts again would raise the count.
  expect(cloud.requestsTo('/storage/uploads/')).toHaveLength(7)
  expect(readRows()).toHaveLength(1)
  await expect.poll(() => storedFiles(cloud)).toHaveLength(1)
})
