/*
 * Has the running application download and install its speech engine, then runs the installed
 * program directly on a recorded meeting. The first half checks the order of the reported phases
 * and the state before and after, the second that the program's output matches the known text.
 */
import { runProgram } from '@node/processes/run'
import { speech, testModels } from '@test/fixtures/engines'
import { wordErrors } from '@test/fixtures/speech-scores'
import { expect, test } from 'vitest'
import { launchApp } from '../support/launch-app'

test('the application installs the engine from its own service, and that engine hears speech', async () => {
  const { page } = await launchApp()
  // The field for the e-mail address shows that nobody is signed in, so the installation needs no
  // account.
  await page.locator('input[type=email]').waitFor()

  const { before, phases, details } = await page.evaluate(async () => {
    // A set keeps the order in which phases first appear and drops repeats, so many progress
    // reports of one phase count once.
    const phases = new Set<string>()
    desktopAPI.engine.onProgress(({ phase }) => phases.add(phase))
    desktopAPI.engine.onComplete(() => phases.add('complete'))
    const before = await desktopAPI.engine.status()
    await desktopAPI.engine.install()
    return { before, phases: [...phases], details: await desktopAPI.engine.details() }
  })
  expect(before).toMatchObject({ installed: false, binaryOnDisk: false })
  expect(phases).toEqual(['downloading', 'extracting', 'verifying', 'complete'])
  expect(details).toMatchObject({ installed: true, installedVersion: 'v1.9.1', sileroVadInstalled: true })

  const firstSentences = speech.meeting.truth.segments.slice(0, 3)
  const args = [
    '-m',
    testModels.whisperNotes,
    '-f',
    speech.meeting.path,
    '-d',
    '6000',
    '-t',
    '1',
    '-mc',
    '0',
    '-bs',
    '1',
  ]
  const { stdout } = await runProgram(details.binaryPath, args, { timeoutMs: null })
  // One wrong word is allowed over the three sentences.
  expect(wordErrors(firstSentences, [{ text: stdout }]).errors).toBeLessThanOrEqual(1)
})
