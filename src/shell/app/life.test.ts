/*
 * Builds the test program once, then runs it as real processes with a real browser and judges it
 * by its printed lines, its exit code and the process table. Launches share a profile and a lock
 * only when they get the same home folder, which is how a test lets one run meet what another has
 * left. Reading `/proc` ties these tests to Linux.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { writeApplication } from '@test/fixtures/real-shell'
import { removeFolder } from '@test/fixtures/remove-folder'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import { waitUntil } from '@test/fixtures/wait-until'
import { build } from 'vite'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { commonViteOptions, projectDir } from '../../../scripts/project.mjs'

const root = mkdtempSync(join(tmpdir(), 'quorvel-test-'))
let applicationFolder: string

beforeAll(async () => {
  applicationFolder = await writeApplication(root, { 'package.json': '{ "type": "module" }' })
  // Node searches the `node_modules` of the folders above a script, so packages that the build
  // leaves as imports are found through this link.
  symlinkSync(join(projectDir, 'node_modules'), join(root, 'node_modules'))
  await build({
    ...commonViteOptions,
    configFile: false,
    logLevel: 'warn',
    build: {
      ssr: join(projectDir, 'test/fixtures/shell-program.ts'),
      outDir: join(applicationFolder, 'main'),
      emptyOutDir: true,
    },
  })
})
afterAll(() => removeFolder(root))

/**
 * The environment is put together from nothing, so a DISPLAY of the machine never slips in. A test
 * that wants a screen has to pass one.
 */
function launch(home: string, args = ['--headless'], variables: NodeJS.ProcessEnv = {}) {
  const { PATH, QUORVEL_BROWSER } = process.env
  const child = spawn(process.execPath, [join(applicationFolder, 'main/shell-program.js'), ...args], {
    env: { HOME: home, PATH, QUORVEL_BROWSER, APPLICATION_FOLDER: applicationFolder, ...variables },
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  let output = ''
  child.stdout.on('data', (chunk) => {
    output += chunk
  })
  // `close` comes after the output has ended, unlike `exit`, so `lines()` is complete once this
  // resolves.
  const exited = once(child, 'close').then(([code]) => code)
  // `kill` returns false for a child that has already ended, and then there is nothing to wait
  // for.
  onTestFinished(async () => void (child.kill() && (await exited)))
  return {
    child,
    exited,
    lines: () => output.trim().split('\n'),
    /** Waits for the window of that turn. */
    async ready(turn = 0) {
      // A replaced browser prints a further match: `ready(0)` finds the first browser, `ready(1)`
      // the one that took its place.
      const found = await waitUntil('a window', () => [...output.matchAll(/visit=(\d+) browser=(\d+)/g)][turn])
      return { visit: Number(found[1]), browser: Number(found[2]) }
    },
  }
}

/**
 * A killed process stays listed as a zombie until its parent collects it. Its state, `Z`, follows
 * the name in brackets, and it counts as dead here.
 */
function isAlive(pid: number): boolean {
  return existsSync(`/proc/${pid}`) && !/\) Z/.test(readFileSync(`/proc/${pid}/stat`, 'utf8'))
}

test('a quit can be refused; an accepted one lets the pages save, ends the browser, and relaunches', async () => {
  const home = temporaryFolder()
  const first = launch(home, ['--headless', '--reluctant'], { RELAUNCH_MARK: join(home, 'relaunched') })
  const { browser } = await first.ready()
  first.child.kill('SIGINT')
  await waitUntil('the refusal', () => first.lines().includes('refused'))
  first.child.kill('SIGTERM')
  expect(await first.exited).toBe(0)
  expect(first.lines().slice(-4)).toEqual(['refused', 'terminate-requested', 'closed', 'will-quit'])
  expect(isAlive(browser)).toBe(false)
  await waitUntil('the relaunch', () => existsSync(join(home, 'relaunched')))
  expect((await launch(home).ready()).visit, 'after the ten that were saved last').toBe(11)
})

test('after kill -9 no window stays behind, and of many starts at once one wins and hears the others', async () => {
  const home = temporaryFolder()
  const display = await startVirtualDisplay()
  onTestFinished(display.stop)
  const killed = launch(home, [], { DISPLAY: display.name })
  const { browser } = await killed.ready()
  // SIGKILL leaves the program no moment to clean up, so the browser has to go without being told
  // by it.
  killed.child.kill('SIGKILL')
  await waitUntil('the end of the browser', () => !isAlive(browser))

  const starts = [0, 1, 2, 3, 4].map((index) => launch(home, ['--headless', `link-${index}`]))
  const winner = await waitUntil('a winner', () => starts.find((start) => start.lines().includes('first')))
  const others = starts.filter((start) => start !== winner)
  expect(await Promise.all(others.map((start) => start.exited))).toEqual([3, 3, 3, 3])
  await winner.ready()
  const heard = () => winner.lines().filter((line) => line.startsWith('second-instance'))
  // The arrival order is open, hence the sorting. If the third start wins, `link-0`, `link-1`,
  // `link-3` and `link-4` are expected.
  await expect
    .poll(() => heard().sort())
    .toEqual(others.map((start) => `second-instance link-${starts.indexOf(start)}`))
})

test('a browser that an earlier run left holding the profile is ended', async () => {
  const home = temporaryFolder()
  const killed = launch(home)
  const { browser } = await killed.ready()
  // A stopped process cannot notice that its parent is gone, so it keeps the profile until the
  // next launch ends it.
  process.kill(browser, 'SIGSTOP')
  onTestFinished(() => void (isAlive(browser) && process.kill(browser, 'SIGKILL')))
  killed.child.kill('SIGKILL')
  await killed.exited
  await launch(home).ready()
  expect(isAlive(browser)).toBe(false)
})

test('a browser that dies is replaced, but not for ever', async () => {
  const app = launch(temporaryFolder())
  // Three browsers are replaced. The fourth death within a minute exceeds
  // `MOST_RESTARTS_A_MINUTE`, and the program gives up with exit code 1.
  for (const turn of [0, 1, 2, 3]) process.kill((await app.ready(turn)).browser, 'SIGKILL')
  expect(await app.exited).toBe(1)
  expect(app.lines().slice(-2)).toEqual(['closed', 'will-quit'])
})

// The cases differ in how far a start gets: no display named, one that does not answer, no browser
// at the path, and `false`, a program that exits at once.
test.each([
  { args: [], variables: {}, message: /^NO_SCREEN: .*--headless/ },
  { args: [], variables: { DISPLAY: ':4711' }, message: /^NO_SCREEN: .*:4711/ },
  { args: ['--headless'], variables: { QUORVEL_BROWSER: '/no/such' }, message: /^NO_BROWSER: .*\/no\/such/ },
  { args: ['--headless'], variables: { QUORVEL_BROWSER: 'false' }, message: /^BROWSER_FAILED: / },
])('a start that cannot work says why: $message', async ({ args, variables, message }) => {
  const app = launch(temporaryFolder(), args, variables)
  expect(await app.exited).toBe(1)
  expect(app.lines()[1]).toMatch(message)
})
