/** Sending a large film from the page, beside a bare program that streams the same file to the same service. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { createSession } from '@main/database/uploads/recording-sessions'
import type { StartedUpload } from '@shared/cloud/uploads'
import { MINUTE } from '@shared/time/durations'
import { type TestAccount, TestCloud } from '@test/fixtures/cloud/test-cloud'
import { removeFolder } from '@test/fixtures/remove-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { signIn } from '@test/journeys/support/account-steps'
import { RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import { compare, type Figure, time } from './figures'
import { memoryOfTree } from './process-memory'

const FILM_BYTES = 512 * 1024 ** 2
const ROUNDS = 3

export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const cloud = await TestCloud.create(join(home, 'cloud'))
  const account = await cloud.createAccount()
  const films = addFilms(userDataDirOf(home), account.id)
  const app = new RunningApp({ home, apiUrl: cloud.url })
  try {
    const page = await app.mainPage()
    await signIn(page, account)
    const browser = app.childPids(/remote-debugging-pipe/)[0]
    let growth = 0

    async function sendFilm(): Promise<number> {
      const before = memoryOfTree(browser)
      const timer = setInterval(() => {
        growth = Math.max(growth, memoryOfTree(browser) - before)
      }, 500)
      const answered = cloud.requestsTo('/upload/complete').length + 1
      const elapsed = await time(async () => {
        await send(page, films.shift() ?? '', account.id)
        await waitUntil(
          'the upload',
          () => cloud.requestsTo('/upload/complete')[answered - 1]?.status === 200,
          10 * MINUTE,
        )
      })
      clearInterval(timer)
      return elapsed
    }

    const { ours, baseline, ratio } = await compare(ROUNDS, sendFilm, () =>
      streamFilm(cloud, account, join(home, 'film')),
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
    const film = { temp_dir: folder, mp4_path: writeFilm(join(folder, 'recording.webm')), duration_sec: 60 }
    createSession(db, userId, { session_id: id, status: 'stopped', recording_type: 'screen', ...film })
  }
  db.close()
  return ids
}

function writeFilm(path: string): string {
  writeFileSync(path, '')
  truncateSync(path, FILM_BYTES)
  return path
}

async function send(page: Page, sessionId: string, userId: string): Promise<void> {
  await page.evaluate(
    async ([id, userId]) => {
      await desktopAPI.uploadQueue.enqueue({ id, session_id: id, friendly_name: `${id}.webm`, phase: 'video' })
      // As another window announces what it has queued.
      new BroadcastChannel('quorvel-uploads').postMessage({ userId, message: 'changed' })
    },
    [sessionId, userId] as const,
  )
}

/** The service takes a large file only in parts. They come from a process of its own, as the browser is one. */
async function streamFilm(cloud: TestCloud, account: TestAccount, path: string): Promise<number> {
  writeFilm(path)
  return time(async () => {
    const file = { filename: 'film.webm', contentType: 'video/webm', sizeBytes: FILM_BYTES }
    const { mediaId, multipartUpload } = (await cloud.call<StartedUpload>(account, 'POST', '/upload/start', file)).body
    const child = spawn(process.execPath, ['-e', STREAM, path], { stdio: ['pipe', 'inherit', 'inherit'] })
    child.stdin.end(JSON.stringify(multipartUpload))
    const [code] = await once(child, 'exit')
    if (code !== 0) throw new Error('The bare requests failed')
    await cloud.call(account, 'POST', '/upload/complete', { mediaId, skipAutoTranscription: true })
  })
}

const STREAM = `
  const { createReadStream, readFileSync, statSync } = require('fs')
  const { parts, partSizeBytes } = JSON.parse(readFileSync(0, 'utf8'))
  const [, path] = process.argv
  const { size } = statSync(path)
  const put = ({ url, partNumber }) => new Promise((resolve, reject) => {
    const start = (partNumber - 1) * partSizeBytes
    const end = Math.min(start + partSizeBytes, size)
    const request = require('http').request(url, { method: 'PUT', headers: { 'Content-Length': end - start } })
    request.on('error', reject).on('response', (reply) => {
      reply.resume().on('end', reply.statusCode === 200 ? resolve : () => reject(new Error(reply.statusCode)))
    })
    createReadStream(path, { start, end: end - 1, highWaterMark: 1024 * 1024 }).pipe(request)
  })
  void (async () => {
    for (const part of parts) await put(part)
  })()`
