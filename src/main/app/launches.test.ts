/*
 * Covers what a person sees when the profile folder cannot be written: a warning in an application
 * that already runs, and an explanation from one that cannot start. Both tests emit
 * 'second-instance' to stand for another click on the icon.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setMainWindow } from '@main/window/main-window'
import type { FakeShell } from '@shell/fake'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { findProfileProblem } from './environment/profile'
import { giveUp } from './give-up'
import { handleLaunches } from './launches'

let shell: FakeShell

beforeEach(() => {
  shell = installFakeShell()
  const file = join(temporaryFolder(), 'file')
  writeFileSync(file, '')
  // Rights do not stop an administrator; a file in the folder's place stops anybody.
  shell.app.setFolder('userData', file)
})

test('a click on the icon of a running application that can save nothing shows its window, and says so', async () => {
  const window = shell.openWindow()
  setMainWindow(window)
  window.hide()
  handleLaunches()
  shell.app.emit('second-instance', [])
  // Polled because the launch is taken in the background and first awaits an import, so the box
  // appears some time after the event.
  await expect.poll(() => shell.dialogs.messageBoxes).toMatchObject([{ message: 'Quorvel cannot save anything now' }])
  expect(window.isVisible()).toBe(true)
})

test('an installed copy that cannot start explains it in a window, which makes way for the next start', async () => {
  // giveUp sets the exit code to 1, which would outlast this test.
  onTestFinished(() => {
    process.exitCode = undefined
  })
  shell.app.isPackaged = true
  void giveUp(findProfileProblem(), { headless: false, inspectPages: false })
  await expect.poll(() => shell.dialogs.messageBoxes).toMatchObject([{ message: 'Quorvel cannot start' }])
  // The listener added by giveUp quits directly, so the result can be checked without polling.
  shell.app.emit('second-instance', [])
  expect(shell.app.hasQuit).toBe(true)
})
