/*
 * Checks that a page's request to quit passes through the same guard as other quits, both with and
 * without a recording.
 */
import { setQuitting } from '@main/lifecycle'
import { guardQuit } from '@main/quit'
import { setTrayRecordingFlag } from '@main/recording/is-recording'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test } from 'vitest'
import { serveApp } from '.'

test.each([false, true])(
  'a page can quit the application, but not past the question: recording %s',
  async (records) => {
    const shell = installFakeShell()
    // These two flags are not part of the fake shell, so a new shell does not reset them.
    onTestFinished(() => {
      setTrayRecordingFlag(false)
      setQuitting(false)
    })
    guardQuit()
    serveApp()
    setTrayRecordingFlag(records)
    await shell.openWindow().page.call('app:quit')
    expect(shell.app.hasQuit).toBe(!records)
  },
)
