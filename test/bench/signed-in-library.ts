/*
 * Prepares a cloud, an account and its recordings in a temporary folder, starts the application on
 * them, signs in and only then hands the page to the caller's measurement. Its figures are
 * returned as they are. Whatever the account or this computer should hold is put there before the
 * application starts, and everything is taken down again even if the measurement fails.
 */
import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { transaction } from '@main/database/statements'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { type TestAccount, TestCloud } from '@test/fixtures/cloud/test-cloud'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { removeFolder } from '@test/fixtures/remove-folder'
import { signIn } from '@test/journeys/support/account-steps'
import { type AppOptions, RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import type { Figure } from './figures'

/**
 * The application's own options may be given too, but `home` and `apiUrl` are always replaced.
 */
interface LibraryOptions extends Partial<AppOptions> {
  /** Adds what the account has besides its recordings. */
  seed?(cloud: TestCloud, account: TestAccount): void
  /** Titles of further recordings, which are only on this computer. */
  onlyHere?: string[]
}

/** Measures in the real application, signed in to an account with this many recordings. */
export async function withLibraryOf(
  recordings: number,
  measure: (page: Page, app: RunningApp) => Promise<Figure[]>,
  { seed, onlyHere = [], ...options }: LibraryOptions = {},
): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const cloud = await TestCloud.create(join(folder, 'cloud'))
  const account = await cloud.createAccount()
  seedTranscripts(cloud, account, recordings)
  seed?.(cloud, account)
  // Needs the id of the account, and has to be done before the application opens the same
  // database.
  if (onlyHere.length > 0) addRecordingsHere(userDataDirOf(folder), account.id, onlyHere)
  // The two fixed options come after the spread, so no caller can lead the application out of the
  // temporary folder.
  const app = new RunningApp({ ...options, home: folder, apiUrl: cloud.url })
  try {
    const page = await app.mainPage()
    await signIn(page, account)
    return await measure(page, app)
  } finally {
    // The application goes before the cloud it talks to, and the folder that holds the files of
    // both goes last.
    await app.dispose()
    await cloud.stop()
    await removeFolder(folder)
  }
}

function addRecordingsHere(userDataDir: string, userId: string, titles: string[]): void {
  mkdirSync(userDataDir, { recursive: true })
  // The application has not run in this folder yet, so the database is created and brought to its
  // schema here.
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  transaction(db, () => {
    for (const [index, title] of titles.entries()) {
      // The id comes from the position, so two recordings may bear the same title.
      const file = { clientStagingId: `here-${index}`, title }
      addLocalRecording(db, userDataDir, userId, file, { sync_scope: 'local' })
    }
  })
  db.close()
}
