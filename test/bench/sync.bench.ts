/** Sending recordings of this computer to the cloud: many small ones, a large one, and none. */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, truncateSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { asStagingId } from '@shared/ids'
import { MINUTE, SECOND } from '@shared/time/durations'
import { type TestAccount, TestCloud } from '@test/fixtures/cloud/test-cloud'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { removeFolder } from '@test/fixtures/remove-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { signIn } from '@test/journeys/support/account-steps'
import { RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import { streamBare } from './bare-upload'
import { compare, type Figure, time } from './figures'

const GIGABYTE = 1024 ** 3
const MB = 1024 ** 2
/**
 * The large upload also keeps one recording more than this, so that the cut has one that no round
 * has sent.
 */
const ROUNDS = 3
/**
 * The window over which use at rest is measured. As it is one minute, the bytes counted in it are
 * already a rate a minute.
 */
const IDLE_MS = MINUTE

export default async function (): Promise<Figure[]> {
  // The three groups run one after another, so none of them takes cores or disk from the next
  // while it is being timed.
  return [...(await measureRuns()), ...(await measureLargeUpload()), ...(await measureRest())]
}

interface Computer {
  app: RunningApp
  page: Page
  cloud: TestCloud
  account: TestAccount
  paths: string[]
}

/** A computer that keeps this many recordings, with the library on screen. */
async function withRecordings<Result>(
  count: number,
  measure: (computer: Computer) => Promise<Result>,
  { isSignedIn = true } = {},
): Promise<Result> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const cloud = await TestCloud.create(join(home, 'cloud'))
  const account = await cloud.createAccount()
  const userDataDir = userDataDirOf(home)
  // The database is filled and closed before the application starts and opens the same file.
  const paths = keepRecordings(userDataDir, account, count)
  const app = new RunningApp({ home, apiUrl: cloud.url, controlled: true, env: { NODE_OPTIONS: '--expose-gc' } })
  try {
    const page = await app.mainPage()
    if (isSignedIn) {
      await signIn(page, account)
      await page.locator('[data-nav=all]').click()
    }
    return await measure({ app, page, cloud, account, paths })
  } finally {
    // The application goes before the service that it talks to, and the folder goes last, because
    // the data of both lies inside it.
    await app.dispose()
    await cloud.stop()
    await removeFolder(home)
  }
}

function keepRecordings(userDataDir: string, account: TestAccount, count: number): string[] {
  mkdirSync(userDataDir, { recursive: true })
  const text = 'The railing will be larch with covered screws.'
  // Segments of 4 s without gaps, from 0 to 4 up to 796 to 800, so each recording has 800 s of
  // transcript.
  const segments = Array.from({ length: 200 }, (_, index) => ({ start: index * 4, end: index * 4 + 4, text }))
  const paths: string[] = []
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  // One transaction around all the inserts saves a commit for each recording. It returns a
  // function, which the last line of the statement calls at once.
  db.transaction(() => {
    for (let index = 0; index < count; index++) {
      // The ids run from recording-0 upwards. The measurements build the same ids again to say
      // what is to be sent, so the pattern has to stay the same in all places.
      const recording = { clientStagingId: `recording-${index}`, title: `Meeting ${index}`, segments }
      paths.push(addLocalRecording(db, userDataDir, account.id, recording, { sync_scope: 'local' }).audioPath)
    }
  })()
  db.close()
  return paths
}

async function measureRuns(): Promise<Figure[]> {
  // Each count gets a computer and a cloud of its own, so the thousand do not find anything that
  // the hundred left behind.
  const run = (count: number) =>
    withRecordings(count, async ({ app, page }) => {
      const items = Array.from({ length: count }, (_, index) => ({
        clientStagingId: asStagingId(`recording-${index}`),
      }))
      await app.control.startLoadMeter()
      const ms = await time(async () => {
        // The function runs inside the page and cannot see variables from here, which is why the
        // items are handed over as an argument.
        await page.evaluate((items) => desktopAPI.offline.queue.bulkSyncEnqueue({ items, level: 'text' }), items)
        await waitUntil(
          'the run',
          async () => {
            // There may be no bulk run in the state. Then the comparison is with undefined, which
            // never equals the count, and the wait goes on.
            const { bulk } = await page.evaluate(() => desktopAPI.offline.sync.getQueueState())
            return bulk?.done === count
          },
          20 * MINUTE,
        )
      })
      return { ms, load: await app.control.stopLoadMeter() }
    })
  const hundred = await run(100)
  const thousand = await run(1000)
  const { ms, computingMs, waitingForCoreMs } = thousand.load.longestStall
  // Ten times the recordings should take about ten times as long, so 11 leaves a tenth for costs
  // that grow faster. With 6 s for the hundred, the thousand may take 66 s. Load is reported from
  // the larger run alone.
  return [
    {
      name: 'sending 1,000 recordings, beside 100',
      value: thousand.ms / hundred.ms,
      unit: '×',
      atMost: 11,
      detail: `${(thousand.ms / SECOND).toFixed(1)} s and ${(hundred.ms / SECOND).toFixed(1)} s`,
    },
    {
      name: 'the most that the main process computes at a stretch meanwhile',
      value: thousand.load.longestComputingMs,
      unit: 'ms',
      atMost: 50,
      detail: `longest stall ${ms.toFixed(0)} ms: ${computingMs.toFixed(0)} computing, ${waitingForCoreMs.toFixed(0)} waiting for a core`,
    },
  ]
}

function measureLargeUpload(): Promise<Figure[]> {
  return withRecordings(ROUNDS + 1, async ({ app, page, cloud, account, paths }) => {
    // Truncating to a larger size lengthens the file with zero bytes, which gives 1 GB of audio
    // without having to write it.
    for (const path of paths) truncateSync(path, GIGABYTE)
    let growth = 0
    // Shared by the rounds and the cut, and never set back: each call of send takes the next
    // recording, because one that has already been sent would not measure an upload.
    let next = 0
    const send = () =>
      page.evaluate(
        (id) => desktopAPI.offline.queue.syncToCloudNow(id, null, 'audio'),
        asStagingId(`recording-${next++}`),
      )
    // Counts only the requests that were answered with 200. Callers note the count before they
    // send and wait until it has risen.
    const arrivals = () => cloud.requestsTo('/recover-offline').filter(({ status }) => status === 200).length

    const { ours, baseline, ratio } = await compare(
      ROUNDS,
      async () => {
        await app.control.startLoadMeter()
        const known = arrivals()
        const ms = await time(async () => {
          // The reply is awaited after the arrival has been seen, so the time covers both the
          // upload and the answer to the page.
          const reply = send()
          await waitUntil('the upload', () => arrivals() > known, 10 * MINUTE)
          await reply
        })
        // The meter starts anew in each round, and the worst round is the one reported.
        growth = Math.max(growth, (await app.control.stopLoadMeter()).growthBytes)
        return ms
      },
      () => streamBare(cloud, account, paths[0] ?? '', 'audio/wav'),
    )

    // The rounds have left their own uploads in the list of requests. Everything before this index
    // is skipped, so parts holds the last upload alone.
    const sentBefore = cloud.requestsTo('/uploads/').length
    const parts = () => cloud.requestsTo('/uploads/').slice(sentBefore)
    const known = arrivals()
    const reply = send()
    // The limit belongs to the size of the file: if 64 is half, 1 GB goes out in 128 parts of 8
    // MB.
    await waitUntil('half of the parts', () => parts().length > 64, MINUTE)
    await cloud.stop()
    // Read once the service has stopped, when no more parts can be confirmed. Parts without a 200
    // are left out, since they may rightly be sent again.
    const confirmed = parts().flatMap(({ path, status }) => (status === 200 ? [path] : []))
    // Marks where the requests after the cut begin. This needs the list of requests to outlive the
    // stop and the start.
    const sentUntilCut = parts().length
    await cloud.start()
    await waitUntil('the rest', () => arrivals() > known, 10 * MINUTE)
    await reply
    // A part is known by its path: one that was confirmed before the cut and turns up again after
    // it has been sent twice.
    const repeated = parts()
      .slice(sentUntilCut)
      .filter(({ path }) => confirmed.includes(path))
    return [
      {
        name: 'sending 1 GB, beside a bare program',
        value: ratio,
        unit: '×',
        atMost: 1.2,
        detail: `${(ours / SECOND).toFixed(1)} s and ${(baseline / SECOND).toFixed(1)} s`,
      },
      { name: 'what the main process grows by meanwhile', value: growth / MB, unit: 'MB', atMost: 100 },
      {
        name: 'confirmed parts that are sent again after a cut',
        value: repeated.length,
        unit: '',
        atMost: 0,
        detail: `${confirmed.length} were confirmed`,
      },
    ]
  })
}

/** What a signed-in user adds, who has nothing to send. */
async function measureRest(): Promise<Figure[]> {
  const rest = async ({ app }: Computer) => {
    // What the start left behind is collected about a minute later, whether it was collected before or not.
    await new Promise((resolve) => setTimeout(resolve, 1.5 * IDLE_MS))
    const before = readUse(app.process.pid)
    await new Promise((resolve) => setTimeout(resolve, IDLE_MS))
    const after = readUse(app.process.pid)
    // Processor time as a share of the window: 600 ms in 60,000 ms is 1 %. The limit of 0.2 %
    // therefore allows 120 ms a minute.
    return { share: (100 * (after.ms - before.ms)) / IDLE_MS, bytes: after.bytes - before.bytes }
  }
  // The second computer runs inside the first, so both rest during the same minutes and whatever
  // else the machine does touches them alike. Only their difference counts.
  const [signedIn, signedOut] = await withRecordings(1000, (one) =>
    withRecordings(1000, (other) => Promise.all([rest(one), rest(other)]), { isSignedIn: false }),
  )
  return [
    {
      name: 'computing with nothing to send',
      value: signedIn.share - signedOut.share,
      unit: '% of a core',
      atMost: 0.2,
      detail: `${signedIn.share.toFixed(2)} %, and ${signedOut.share.toFixed(2)} % with nobody signed in`,
    },
    {
      name: 'written to the disk meanwhile',
      value: (signedIn.bytes - signedOut.bytes) / 1024,
      unit: 'KB a minute',
      atMost: 0,
      detail: `${signedIn.bytes / 1024} KB, and ${signedOut.bytes / 1024} KB with nobody signed in`,
    },
  ]
}

/**
 * Reads the totals since the process began from the proc file system of Linux, so a caller
 * subtracts two readings. Without a pid the folder does not exist and the first read throws.
 */
function readUse(pid: number | undefined): { ms: number; bytes: number } {
  const threads = readdirSync(`/proc/${pid}/task`)
  // The first number in schedstat is the time spent on a core, in nanoseconds and for one thread.
  // Hence the sum over all threads and the division by 1e6.
  const times = threads.map((id) => Number(readFileSync(`/proc/${pid}/task/${id}/schedstat`, 'utf8').split(' ')[0]))
  // The anchor at the start of a line matters: the file also has cancelled_write_bytes, which ends
  // in the same words.
  const bytes = Number(/^write_bytes: (\d+)/m.exec(readFileSync(`/proc/${pid}/io`, 'utf8'))?.[1])
  return { ms: times.reduce((sum, each) => sum + each, 0) / 1e6, bytes }
}
