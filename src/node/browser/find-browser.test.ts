/*
 * Checks which browser is picked on Linux, using empty executable files in a temporary folder as
 * the installed programs.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { findBrowser } from './find-browser'

// The third row skips `chromium-browser` because a Chromium snap is present; the fourth accepts it
// because none is. In the last row, naming `chromium` brings back the snap that the second row
// avoids.
test.each([
  { installed: ['bin/chromium', 'bin/google-chrome'], found: 'bin/chromium' },
  { installed: ['snap/bin/chromium', 'bin/google-chrome'], found: 'bin/google-chrome' },
  { installed: ['snap/bin/chromium', 'bin/chromium-browser', 'bin/brave-browser'], found: 'bin/brave-browser' },
  { installed: ['bin/chromium-browser', 'bin/brave-browser'], found: 'bin/chromium-browser' },
  { installed: ['snap/bin/chromium', 'bin/google-chrome'], chosen: 'chromium', found: 'snap/bin/chromium' },
])('of $installed, chosen $chosen, $found draws the windows', ({ installed, chosen, found }) => {
  const root = temporaryFolder()
  for (const program of installed) {
    mkdirSync(dirname(join(root, program)), { recursive: true })
    writeFileSync(join(root, program), '', { mode: 0o755 })
  }
  // The snap folder leads the `PATH`, so a plain search in order would meet the snap first.
  const environment = { PATH: `${root}/snap/bin:${root}/bin`, QUORVEL_BROWSER: chosen }
  expect(findBrowser('linux', environment)).toBe(join(root, found))
})
