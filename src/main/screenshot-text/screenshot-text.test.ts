/*
 * Runs the screenshot reader on a test database and small text files that stand for pictures, with
 * a fake engine in place of OCR. A typical test adds the session s1, calls drain() to run a pass
 * to its end, and then looks at the rows, the calls of the fake engine and the recorded events.
 * Tests that search or list through the page also call startScreenshotText without an engine: that
 * second service answers the page, while the one from setUp does the reading into the same
 * database. The links are tested against a local HTTPS server that takes the place of the cloud.
 */
import { once } from 'node:events'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { setCloudLocation } from '@main/cloud/addresses'
import { ensureLocalCertificate } from '@main/cloud/certificate'
import { upsertAndPruneTranscripts } from '@main/database/cache/cached-transcripts'
import { selectAll } from '@main/database/statements'
import { createSession, updateSession } from '@main/database/uploads/recording-sessions'
import { setCurrentUserId } from '@main/session'
import { deferred } from '@shared/deferred'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { ADA, BEN } from '@test/fixtures/database'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type OcrEngine, OcrUnavailableError } from './engine/engine'
import { fetchImage, isAllowedImageUrl } from './image'
import { ScreenshotTextService } from './service'
import { startScreenshotText } from './start'

/** "Reads" a file of text. */
function setUp(recognize: OcrEngine['recognize'] = async (image) => ({ text: `\n${image} `, language: 'en-GB' })) {
  const { db, desktop, userDataDir } = setUpStoredData()
  // The default reading puts a line break before the text and a space after it, so the expected
  // rows also show that the service trims.
  const read = vi.fn(recognize)
  const engine = { kind: 'test-ocr', recognize: read, stop: vi.fn() }
  // Tests change this object while the service runs. The service sees a change when it next asks
  // isBusy, or at once through pollBusy().
  const state = { isBusy: false }
  const service = new ScreenshotTextService({
    engine,
    isBusy: () => state.isBusy,
    isEnabled: () => true,
    fetchImage,
  })
  onTestFinished(() => service.stop())

  // Lies under "recordings" because the scan accepts paths from that folder alone.
  const path = (name: string) => join(userDataDir, 'recordings/temp/s1/screenshots', name)
  const write = (name: string, text: string) => {
    mkdirSync(dirname(path(name)), { recursive: true })
    writeFileSync(path(name), text)
  }
  const listing = (times: Record<string, number>) =>
    JSON.stringify(Object.entries(times).map(([id, timestamp]) => ({ id, filePath: path(id), timestamp })))
  /** With the pictures "a" and "b". */
  const addSession = (changes: Partial<RecordingSessionRow> = {}, userId: typeof ADA | null = ADA) => {
    write('a', 'Budget for March')
    write('b', 'Café  plans')
    // The fraction in 9000.4 must be gone by the time of a search, which is expected to report
    // exactly 9 seconds.
    createSession(db, userId, {
      session_id: 's1',
      status: 'stopped',
      recording_type: 'screen',
      friendly_name: 'Demo',
      temp_video_path: path('film.webm'),
      screenshots: listing({ a: 4000, b: 9000.4 }),
      ...changes,
    })
  }
  const change = (changes: Partial<RecordingSessionRow>) => updateSession(db, ADA, 's1', changes)
  const rows = () =>
    selectAll(
      db,
      'SELECT screenshot_id AS id, status, attempts, text FROM local_screenshot_text ORDER BY screenshot_id',
    )
  const events = () => selectAll(db, "SELECT event_type, user_id FROM system_events WHERE source = 'screenshot-text'")
  return { db, desktop, service, engine, read, state, path, write, listing, addSession, change, rows, events }
}

/** An encrypted service that stands for the cloud. Returns its origin. */
async function startSecureServer(listener: RequestListener): Promise<string> {
  // The certificate is made for this test and given to setCloudLocation below, so that the
  // download accepts the server.
  const { pem, keyFile } = ensureLocalCertificate(temporaryFolder())
  const server = createServer({ cert: pem, key: readFileSync(keyFile) }, listener).listen(0, 'localhost')
  // close() refuses new connections but waits for open ones, so those are ended as well.
  onTestFinished(() => void server.close().closeAllConnections())
  await once(server, 'listening')
  const apiUrl = `https://localhost:${(server.address() as AddressInfo).port}`
  // Makes "localhost" the allowed host for image links. The check compares host names without
  // ports, so the random port does not matter.
  setCloudLocation({ apiUrl, webUrl: apiUrl, certificate: pem })
  return apiUrl
}

test('the screenshots of a screen recording are read once, and again after a crop', async () => {
  const { service, read, rows, write, listing, addSession, change } = setUp()
  addSession({ status: 'recording' })
  await service.drain()
  // The scan passes over a session that is still recording, so nothing is even queued.
  expect(rows()).toEqual([])

  change({ status: 'stopped' })
  await service.drain()
  await service.drain()
  // Two pictures and two passes after the stop, but two readings: the second pass finds unchanged
  // signatures.
  expect(read).toHaveBeenCalledTimes(2)
  expect(rows()).toMatchObject([{ id: 'a', status: 'done', text: 'Budget for March' }, { text: 'Café  plans' }])

  // The text shrinks from 16 bytes to 5, so the signature differs even if both writes fall into
  // the same millisecond. The new listing leaves out "b", whose row is then pruned.
  write('a', 'March')
  change({ screenshots: listing({ a: 1000 }) })
  await service.drain()
  expect(rows()).toEqual([{ id: 'a', status: 'done', attempts: 0, text: 'March' }])
  // A discarded session counts as having no screenshots, which prunes the remaining row although
  // the file still exists.
  change({ status: 'discarded' })
  await service.drain()
  expect(rows()).toEqual([])
})

test('a recording gets the machine at once, and its end brings the next pass', async () => {
  const { service, engine, read, state, rows, addSession } = setUp()
  addSession()
  // Ties the fake reading to engine.stop(): it hangs until the service stops the engine and then
  // fails, as a reading that was cut off would.
  const stopped = deferred()
  engine.stop.mockImplementation(stopped.resolve)
  read.mockImplementationOnce(async () => {
    await stopped.promise
    throw new Error('stopped')
  })
  const pass = service.drain()
  await waitUntil('the first reading', () => read.mock.calls.length === 1)
  state.isBusy = true
  // Cancels the pass and stops the engine. The rejection then meets an aborted signal, so it is
  // not counted and attempts stays at 0.
  service.pollBusy()
  await pass
  // A pass that is asked for during the recording ends before it reads, hence still one call.
  await service.drain()
  expect(read).toHaveBeenCalledTimes(1)
  expect(rows()).toMatchObject([
    { status: 'pending', attempts: 0 },
    { status: 'pending', attempts: 0 },
  ])
  state.isBusy = false
  // The change from busy to idle asks for a pass after the default delay of one second, so the
  // test waits for it rather than calling drain().
  service.pollBusy()
  await waitUntil('the next pass', () => rows().every((row) => (row as { status: string }).status === 'done'))
})

test('an image that cannot be read is given up after three attempts', async () => {
  const { service, read, rows, events, addSession, listing } = setUp(() => Promise.reject(new Error('bad picture')))
  addSession({ screenshots: listing({ a: 0 }) })
  // Five passes but three readings: the third failure sets the row to "failed", and the last two
  // passes leave it alone.
  for (let pass = 0; pass < 5; pass++) await service.drain()
  expect(read).toHaveBeenCalledTimes(3)
  expect(rows()).toMatchObject([{ status: 'failed', attempts: 3 }])
  // One event for three failures, written when the image is given up.
  expect(events()).toEqual([{ event_type: 'screenshot_text.read_failed', user_id: ADA }])
})

test('an engine that cannot work here is asked once, and nothing is given up', async () => {
  const { service, read, rows, events, addSession } = setUp(() =>
    Promise.reject(new OcrUnavailableError('no_language', 'none')),
  )
  addSession()
  // The first error marks the engine as unavailable. That ends the first pass before its second
  // image and keeps the second pass from reading, so two images and two passes make one call.
  for (let pass = 0; pass < 2; pass++) await service.drain()
  expect([read.mock.calls.length, service.engineStatus()]).toEqual([1, 'unavailable'])
  expect(rows()).toMatchObject([{ status: 'pending', attempts: 0 }, { attempts: 0 }])
  expect(events()).toEqual([{ event_type: 'screenshot_text.engine_unavailable', user_id: ADA }])
})

test('only files of the recordings are read', async () => {
  const { service, read, rows, path, addSession } = setUp()
  const secret = join(temporaryFolder(), 'secret.png')
  writeFileSync(secret, 'secret')
  // "a" lies outside the recordings, and "b" starts inside them but climbs out through its dots.
  // "c" exists, and its unreadable time becomes 0. "d" has no file, and "noise" is no screenshot.
  // That leaves "c" as the one row.
  const list = [
    { id: 'a', filePath: secret, timestamp: 0 },
    { id: 'b', filePath: `${path('..')}/../../../../quorvel.db`, timestamp: 0 },
    { id: 'c', filePath: path('a'), timestamp: 'soon' },
    { id: 'd', filePath: path('missing'), timestamp: 1 },
    'noise',
  ]
  addSession({ screenshots: JSON.stringify(list) })
  // The first pass fails with the file already deleted. The second finds the row still pending but
  // no file to load, and marks it "gone" instead of counting another failure.
  read.mockImplementation(async () => {
    rmSync(path('a'), { force: true })
    throw new Error('gone while it was read')
  })
  for (let pass = 0; pass < 2; pass++) await service.drain()
  expect(rows()).toMatchObject([{ id: 'c', status: 'gone' }])
})

test.each([ADA, null])('a screen recording of %j is read for one account alone', async (owner) => {
  const { desktop, service, read, addSession } = setUp()
  // Serves the page's calls. A null engine stays null, because the default applies to undefined
  // alone, so this service reads nothing itself.
  startScreenshotText({ engine: null })
  addSession({}, owner)
  await service.drain()
  expect(await desktop.screenshotText.search('BUDGET march')).toMatchObject({ total: 1 })
  setCurrentUserId(BEN)
  await service.drain()
  // Still the two readings made for the first account. A session without an owner belongs to
  // whoever read it first, so the second account's pass adds none.
  expect(read).toHaveBeenCalledTimes(2)
  expect(await desktop.screenshotText.search('budget')).toEqual({ ok: true, hits: [], total: 0 })
  setCurrentUserId(null)
  expect(await desktop.screenshotText.search('budget')).toMatchObject({ ok: false, code: 'NO_USER' })
})

test('a hit opens the editor, and the cloud once the recording has arrived there', async () => {
  const { db, desktop, service, addSession, change } = setUp()
  startScreenshotText({ engine: null })
  addSession()
  await service.drain()
  // The picture holds "Café  plans" with two spaces; the excerpt has one. "CAFE" finds it because
  // case and accents are folded on both sides.
  const hit = { title: 'Demo', atSeconds: 9, excerpt: 'Café plans', screenshotId: null }
  const search = () => desktop.screenshotText.search('CAFE')
  expect(await search()).toMatchObject({ hits: [{ ...hit, target: { kind: 'session', sessionId: 's1' } }] })

  // The files are released, so the editor can no longer open the session, and no transcript for m1
  // is cached yet. With nowhere to lead, the hit is left out.
  change({ status: 'uploaded', audio_media_id: 'm1', files_released_at: 1 })
  expect(await search()).toMatchObject({ total: 0 })
  // Links m1 to t1, so the same session text now leads to the cloud and takes its title from
  // there.
  upsertAndPruneTranscripts(db, ADA, [{ id: 't1', mediaId: 'm1', fileName: 'demo.webm', title: 'Our demo' }])
  const target = { kind: 'cloud', transcriptId: 't1' }
  expect(await search()).toMatchObject({ hits: [{ ...hit, title: 'Our demo', target }] })

  // The cloud's own screenshots take over the text, without another reading, and stand for the same slides.
  const shots = [4, 9].map((timestamp) => ({ id: `c${timestamp}`, timestamp, url: null }))
  // The times 4 s and 9 s fit the session's 4000 ms and 9000.4 ms, so both texts are adopted.
  expect(service.registerCloud(ADA, { transcriptId: 't1', mediaIds: ['m1'], shots })).toMatchObject({ adopted: 2 })
  // Session and cloud shots both lead to t1 at second 9 and share one slide, so the total stays 1.
  expect(await search()).toMatchObject({ total: 1, hits: [{ screenshotId: 'c9', atSeconds: 9, target }] })
})

test('the text of another moment is not taken over', async () => {
  const { service, addSession, rows } = setUp()
  addSession({ audio_media_id: 'm1' })
  await service.drain()
  // 4 s fits the first picture, but 5 s does not fit the second at 9000.4 ms. Not even the fitting
  // one is adopted, and the two cloud rows stand beside the two local ones.
  const shots = [4, 5].map((timestamp) => ({ id: `c${timestamp}`, timestamp, url: null }))
  expect(service.registerCloud(ADA, { transcriptId: 't1', mediaIds: ['m1'], shots })).toMatchObject({ adopted: 0 })
  expect(rows()).toHaveLength(4)
})

test('screenshots in the cloud are read through their links, and forgotten when they are deleted there', async () => {
  const { desktop, service, rows, read } = setUp()
  startScreenshotText({ engine: null })
  const asked: (string | undefined)[] = []
  const origin = await startSecureServer(({ url, headers }, reply) => {
    // Notes the authorization header too; "undefined" in the expected list shows that none was
    // sent.
    asked.push(`${url} ${headers.authorization}`)
    // A 403 means an expired link, while a text type under 200 is an ordinary failure. The two are
    // treated differently in the next pass.
    if (url === '/refused') reply.writeHead(403).end()
    else reply.writeHead(200, { 'Content-Type': url === '/page' ? 'text/plain' : 'image/png' }).end(`words of ${url}`)
  })
  const shot = (id: string, timestamp: number) => ({ id, timestamp, url: `${origin}/${id}` })
  const registration = { transcriptId: 't1', mediaIds: [] }
  const shots = [
    shot('refused', 2),
    shot('fine', 1),
    shot('page', 3),
    { id: 'far', timestamp: 4, url: 'https://x.test' },
  ]
  // The link of "far" points to a foreign host. It is stored without its link, so three of the
  // four can be read.
  expect(service.registerCloud(ADA, { ...registration, shots })).toEqual({ readable: 3, adopted: 0 })
  for (let pass = 0; pass < 2; pass++) await service.drain()
  // Over two passes "refused" is asked once, because its link is dropped, and "page" twice,
  // because a failed attempt is tried again. "fine" is done after the first.
  expect(asked.sort()).toEqual(['/fine undefined', '/page undefined', '/page undefined', '/refused undefined'])
  expect(read).toHaveBeenCalledTimes(1)
  // Ordered by time, not by registration. The engine is "unavailable" because the service that
  // answers here was started without one.
  expect(await desktop.screenshotText.list('t1')).toMatchObject({
    engine: 'unavailable',
    items: [
      { screenshotId: 'fine', status: 'done', text: 'words of /fine' },
      { screenshotId: 'refused', status: 'pending', text: null },
      { screenshotId: 'page', status: 'pending' },
      { screenshotId: 'far', status: 'pending' },
    ],
  })

  // A list below the maximum length counts as complete, so the shots missing from it are removed.
  // "fine" keeps its text.
  service.registerCloud(ADA, { ...registration, shots: [shot('fine', 1)] })
  expect(rows()).toMatchObject([{ id: 'fine', status: 'done' }])
})

test('what a page registers is checked', async () => {
  const { desktop, rows } = setUp()
  const engine = { kind: 'test-ocr', recognize: vi.fn(), stop: vi.fn() }
  const { stop } = startScreenshotText({ engine })
  onTestFinished(() => stop?.())
  const register = (value: unknown) => desktop.screenshotText.register(value as never)
  for (const wrong of [undefined, { transcriptId: 'local:abc', shots: [] }, { transcriptId: '../x', shots: [] }]) {
    expect(await register(wrong)).toMatchObject({ ok: false, code: 'BAD_INPUT' })
  }
  // The entry with "a/b" as its id and the one that is no object are dropped, and the unusable
  // mediaIds does not fail the call. The negative time is accepted and sorts "s2" before "s1".
  const shots = [{ id: 's1', timestamp: 4.5, url: 'https://a' }, { id: 'a/b' }, { id: 's2', timestamp: -3 }, 'noise']
  expect(await register({ transcriptId: 't1', mediaIds: 'none', shots })).toEqual({
    ok: true,
    engine: 'ready',
    items: ['s2', 's1'].map((screenshotId) => ({ screenshotId, status: 'pending', text: null })),
  })
  expect(rows()).toHaveLength(2)
})

test.each([
  ['https://api.quorvel.test/r2/x.png', true],
  ['https://storage.api.quorvel.test/x.png?signature=1', true],
  ['http://api.quorvel.test/x.png', false],
  ['https://api.quorvel.test.evil.test/x.png', false],
  ['https://evil-api.quorvel.test/x.png', false],
  ['https://api.quorvel.test@evil.test/x.png', false],
  ['file:///etc/passwd', false],
  ['x', false],
])('the link %s is fetched: %s', (url, isAllowed) => {
  setCloudLocation({ apiUrl: 'https://api.quorvel.test', webUrl: 'https://quorvel.test' })
  expect(isAllowedImageUrl(url)).toBe(isAllowed)
})
