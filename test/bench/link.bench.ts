/** The Transcribe page sends the sound of a long link without holding it in memory. */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { MINUTE } from '@shared/time/durations'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { installYtdlp } from '@test/fixtures/installed-ytdlp'
import { removeFolder } from '@test/fixtures/remove-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { signIn } from '@test/journeys/support/account-steps'
import { RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import type { Figure } from './figures'
import { memoryOfTree } from './process-memory'

/**
 * Plays the downloader as a shell script. It shifts its arguments until `--output` comes first, so
 * that `$2` is the output path. `%%-%*` cuts that path at its first `-%`, and `-Talk.mp3` takes
 * the place of the rest. The backslash keeps `${2…}` for the shell instead of the template string.
 */
const DOWNLOADS_512_MB = `while [ "$1" != --output ]; do shift; done; truncate -s 512M "\${2%%-%*}-Talk.mp3"`

export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const cloud = await TestCloud.create(join(home, 'cloud'))
  installYtdlp(userDataDirOf(home), DOWNLOADS_512_MB)
  const app = new RunningApp({ home, apiUrl: cloud.url })
  try {
    const page = await app.mainPage()
    await signIn(page, await cloud.createAccount())
    await page.locator('[data-new-menu-trigger]').click()
    await page.getByRole('menuitem', { name: 'Paste a link' }).click()
    await page.getByRole('main').getByRole('textbox').fill('https://talks.example/long')

    const browser = app.childPids(/remote-debugging-pipe/)[0]
    // Read before Enter, so that what the browser already holds for the open page does not count
    // as growth.
    const before = memoryOfTree(browser)
    let growth = 0
    await page.keyboard.press('Enter')
    await waitUntil(
      'the upload',
      () => {
        // Keeps the peak, since memory that is freed before the upload completes would not show in
        // a reading at the end.
        growth = Math.max(growth, memoryOfTree(browser) - before)
        return cloud.requestsTo('/upload/complete')[0]?.status === 200
      },
      10 * MINUTE,
    )
    return [{ name: 'what the browser grows by while 512 MB are sent', value: growth, unit: 'MB', atMost: 150 }]
  } finally {
    // The app goes first, while its cloud still answers, and the folder last, since both keep
    // their data in it.
    await app.dispose()
    await cloud.stop()
    await removeFolder(home)
  }
}
