/*
 * Downloads models through the page's own interface from local sources and compares the app's
 * answers with the files on disk. One test covers a model that fails its trial load, then one that
 * is loaded, moved to another folder and deleted. The other kills the app halfway through a
 * download and resumes it after a restart. Both prepare their sources before launch and find the
 * models folder through the computer's home, which stays the same across the restart.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { testModels } from '@test/fixtures/engines'
import { sendHalfAndHang, startModelHost } from '@test/fixtures/model-host'
import { writeModelsSource } from '@test/fixtures/models-source'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { userDataDirOf } from '../support/running-app'

const WORKS = 'qwen3.5-4b-ud-q4-k-xl'
const CRASHES = 'qwen3.5-9b-ud-q4-k-xl'

const listStates = (page: Page) => page.evaluate(() => desktopAPI.offline.models.listStates())
const download = (page: Page, modelId: string) =>
  page.evaluate((modelId) => desktopAPI.offline.models.startDownload({ modelId, fresh: true }), modelId)

test('a language model that crashes is refused; one that works becomes the default and moves while loaded', async () => {
  const { app, page, computer } = await launchSignedIn({
    prepare: ({ cloud }) => writeModelsSource(cloud.modelsSource, { [CRASHES]: testModels.crashes }),
  })
  await expect(download(page, CRASHES)).rejects.toThrow('smoke-test load failed')
  await download(page, WORKS)
  expect(await page.evaluate(() => desktopAPI.settings.getAll())).toMatchObject({
    offline_default_ai_model: 'local-qwen3-auto',
  })
  // Called before and after the move: first so that the model is loaded while its file moves, then
  // to show that it loads from the new folder.
  const warmUp = () => page.evaluate((llmModelId) => desktopAPI.offline.transcribe.llmWarmup({ llmModelId }), WORKS)
  expect(await warmUp()).toMatchObject({ ok: true })

  const target = join(computer.home, 'big drive')
  // Not awaited yet, because the call finishes only after the picker has been answered further
  // down.
  const started = page.evaluate(() => desktopAPI.offline.modelsFolder.chooseAndMove())
  const picker = await app.findPage((url) => url.endsWith('picker.html'))
  await picker.getByRole('button', { name: 'Choose folder' }).waitFor()
  await picker.getByLabel('Name').fill(target)
  // The window may close before the click returns.
  await picker
    .getByRole('button', { name: 'Choose folder' })
    .click()
    .catch(() => {})
  expect(await started).toEqual({ ok: true })
  // The old folder is polled, as its last file may go a moment after the move has reported
  // success.
  await expect.poll(() => readdirSync(join(userDataDirOf(computer.home), 'models'))).toEqual([])
  // A single entry also shows that the refused model left no file to be moved.
  expect(readdirSync(target)).toHaveLength(1)
  expect(await warmUp()).toMatchObject({ ok: true })

  expect(await page.evaluate((modelId) => desktopAPI.offline.models.delete({ modelId }), WORKS)).toBe(true)
  expect(readdirSync(target)).toEqual([])
})

test('after kill -9, and with a catalogue that cannot be fetched, Retry resumes the download', async () => {
  const body = readFileSync(testModels.whisperPeople)
  // Rounded down so that it counts whole bytes: of 1001 bytes the first 500 arrive, and the
  // resumed request starts at byte 500, the first one still lacking, since ranges count from zero.
  const half = Math.floor(body.length / 2)
  const host = await startModelHost([{ id: 'whisper-small', body }])
  host.faults.push(sendHalfAndHang)
  const { app, page, computer } = await launchSignedIn({
    prepare({ cloud, userDataDir }) {
      // The published catalogue cannot be parsed, while the copy in the user's data folder
      // describes the model, so Retry has to work from that copy.
      writeFileSync(join(cloud.modelsSource, 'manifest-v6.json'), 'damaged')
      writeFileSync(join(userDataDir, 'models-manifest.json'), JSON.stringify(host.manifest))
    },
  })
  const folder = join(userDataDirOf(computer.home), 'models')
  // This download is cut off by the kill below. Its rejection is swallowed here, as it would
  // otherwise surface as an unhandled error.
  download(page, 'whisper-small').catch(() => {})
  // Killing has to wait for exactly half the file, or the range expected after the restart would
  // not match. Until the part file exists the read throws, and the poll tries again.
  await expect.poll(() => readFileSync(join(folder, 'whisper-small.gguf.part')).length).toBe(half)
  await app.kill()

  const restarted = await launchApp(computer)
  await restarted.page.locator('[data-user-menu]').waitFor()
  expect(await listStates(restarted.page)).toMatchObject([{ error_text: expect.stringMatching(/interrupted.*Retry/) }])
  await download(restarted.page, 'whisper-small')
  // The first request carried no range. A second one without a range would mean that the download
  // had begun anew.
  expect(host.ranges).toEqual([undefined, `bytes=${half}-`])
  expect(await listStates(restarted.page)).toMatchObject([{ state: 'ready' }])
  expect(readdirSync(folder)).toEqual(['whisper-small.gguf'])
})
