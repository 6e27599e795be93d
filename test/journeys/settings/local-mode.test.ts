/** From an empty profile to a computer that transcribes, with the real engine and real model files. */
import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { MODELS_PATH } from '@shared/cloud/downloads'
import type { OfflineModelManifest } from '@shared/models/catalogue'
import type { TestCloud } from '@test/fixtures/cloud'
import { speech, testModels } from '@test/fixtures/engines'
import { sendHalfAndHang, startModelHost } from '@test/fixtures/model-host'
import { writeModelsSource } from '@test/fixtures/models-source'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { expectAt, failOnPageErrors } from '../support/page-steps'

/**
 * The same id is the key in the models source, the row that speechRow finds and the path of the
 * 404 in the dialog test, so all three must change together.
 */
const SPEECH_MODEL = 'whisper-large-v3-turbo'
/** Real downloads and their load tests, on a machine that may be busy. */
const SLOW = { timeout: 90_000 }

/** Leaves one speech model, so that the picks are the same whatever memory this machine has. */
function offerOneSpeechModel(cloud: TestCloud): void {
  writeModelsSource(cloud.modelsSource, { transcription: null, [SPEECH_MODEL]: testModels.whisperNotes })
}

/**
 * The promise resolves once the sidebar shows the wanted state, so a download and its load test
 * may run in between, for up to 90 seconds.
 */
const sidebarSays = (page: Page, kind: string) => page.locator(`[data-local-mode-status=${kind}]`).waitFor(SLOW)
const speechRow = (page: Page) => page.locator(`[data-model-option="${SPEECH_MODEL}"]`)

/**
 * Returns right after the second click, without waiting for a download. Callers wait for the state
 * they need, which lets the crash test stop the application halfway through.
 */
async function pressUseThePicks(page: Page): Promise<void> {
  await page.getByRole('link', { name: 'Set up Local Mode' }).click()
  await page.getByRole('button', { name: 'Use the picks' }).click()
}

test('Home leads to the picks and on to a first file; an engine that no longer starts is never called ready', async () => {
  const { page, cloud } = await launchSignedIn({ prepare: ({ cloud }) => offerOneSpeechModel(cloud) })
  failOnPageErrors(page)
  await pressUseThePicks(page)
  await page.locator('[data-local-picks=ready]').waitFor(SLOW)
  await sidebarSays(page, 'ready')

  // Keeps the last part of each path, so "/a/b/model.onnx" becomes "model.onnx", and drops
  // requests that are not for a model or an engine archive. The order of the requests is kept.
  const files = cloud.requests
    .map(({ path }) => path.split('/').at(-1) ?? '')
    .filter((name) => /\.(zip|gguf|onnx)$/.test(name))
  // The joined names are matched from start to end, so an extra, repeated or reordered download
  // fails. A silero or vulkan file may come at any point, and a qwen file may follow at the end or
  // be absent.
  expect(files.filter((name) => !/silero|vulkan/.test(name)).join(' ')).toMatch(
    /^whisper-linux-x64.zip whisper-large-v3-turbo\S+ pyannote\S+ nemo-titanet\S+( qwen\S+)?$/,
  )
  expect(await page.getByRole('main').textContent()).not.toMatch(/whisper|qwen|pyannote|nemo/i)

  await page.getByRole('link', { name: 'Transcribe a file' }).click()
  await expectAt(page, '/upload')

  const { binaryPath } = await page.evaluate(() => desktopAPI.engine.status())
  // A check of the status may be running the program, which can then be replaced but not written to.
  writeFileSync(`${binaryPath}.broken`, '#!/bin/sh\nexit 1\n', { mode: 0o755 })
  // The new program is written next to the old one, so the rename stays on one file system and
  // swaps it in a single step. It is executable and exits with 1, so the start itself works and
  // only the engine fails.
  renameSync(`${binaryPath}.broken`, binaryPath)
  await page.reload()
  // Without a value the selector matches whichever state the sidebar shows, so the click does not
  // depend on how soon the broken engine is noticed.
  await page.locator('[data-local-mode-status]').click()
  await page.getByRole('heading', { name: 'Local Mode is not set up yet' }).waitFor()
  await sidebarSays(page, 'setup')
  await page.getByRole('tab', { name: 'Models' }).click()
  await page.locator('[data-local-picks=pending]').waitFor()
  await page.getByRole('button', { name: 'Install it' }).click()
  // The script put in place of the engine can only fail, so ready here means that the installation
  // replaced it.
  await sidebarSays(page, 'ready')
})

test('the set-up dialog of the file panel makes an empty profile ready, and the sample and the microphone are then written down', async () => {
  const { page, cloud } = await launchSignedIn({
    args: [`--fake-microphone=${speech.meeting.path}`],
    prepare: ({ cloud }) => offerOneSpeechModel(cloud),
  })
  failOnPageErrors(page)
  // One 404 is enough for the first attempt to fail, and with it used up, "Try again" gets the
  // file.
  cloud.fail({ kind: 'status', status: 404, path: SPEECH_MODEL, times: 1 })
  await page.keyboard.press('Control+4')
  await page.locator('[data-start-tile=upload]').click()
  await page.getByRole('radio', { name: 'Set up local transcription' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Set up' }).click()
  await dialog.getByText('The speech model was not downloaded').waitFor(SLOW)
  await dialog.getByRole('button', { name: 'Try again' }).click()
  // The dialog must go away by itself, and only after the downloads, hence the long limit. The
  // checked radio button then shows that the choice behind it was carried through.
  await dialog.waitFor({ state: 'detached', ...SLOW })
  await page.getByRole('radio', { name: 'Transcribed here', checked: true }).waitFor()

  // Tests share the cores, and with more threads than free cores the engine takes minutes.
  await page.evaluate(async () => {
    // Settings are kept as strings. Both are awaited before the sample starts, so that its run
    // already uses the single thread.
    await desktopAPI.settings.set('cpu_threads_auto', 'false')
    await desktopAPI.settings.set('cpu_threads_manual', '1')
  })
  await page.locator('[data-local-mode-status=ready]').click()
  await page.getByRole('tab', { name: 'Try it' }).click()
  await page.getByRole('button', { name: 'Play the sample' }).click()
  await page.getByRole('button', { name: 'Pause' }).click()
  await page.getByRole('button', { name: 'Try a sample' }).click()
  // Matches success and failure alike, so an error ends the wait at once and its text shows up in
  // the failed expectation. The locator is looked up anew at each use and serves the recording
  // too.
  const result = page.locator('[data-local-try-result=ok], [data-local-try-result=error]')
  await result.waitFor(SLOW)
  // The text of neighbouring elements is joined without a space, as in "This computer, processor3
  // s for 10 s".
  expect(await result.textContent()).toMatch(/This computer, processor\d+ s for 10 s/)
  expect(await result.getByRole('paragraph').textContent()).toContain('Anna will send the report on Monday.')
  // Measured with this very clip.
  expect(await page.locator('[data-local-try-cloud=sample]').textContent()).toContain('The budget is almost done.')

  await page.getByRole('button', { name: 'Record yourself' }).click()
  // Stops after at least four seconds of speech: "Stop, 3 of" does not match, "Stop, 4 of" and
  // "Stop, 12 of" do. The click waits until the name fits.
  await page.getByRole('button', { name: /^Stop, ([4-9]|\d\d) of/ }).click()
  await result.waitFor(SLOW)
  expect(await result.textContent()).toMatch(/\d+ s for \d+ s.*(morning|meeting|budget)/s)
})

test('a download that a crash or the network cut is continued by Retry', async () => {
  const body = readFileSync(testModels.whisperNotes)
  // The host serves the bytes of the small test model under the id of the real one. A queued fault
  // answers one request, and requests without a fault get the file.
  const host = await startModelHost([{ id: SPEECH_MODEL, body }])
  host.faults.push(sendHalfAndHang)
  const { app, page, computer } = await launchSignedIn({
    prepare({ cloud, userDataDir }) {
      // Only a stored catalogue can name another host than the service.
      offerOneSpeechModel(cloud)
      const served = join(cloud.modelsSource, 'manifest-v6.json')
      const manifest: OfflineModelManifest = JSON.parse(readFileSync(served, 'utf8'))
      for (const model of manifest.models) {
        // Only a model that the host knows gets its address. The others fall back to a path on the
        // service, so their downloads are not disturbed.
        model.url = host.manifest.models.find(({ id }) => id === model.id)?.url ?? `${MODELS_PATH}/${model.filename}`
      }
      writeFileSync(join(userDataDir, 'models-manifest.json'), JSON.stringify(manifest))
      // The served catalogue can no longer be parsed, so it cannot replace the stored one that
      // names the host.
      writeFileSync(served, 'damaged')
    },
  })
  await pressUseThePicks(page)
  await speechRow(page)
    .getByText(/^(49|50)%$/)
    .waitFor(SLOW)
  // With the next model still queued, the kill hits exactly one download, the one that has half of
  // its bytes.
  await page.locator('[data-model-option=diarization][data-status=queued]').waitFor()
  await app.kill()

  const { page: restarted } = await launchApp(computer)
  await restarted.getByRole('link', { name: 'Set up Local Mode' }).click()
  await speechRow(restarted).getByText('The download was interrupted').waitFor()
  // Does nothing until the first of the two faults has run and put in the function that cuts its
  // reply. The wait for the percentage below makes sure of that before the call.
  let dropConnection = () => {}
  host.faults.push(
    (reply, rest) => {
      sendHalfAndHang(reply, rest)
      dropConnection = () => reply.destroy()
    },
    (reply) => reply.writeHead(503).end(),
  )
  await speechRow(restarted).getByRole('button', { name: 'Retry' }).click()
  // Half was there already and half of the rest arrives: 50 + 25 = 75 percent, with some room for
  // rounding.
  await speechRow(restarted)
    .getByText(/^7[3-5]%$/)
    .waitFor(SLOW)
  // No button is pressed after the cut, so the request that meets the 503 is one that the
  // application makes by itself.
  dropConnection()

  await speechRow(restarted).getByText('download failed: 503').waitFor()
  await speechRow(restarted).getByRole('button', { name: 'Retry' }).click()
  await sidebarSays(restarted, 'ready')
  // Turns the start of each range into quarters of the file: "bytes=500-" of 1000 bytes gives 4 *
  // 500 / 1000 = 2, and a request without a range gives 0. The four requests are the first one,
  // the retry after the crash, the one that got 503 and the last retry, which still starts at
  // three quarters.
  const quartersSkipped = host.ranges.map((range) => Math.round((4 * Number(/\d+/.exec(range ?? '0'))) / body.length))
  expect(quartersSkipped).toEqual([0, 2, 3, 3])
})
