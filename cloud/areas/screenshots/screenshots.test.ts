/*
 * Runs the screenshot routes against a test cloud, with one user who owns a recording and another
 * who is first a stranger and then invited. The steps build on each other: uploads at 40 and 12.5
 * seconds, the listing, the sharing with a trim, and the deletion. The object directory is counted
 * at the end to show that no picture outlives its row.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { CloudScreenshot, TranscriptReply } from '@shared/cloud/transcripts'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

test('screenshots are found under each id of their recording, shared with it, and leave no file behind', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const [{ id = '', mediaId = '', sessionId = '' } = {}] = seedTranscripts(cloud, mara, [{ durationSec: 60 }])
  // The idempotency key is made from the timestamp, so posting the same time twice counts as a
  // repeat.
  const post = (timestamp: number, imageData = `data:image/png;base64,${PIXEL}`, account = mara) =>
    cloud.call<{ screenshotId: string }>(account, 'POST', `/screenshot/media/${mediaId}`, {
      imageData,
      timestamp,
      width: 1,
      height: 1,
      idempotencyKey: `at ${timestamp}`,
    })
  const list = async (of: string, account = mara) =>
    (await cloud.call<{ screenshots: CloudScreenshot[] }>(account, 'GET', `/screenshot/${of}`)).body.screenshots

  // Sent together on purpose, so that both may be under way before either has a row; they must
  // still agree on one id.
  const [first, repeated] = await Promise.all([post(40), post(40)])
  expect(first.body).toEqual(repeated.body)
  const { screenshotId } = (await post(12.5)).body
  // This repeat comes after the first has finished, which tests the earlier lookup.
  expect((await post(12.5)).body).toMatchObject({ screenshotId })
  expect((await post(1, 'data:image/svg+xml;base64,AAAA')).status).toBe(400)
  expect((await post(1, undefined, jonas)).status).toBe(404)
  // 12.5 comes first although it was posted later, as the list goes by time.
  for (const each of [id, mediaId, sessionId])
    expect(await list(each)).toMatchObject([{ timestamp: 12.5, idempotencyKey: 'at 12.5' }, {}])
  const { transcript } = (await cloud.call<TranscriptReply>(mara, 'GET', `/transcripts/${id}`)).body
  expect(transcript).toMatchObject({ screenshotCount: 2, hasScreenshots: true })

  const [shown] = await list(id)
  const picture = await fetch(shown?.presignedUrl ?? '')
  expect(picture.headers.get('Content-Type')).toBe('image/png')
  expect(Buffer.from(await picture.arrayBuffer()).toString('base64')).toBe(PIXEL)

  expect(await list(id, jonas)).toEqual([])
  await cloud.call(mara, 'POST', `/transcripts/${id}/sharing/invite`, { emails: [jonas.email] })
  await cloud.call(mara, 'POST', `/transcripts/${id}/trim`, { startSec: 20, endSec: 60 })
  // The trim runs from 20 to 60, so the screenshot at 12.5 is left out and the one at 40 stays.
  expect(await list(id, jonas)).toMatchObject([{ timestamp: 40 }])

  // Being invited lets Jonas see the screenshot but not delete it.
  expect((await cloud.call(jonas, 'DELETE', `/screenshot/${screenshotId}`)).status).toBe(404)
  expect((await cloud.call(mara, 'DELETE', `/screenshot/${screenshotId}`)).status).toBe(200)
  // Only the object for 40 is left: the one for 12.5 went with its row, and the doubled upload
  // kept no second object.
  expect(readdirSync(join(cloud.dataDir, 'objects'))).toHaveLength(1)
  await cloud.call(mara, 'DELETE', `/transcripts/${id}`)
  expect(readdirSync(join(cloud.dataDir, 'objects'))).toEqual([])
})
