/*
 * Runs the project's commands the way a person would type them, as child processes. The first test
 * starts the application through npm from an empty folder, follows its output, and ends npm to see
 * the database closed. The second runs the set-up where no program can be found.
 */
import { execFile, spawn } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, onTestFinished, test } from 'vitest'
import { cacheDir } from '../../../scripts/setup-cache.mjs'

test('npm start repeats no work, reads paths from where it was typed, and quits in order when npm is ended', async () => {
  const folder = temporaryFolder()
  const switches = ['--headless', '--inspect-pages', '--user-data-dir=data']
  // `--prefix` points npm at the project while the working folder is another one. The relative
  // `data` must end up in that working folder, which the checks on `data/quorvel.db` and the log
  // prove.
  const npm = spawn('npm', ['--prefix', resolve('.'), 'start', '--', ...switches], {
    cwd: folder,
    env: {
      PATH: process.env.PATH,
      HOME: folder,
      QUORVEL_BUILD_DIR: process.env.QUORVEL_BUILD_DIR,
      QUORVEL_CACHE_DIR: cacheDir,
    },
  })
  onTestFinished(() => void npm.kill())
  let output = ''
  npm.stdout.on('data', (chunk) => {
    output += chunk
  })

  await expect.poll(() => output, { timeout: 60_000 }).toMatch(/^pages: http:\/\/127\.0\.0\.1:\d+$/m)
  expect(output).not.toMatch(/Installing|Building/)
  await expect.poll(() => existsSync(join(folder, 'data/quorvel.db'))).toBe(true)

  // The signal goes to npm, not to the application, so it has to be passed on for the log to show
  // an orderly end.
  npm.kill('SIGTERM')
  await expect.poll(() => readFileSync(join(folder, 'data/logs/main.log'), 'utf8')).toContain('Closing database')
})

test('set-up names what is missing and stops where it may not install it', async () => {
  // PATH holds just an empty folder, so every program looks missing. Node itself still starts
  // because it is called by its full path.
  const setUp = promisify(execFile)(process.execPath, ['scripts/setup.mjs'], { env: { PATH: temporaryFolder() } })
  await expect(setUp).rejects.toMatchObject({
    code: 1,
    stderr: expect.stringContaining('Quorvel needs a Chromium-family browser, ffmpeg'),
  })
})
