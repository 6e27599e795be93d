/** Sending a large film from the page, beside a bare program that streams the same file to the same service. */
import { mkdirSync, mkdtempSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { createSession } from '@main/database/uploads/recording-sessions'
import { MINUTE } from '@shared/time/durations'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { removeFolder } from '@test/fixtures/remove-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { signIn } from '@test/journeys/support/account-steps'
import { RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import { streamBare } from './bare-upload'
import { compare, type Figure, time } from './figures'
import { memoryOfTree } from './process-memory'

const FILM_BYTES = 512 * 1024 ** 2
/**
 * Also the number of films that are prepared, since every round uses one up.
 */
const ROUNDS = 3

export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const cloud = await TestCloud.create(join(home, 'cloud'))
  const account = await cloud.createAccount()
  // The films are entered before the application starts, while nothing else has the database open.
  const films = addFilms(userDataDirOf(home), account.id)
  const app = new RunningApp({ home, apiUrl: cloud.url })
  try {
    const page = await app.mainPage()
    await signIn(page, account)
    // The browser is picked out of the child processes by a switch on its command line, and its
    // whole process tree is measured.
    const browser = app.childPids(/remote-debugging-pipe/)[0]
    // Outlives the rounds and keeps the largest growth seen in any of them.
    let growth = 0

    async function sendFilm(): Promise<number> {
      // Taken anew for each film, so memory kept from an earlier round is not counted as growth
      // again.
      const before = memoryOfTree(browser)
      const timer = setInterval(() => {
        growth = Math.max(growth, memoryOfTree(browser) - before)
      }, 500)
      // The position of the next completion request. After two films it is 3, and the wait looks
      // at index 2, where there is nothing until that request arrives.
      const answered = cloud.requestsTo('/upload/complete').length + 1
      const elapsed = await time(async () => {
        await send(page, films.shift() ?? '', account.id)
        await waitUntil(
          'the upload',
          () => cloud.requestsTo('/upload/complete')[answered - 1]?.status === 200,
          10 * MINUTE,
        )
      })
      // Stopped as soon as the film has arrived, so that the bare program's turn is not sampled.
      clearInterval(timer)
      return elapsed
    }

    // The bare program gets a file of the same size, written again for each of its rounds at the
    // same path.
    const { ours, baseline, ratio } = await compare(ROUNDS, sendFilm, () =>
      streamBare(cloud, account, writeFilm(join(home, 'film')), 'video/webm'),
    )
    return [
      {
        name: 'sending a film of 512 MB, beside a bare program',
        value: ratio,
        unit: '×',
        atMost: 1.2,
        detail: `${(ours / 1000).toFixed(1)} s and ${(baseline / 1000).toFixed(1)} s`,
      },
      { name: 'what the browser grows by meanwhile', value: growth, unit: 'MB', atMost: 150 },
    ]
  } finally {
    await app.dispose()
    await cloud.stop()
    await removeFolder(home)
  }
}

/** One screen recording for each round. Returns their ids. */
function addFilms(userDataDir: string, userId: string): string[] {
  mkdirSync(userDataDir, { recursive: true })
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  const ids = Array.from({ length: ROUNDS }, (_, index) => `film-${index}`)
  for (const id of ids) {
    const folder = join(userDataDir, 'recordings/temp', id)
    mkdirSync(folder, { recursive: true })
    // The field is called mp4_path but takes the path of a webm file here.
    const film = { temp_dir: folder, mp4_path: writeFilm(join(folder, 'recording.webm')), duration_sec: 60 }
    createSession(db, userId, { session_id: id, status: 'stopped', recording_type: 'screen', ...film })
  }
  db.close()
  return ids
}

function writeFilm(path: string): string {
  // Truncating needs a file that exists, so an empty one is made first. It then grows to 512 MB of
  // zero bytes without their being written one by one.
  writeFileSync(path, '')
  truncateSync(path, FILM_BYTES)
  return path
}

async function send(page: Page, sessionId: string, userId: string): Promise<void> {
  // A page function takes a single argument, so both ids travel in one array. The constant type
  // keeps it a pair.
  await page.evaluate(
    async ([id, userId]) => {
      await desktopAPI.uploadQueue.enqueue({ id, session_id: id, friendly_name: `${id}.webm`, phase: 'video' })
      // As another window announces what it has queued.
      new BroadcastChannel('quorvel-uploads').postMessage({ userId, message: 'changed' })
    },
    [sessionId, userId] as const,
  )
}
