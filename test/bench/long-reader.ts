/*
 * Prepares a signed-in application that shows a recording of four hours, and hands its page to the
 * caller's measurement. The recording is put into the database and the files before the
 * application starts, under the account that then signs in. Afterwards the application, the cloud
 * and the folder go in this order, also when the measurement fails.
 */
import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { asStagingId } from '@shared/ids'
import { HOUR, SECOND } from '@shared/time/durations'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { longTranscript, writeLongSilence } from '@test/fixtures/long-recording'
import { removeFolder } from '@test/fixtures/remove-folder'
import { signIn } from '@test/journeys/support/account-steps'
import { type AppOptions, RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import type { Figure } from './figures'

export const LONG_ID = asStagingId('long')
/**
 * Both durations are in milliseconds, so this is 14,400 seconds.
 */
export const LONG_DURATION = (4 * HOUR) / SECOND
export const LONG_WORDS = 45_000

/** Measures in the real application, on the page of a recording of four hours that is kept on this computer. */
export async function withLongReader(
  options: Partial<AppOptions>,
  measure: (page: Page, app: RunningApp) => Promise<Figure[]>,
): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const cloud = await TestCloud.create(join(home, 'cloud'))
  const account = await cloud.createAccount()
  addLongRecording(userDataDirOf(home), account.id)
  const app = new RunningApp({ ...options, home, apiUrl: cloud.url })
  try {
    const page = await app.mainPage()
    await signIn(page, account)
    // Changes only the hash, so the page is not loaded again. The wait for the reader's tab shows
    // that the recording has opened.
    await page.evaluate((id) => {
      location.hash = `#/transcript/local/${id}`
    }, LONG_ID)
    await page.locator('[data-reader-tab=transcript]').waitFor()
    // The `await` matters: without it the application would be closed while `measure` still runs.
    return await measure(page, app)
  } finally {
    await app.dispose()
    await cloud.stop()
    await removeFolder(home)
  }
}

function addLongRecording(userDataDir: string, userId: string): void {
  mkdirSync(userDataDir, { recursive: true })
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  const segments = longTranscript({ words: LONG_WORDS, duration: LONG_DURATION })
  const file = { clientStagingId: LONG_ID, title: 'Long day', durationSeconds: LONG_DURATION, segments }
  const row = { sync_scope: 'local', duration_seconds: LONG_DURATION } as const
  const { audioPath } = addLocalRecording(db, userDataDir, userId, file, row)
  writeLongSilence(audioPath, LONG_DURATION)
  // Closed here, so that the application is the only one to hold the database.
  db.close()
}
