import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { removeFolder } from '@test/fixtures/remove-folder'
import { signIn } from '@test/journeys/support/account-steps'
import { RunningApp } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import type { Figure } from './figures'

/** Measures in the real application, signed in to an account with this many recordings. */
export async function withLibraryOf(recordings: number, measure: (page: Page) => Promise<Figure[]>): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const cloud = await TestCloud.create(join(folder, 'cloud'))
  const account = await cloud.createAccount()
  seedTranscripts(cloud, account, recordings)
  const app = new RunningApp({ home: folder, apiUrl: cloud.url })
  try {
    const page = await app.mainPage()
    await signIn(page, account)
    return await measure(page)
  } finally {
    await app.dispose()
    await cloud.stop()
    await removeFolder(folder)
  }
}
