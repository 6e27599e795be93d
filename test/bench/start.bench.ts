/*
 * Gives three figures: the time to the first window against a bare one, the time to Home with a
 * full cache against an empty one, and the compressed size of the first scripts. For the first two
 * the application is started and quit anew in every round, with profiles that were made
 * beforehand. The third only reads the built files.
 */
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { removeFolder } from '@test/fixtures/remove-folder'
import { startVirtualDisplay, type VirtualDisplay } from '@test/fixtures/virtual-display'
import { waitUntil } from '@test/fixtures/wait-until'
import { signIn } from '@test/journeys/support/account-steps'
import { buildDir, RunningApp } from '@test/journeys/support/running-app'
import { openBareWindow, windowTitled } from './bare-window'
import { compare, type Figure, time } from './figures'

const ROUNDS = 9
const RECORDINGS = 10_000

export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  try {
    // One after the other, so that no measurement takes the processor from another.
    return [await firstWindow(folder), await fullLibrary(folder), firstScript()]
  } finally {
    await removeFolder(folder)
  }
}

async function firstWindow(folder: string): Promise<Figure> {
  const display = await startVirtualDisplay()
  const ours = async () => {
    const app = new RunningApp({ home: join(folder, 'headed'), display })
    // The clock stops as soon as a window of this title is on the display. Waiting for the page
    // and quitting are left out of the time.
    const ms = await time(() => windowTitled(display, 'Quorvel'))
    await app.mainPage()
    // Each round must end its application, or the next would find the old window at once and
    // measure nothing.
    await app.quit()
    return ms
  }
  const bare = () => timeBareWindow(folder, display)
  try {
    // The first start of each makes its profile.
    await compare(1, ours, bare)
    // Node.js, our first code and the folder of the profile take 170 ms before the browser is started. Ours opens its
    // window only when it is told to, which takes 200 ms more than a window that comes with the start. The faster
    // the machine opens a bare one, the more that weighs.
    return ratio('start to first window, against a bare window', 2, await compare(ROUNDS, ours, bare))
  } finally {
    await display.stop()
  }
}

/**
 * Closing is outside the time, as quitting is on our side.
 */
async function timeBareWindow(folder: string, display: VirtualDisplay): Promise<number> {
  const window = openBareWindow(folder, display)
  const ms = await time(window.shown)
  await window.close()
  return ms
}

async function fullLibrary(folder: string): Promise<Figure> {
  const cloud = await TestCloud.create(join(folder, 'cloud'))

  // Does the slow part once and returns the function that is timed: the account is filled, signed
  // in to and its list cached in a first run, which then quits.
  async function prepare(name: string, recordings: number): Promise<() => Promise<number>> {
    // The first run and all the timed ones share this home, which is how the later ones find the
    // sign-in and the cache.
    const computer = { home: join(folder, name), apiUrl: cloud.url }
    const account = await cloud.createAccount({ email: `${name}@example.com` })
    seedTranscripts(cloud, account, recordings)
    const first = new RunningApp(computer)
    const page = await first.mainPage()
    await signIn(page, account)
    await page.locator('[data-nav=all]').click()
    const cached = () => page.evaluate(async () => (await desktopAPI.cache.getTranscripts()).length)
    // Quitting sooner could leave a part of the list uncached. With no recordings 0 equals 0, and
    // the wait ends at once.
    await waitUntil('the cached list', async () => (await cached()) === recordings)
    await first.quit()

    return async () => {
      const app = new RunningApp(computer)
      // Home counts as reached when the page has both the user menu and a heading.
      const ms = await time(async () => {
        await (await app.mainPage()).waitForFunction(
          () => document.querySelector('[data-user-menu]') && document.querySelector('h1'),
        )
      })
      await app.quit()
      return ms
    }
  }

  try {
    // Both are ready before the first round, so no seeding or caching falls into the measured
    // starts.
    const [full, empty] = [await prepare('full', RECORDINGS), await prepare('empty', 0)]
    return ratio('start to Home with 10,000 cached recordings, against none', 1.1, await compare(ROUNDS, full, empty))
  } finally {
    await cloud.stop()
  }
}

function firstScript(): Figure {
  const document = readFileSync(join(buildDir, 'pages/index.html'), 'utf8')
  // Takes every quoted path such as "/pages/main.js" from the document. The leading slash does no
  // harm, since `join` still puts it beneath the build folder.
  const scripts = [...document.matchAll(/"(\/pages\/[^"]+\.js)"/g)].map(([, path = '']) => path)
  // The two preload scripts lie outside `/pages/` and are added by hand. Each file is compressed
  // by itself, and 1 KB is 1,000 bytes here.
  const bytes = [...scripts, 'preload/shell.js', 'preload/bridge.js']
    .map((path) => gzipSync(readFileSync(join(buildDir, path))).length)
    .reduce((sum, size) => sum + size)
  return { name: 'script before the first paint, compressed', value: bytes / 1000, unit: 'KB', atMost: 300 }
}

/**
 * `atMost` limits the ratio and not the milliseconds: 1.1 lets our side take a tenth longer than
 * the baseline.
 */
function ratio(name: string, atMost: number, result: Awaited<ReturnType<typeof compare>>): Figure {
  const detail = `${result.ours.toFixed(0)} ms against ${result.baseline.toFixed(0)} ms`
  return { name, value: result.ratio, unit: '×', atMost, detail }
}
