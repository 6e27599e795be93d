/** What stays in the page's memory of the recordings that were opened in it. */
import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { toMilliseconds } from '@shared/time/durations'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { type TestAccount, TestCloud } from '@test/fixtures/cloud/test-cloud'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { longTranscript } from '@test/fixtures/long-recording'
import { removeFolder } from '@test/fixtures/remove-folder'
import { signIn } from '@test/journeys/support/account-steps'
import { RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import type { Figure } from './figures'
import { inspectPage, readHeapBytes } from './page-use'

/**
 * The sum with WARM_UP has to be even, because half of the recordings are local and half are in
 * the cloud.
 */
const OPENED = 50
/** The first ones also load the page's code, and the latest few are kept. */
const WARM_UP = 12
const DURATION = 3600
const SEGMENTS = longTranscript({ words: 11_000, duration: DURATION })
const MB = 2 ** 20

interface Opened {
  title: string
  path: string
}

/**
 * Both halves are in place before the application starts. They are then opened in turn, one local
 * and one from the cloud, so the warm-up has 6 of each kind and the measured part 25 of each.
 */
export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const cloud = await TestCloud.create(join(home, 'cloud'))
  const account = await cloud.createAccount()
  // The local recordings are stored under the account's id, so the account must exist first.
  // addHere also closes the database before the application opens it.
  const [here, there] = [addHere(userDataDirOf(home), account.id), addToCloud(cloud, account)]
  const app = new RunningApp({ home, apiUrl: cloud.url })
  try {
    const page = await app.mainPage()
    await signIn(page, account)
    return await measure(
      page,
      here.flatMap((recording, index) => [recording, there[index] ?? recording]),
    )
  } finally {
    // The application ends before the cloud service it talks to, and the folder that both write to
    // goes last.
    await app.dispose()
    await cloud.stop()
    await removeFolder(home)
  }
}

function addHere(userDataDir: string, userId: string): Opened[] {
  mkdirSync(userDataDir, { recursive: true })
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  // (12 + 50) / 2 makes 31 recordings, from here-0 to here-30. The id is also the title, by which
  // open recognises the page.
  const ids = Array.from({ length: (WARM_UP + OPENED) / 2 }, (_, index) => `here-${index}`)
  for (const clientStagingId of ids) {
    const file = { clientStagingId, title: clientStagingId, durationSeconds: DURATION, segments: SEGMENTS }
    addLocalRecording(db, userDataDir, userId, file, { sync_scope: 'local' })
  }
  db.close()
  return ids.map((id) => ({ title: id, path: `/transcript/local/${id}` }))
}

function addToCloud(cloud: TestCloud, account: TestAccount): Opened[] {
  // Local recordings take the times in seconds, the cloud's seeds in milliseconds. Both come from
  // SEGMENTS, so a recording weighs the same on either side. A segment without words gets an empty
  // list.
  const segments = SEGMENTS.map(({ start, end, words = [], ...line }) => ({
    ...line,
    start: toMilliseconds(start),
    end: toMilliseconds(end),
    words: words.map((word) => ({ ...word, start: toMilliseconds(word.start), end: toMilliseconds(word.end) })),
  }))
  const meetings = Array.from({ length: (WARM_UP + OPENED) / 2 }, (_, index) => ({
    name: `there-${index}`,
    durationSec: DURATION,
    segments,
  }))
  return seedTranscripts(cloud, account, meetings).map(({ id, name }) => ({ title: name, path: `/transcripts/${id}` }))
}

async function measure(page: Page, recordings: Opened[]): Promise<Figure[]> {
  const devTools = await inspectPage(page)
  // The heap is read first because that collects the garbage: elements freed by it are then no
  // longer counted.
  const read = async () => {
    const bytes = await readHeapBytes(devTools)
    const { nodes } = await devTools.send('Memory.getDOMCounters')
    return { bytes, nodes }
  }
  for (const recording of recordings.slice(0, WARM_UP)) await open(page, recording)
  const before = await read()
  for (const recording of recordings.slice(WARM_UP)) await open(page, recording)
  const after = await read()
  return [
    {
      name: `growth of the page's heap over ${OPENED} opened recordings`,
      value: (after.bytes - before.bytes) / MB,
      unit: 'MB',
      atMost: 5,
      detail: `from ${(before.bytes / MB).toFixed(0)} MB`,
    },
    { name: 'its elements afterwards', value: after.nodes / before.nodes, unit: '×', atMost: 1.1 },
  ]
}

async function open(page: Page, { title, path }: Opened): Promise<void> {
  await page.evaluate((path) => {
    // Changing the hash keeps the document loaded. A new load would start with a fresh heap and
    // hide any growth.
    location.hash = `#${path}?tab=transcript`
  }, path)
  // The title comes first: the transcript of the recording before may still be on screen and no
  // longer busy, which would end the second wait too early.
  await page.locator(`h1[title="${title}"]`).waitFor()
  await page.locator('[data-reader-transcript][aria-busy=false]').waitFor()
}
