/*
 * Lists, stores and deletes the screenshots of a recording. A picture arrives as a base64 data
 * address, goes into object storage, and gets a row that points to it by key. Uploads may carry an
 * idempotency key, which is looked up both before and after the storing, so that repeats end with
 * one row and one object. Listing is open to the owner and to those the recording is shared with;
 * deleting is for the owner alone.
 */
import { randomUUID } from 'node:crypto'
import { Readable } from 'node:stream'
import { userRouter } from '@cloud/areas/account/user-router'
import { requireMedia } from '@cloud/areas/media/media'
import { objectReadUrl } from '@cloud/areas/storage/addresses'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { readBody, text } from '@cloud/http/input'
import { invalid, notFound } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import type { CloudScreenshot } from '@shared/cloud/transcripts'
import type { Seconds } from '@shared/time/durations'
import * as z from 'zod'

/**
 * Captures the type, the bare format and the data: 'data:image/png;base64,AAAA' gives 'image/png',
 * 'png' and 'AAAA'. The data needs at least one character, and other formats, such as SVG, do not
 * match.
 */
const PICTURE = /^data:(image\/(png|jpeg|webp|gif));base64,([a-z\d+/]+=*)$/i
const pixels = z.number().int().min(0).max(100_000)

interface StoredScreenshot {
  id: string
  timestamp: Seconds
  width: number
  height: number
  key: string
  contentType: string
  capturedAt: string
  idempotencyKey: string | null
}

export function screenshotRoutes(storage: ObjectStorage) {
  return userRouter()
    .get('/screenshot/:id', (c) => {
      // An id that is unknown or not open to the user gives an empty list, not a 404.
      const found = listScreenshots(c.var.store, c.var.user.id, c.req.param('id'))
      // The content type is taken out of the reply and goes into the signed address instead.
      const screenshots = found.map<CloudScreenshot>(({ key, contentType, ...screenshot }) => ({
        ...screenshot,
        url: key,
        presignedUrl: objectReadUrl(c, key, contentType),
      }))
      return c.json({ success: true, screenshots })
    })

    .post('/screenshot/media/:id', async (c) => {
      const { store, user } = c.var
      // Comes before the body is read, so a recording the user may not add to is refused whatever
      // was sent.
      const { sessionId } = requireMedia(store, user.id, c.req.param('id'))
      const {
        imageData,
        idempotencyKey = null,
        ...place
      } = await readBody(c, {
        idempotencyKey: text(200, 1).optional(),
        imageData: z.string(),
        timestamp: z.number().min(0),
        width: pixels,
        height: pixels,
      })
      // Without a match all three fall back to empty text, and the check on `data` refuses them
      // together.
      const [, contentType = '', extension = '', data = ''] = PICTURE.exec(imageData) ?? []
      if (!data) throw invalid('imageData must be a picture as a data address')
      // Without an idempotency key this yields null, so such uploads are each stored as a new
      // screenshot.
      const findEarlier = () => idempotencyKey && findScreenshotId(store, sessionId, idempotencyKey)
      const earlier = findEarlier()
      if (earlier) return c.json({ success: true, screenshotId: earlier })
      const key = storage.newKey(`screenshot.${extension}`)
      await storage.put(key, Readable.from([Buffer.from(data, 'base64')]))
      // A repeat may have overtaken this request while the picture was stored.
      const meanwhile = findEarlier()
      // Two equal requests can both pass the first lookup while neither has a row. The one that
      // finishes storing second finds the row here, takes its own object away and answers with the
      // first one's id. No await may be put between this lookup and the insert, or the gap opens
      // again.
      if (meanwhile) {
        await storage.remove(key)
        return c.json({ success: true, screenshotId: meanwhile })
      }
      const stored = { ...place, key, contentType: contentType.toLowerCase(), idempotencyKey }
      return c.json({ success: true, screenshotId: insertScreenshot(store, sessionId, stored) })
    })

    .delete('/screenshot/:id', (c) => {
      if (!deleteScreenshot(c.var.store, c.var.user.id, c.req.param('id'))) throw notFound('Screenshot')
      return c.json({ success: true })
    })
}

/** By the id of a recording's media, transcript or work session. Without those that a trim leaves out. */
export function listScreenshots(store: Store, userId: string, id: string): StoredScreenshot[] {
  // The trim is joined loosely, so a recording without one has no `start_sec` and shows
  // everything; both ends of a trim are included. Equal times are ordered by id to keep the list
  // steady.
  return store.all<StoredScreenshot>(
    `SELECT shot.id, timestamp_sec AS timestamp, width, height, object_key AS key, content_type AS contentType,
            captured_at AS capturedAt, idempotency_key AS idempotencyKey
     FROM screenshots AS shot
     JOIN work_sessions AS session ON session.id = shot.session_id
     LEFT JOIN transcripts ON transcripts.session_id = session.id
     LEFT JOIN transcript_trims AS trim ON trim.transcript_id = transcripts.id
     WHERE (session.id = :id OR transcripts.id = :id OR session.id IN (SELECT session_id FROM media WHERE id = :id))
       AND (user_id = :userId OR session.id IN (SELECT session_id FROM shared_transcripts WHERE viewer_id = :userId))
       AND (start_sec IS NULL OR timestamp_sec BETWEEN start_sec AND end_sec)
     ORDER BY timestamp_sec, shot.id`,
    { id, userId },
  )
}

/** The screenshot of an earlier request with the same key. */
function findScreenshotId(store: Store, sessionId: string, idempotencyKey: string): string | undefined {
  const sql = 'SELECT id FROM screenshots WHERE session_id = ? AND idempotency_key = ?'
  return store.get<{ id: string }>(sql, sessionId, idempotencyKey)?.id
}

function insertScreenshot(
  store: Store,
  sessionId: string,
  screenshot: Omit<StoredScreenshot, 'id' | 'capturedAt'>,
): string {
  const id = randomUUID()
  // The time of capture is the database's `now()` at the insert, not a value from the caller.
  store.run(
    `INSERT INTO screenshots (id, session_id, timestamp_sec, width, height, object_key, content_type, captured_at,
                              idempotency_key)
     VALUES (:id, :sessionId, :timestamp, :width, :height, :key, :contentType, now(), :idempotencyKey)`,
    { ...screenshot, id, sessionId },
  )
  return id
}

/** False when it is not the user's. */
function deleteScreenshot(store: Store, userId: string, id: string): boolean {
  const sql = 'DELETE FROM screenshots WHERE id = ? AND session_id IN (SELECT id FROM work_sessions WHERE user_id = ?)'
  // Counts the deleted rows, so an unknown id gives false as well. Somebody who only views a
  // shared recording does not own its session and gets false too.
  return store.run(sql, id, userId) > 0
}
