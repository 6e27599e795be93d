/*
 * Follows a language model from its download into memory: one that crashes when tried is refused,
 * a good one is loaded on request and loaded again by the next start. The helpers pass a model id
 * to the page, and the setting 'qwen3_backend_picked' links a warm-up with the start that follows.
 */
import { testModels } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { expect, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'

const GOOD = 'qwen3.5-2b-ud-q2-k-xl'
const CRASHING = 'qwen3.5-4b-ud-q4-k-xl'

test('a language model is tried before it is ready, warms up on request, and again at the next start', async () => {
  const { app, page, computer } = await launchSignedIn({
    prepare: ({ cloud }) => writeModelsSource(cloud.modelsSource, { [CRASHING]: testModels.crashes }),
  })
  const download = (modelId: string) =>
    page.evaluate((id) => desktopAPI.offline.models.startDownload({ modelId: id }), modelId)
  const warmUp = (modelId: string) =>
    page.evaluate((id) => desktopAPI.offline.transcribe.llmWarmup({ llmModelId: id }), modelId)
  // After the restart the new page has to be passed in, since the default one went away with the
  // first application.
  const isLoaded = (modelId: string, on = page) =>
    on.evaluate(async (id) => (await desktopAPI.offline.transcribe.llmIsLoaded({ llmModelId: id })).loaded, modelId)
  const backend = () => page.evaluate(() => desktopAPI.offline.transcribe.llmEffectiveBackend())

  await page.evaluate(() => desktopAPI.offline.models.refreshManifest())
  // The download settles after the model was tried, so a failed load rejects it.
  await expect(download(CRASHING)).rejects.toThrow('smoke-test load failed')
  expect(await warmUp(CRASHING)).toEqual({ ok: false, error: `LLM model ${CRASHING} is not ready on disk` })
  await download(GOOD)
  // Installed is not yet loaded, although the download has tried the model.
  expect(await backend()).toEqual({ ok: false, code: 'not_loaded' })

  expect(await warmUp(GOOD)).toMatchObject({ ok: true })
  expect([await isLoaded(GOOD), await isLoaded(CRASHING)]).toEqual([true, false])
  expect(await backend()).toMatchObject({ snapshot: { effectiveBackend: 'cpu' } })
  expect(await page.evaluate(() => desktopAPI.settings.getAll())).toMatchObject({ qwen3_backend_picked: 'cpu' })

  // A model that ran on the processor is not warmed at start.
  await page.evaluate(() => desktopAPI.settings.set('qwen3_backend_picked', ''))
  await app.quit()
  const next = await launchApp(computer)
  // Nothing here asks for the model, so it is the start that has loaded it.
  await expect.poll(() => isLoaded(GOOD, next.page), { timeout: 60_000 }).toBe(true)
})
