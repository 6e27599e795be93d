import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { SECOND } from '@shared/time/durations'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { makeReady } from '@test/fixtures/ready-models'
import { removeFolder } from '@test/fixtures/remove-folder'
import { startVirtualDisplay, type VirtualDisplay } from '@test/fixtures/virtual-display'
import { signIn } from '@test/journeys/support/account-steps'
import { type AppOptions, RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import { openBareWindow } from './bare-window'
import { compare, type Figure } from './figures'
import { memoryOfTree } from './process-memory'

const ROUNDS = 3
/** Long enough for the work that follows a start to end, and for its garbage to be collected. */
const IDLE_MS = 20 * SECOND
/**
 * A blank window has no cloud service beside it, a Node.js program of some 40 MB, and no pages that are loaded ahead so
 * that each opens at once.
 */
const AT_MOST = 1.6

export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const display = await startVirtualDisplay()
  try {
    installModels(userDataDirOf(home))
    await signInOnce({ home, display })
    const { ours, baseline, ratio } = await compare(
      ROUNDS,
      () => measureApplication({ home, display }),
      () => measureBare(home, display),
    )
    const name = 'all processes idle on Home, against a bare window and an empty Node.js process'
    const detail = `${ours.toFixed(0)} MB against ${baseline.toFixed(0)} MB`
    return [{ name, value: ratio, unit: '×', atMost: AT_MOST, detail }]
  } finally {
    await display.stop()
    await removeFolder(home)
  }
}

/** Engine and models are there, and the warm-up at start is off: nothing of them may be loaded. */
function installModels(userDataDir: string): void {
  mkdirSync(userDataDir)
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  makeReady(db, userDataDir)
  db.close()
}

/** With the application's own cloud service, whose memory counts too. */
async function signInOnce(computer: AppOptions): Promise<void> {
  const cloud = await TestCloud.create(join(userDataDirOf(computer.home), 'cloud'))
  const account = await cloud.createAccount()
  await cloud.stop()
  const app = new RunningApp(computer)
  try {
    await signIn(await app.mainPage(), account)
  } finally {
    await app.quit()
  }
}

async function measureApplication(computer: AppOptions): Promise<number> {
  const app = new RunningApp(computer)
  try {
    // The driver connects only afterwards: it makes the browser keep more.
    await sleep(IDLE_MS)
    const megabytes = memoryOfTree(app.process.pid)
    await (await app.mainPage()).locator('[data-user-menu]').waitFor()
    return megabytes
  } finally {
    await app.quit()
  }
}

async function measureBare(folder: string, display: VirtualDisplay): Promise<number> {
  const window = openBareWindow(folder, display)
  const node = spawn(process.execPath, ['-e', 'process.stdin.resume()'])
  await sleep(IDLE_MS)
  const megabytes = memoryOfTree(window.process.pid) + memoryOfTree(node.pid)
  node.kill()
  await window.close()
  return megabytes
}
