/*
 * Calls the meeting helpers and the provider list of a test cloud, with fixture models that answer
 * with a fixed text. The tests choose the installed models by rewriting one JSON file in the
 * cloud's data directory while the cloud runs, so they also show that a change takes effect
 * without a restart.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { INSTALLED_MODELS_FILE } from '@shared/cloud/local-service'
import { startTestCloud } from '@test/fixtures/cloud'
import { writeLanguageModel } from '@test/fixtures/engines'
import { expect, test } from 'vitest'

const MEETING = { transcriptText: 'We take larch.', userNotes: '', notes: 'Larch', attendees: ['Ana'] }

test('the helpers pass on what the model found, and refuse plainly when it found nothing or is missing', async () => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  const ask = (helper: string, more = {}) => cloud.call(mara, 'POST', `/meetings/${helper}`, { ...MEETING, ...more })
  const install = (languageModel: string | null) =>
    writeFileSync(join(cloud.dataDir, INSTALLED_MODELS_FILE), JSON.stringify({ languageModel }))

  // Without a model a helper refuses, while the provider list still succeeds and is merely empty.
  install(null)
  expect(await ask('suggestions')).toMatchObject({ status: 409, body: { code: 'AI_UNAVAILABLE' } })
  expect((await cloud.call(mara, 'GET', '/ai/providers')).body).toEqual({ providers: [] })

  // One answer serves all the helpers below. The words before the JSON show that a helper has to
  // find the object inside other text.
  const answer = 'Sure: {"topics":[{"label":"Railing"}],"decisions":[]}'
  install(writeLanguageModel(answer, join(cloud.dataDir, 'topics.gguf')))
  // Both are sent at once, so whichever gets to the model second is skipped. Which one that is
  // does not matter, hence `arrayContaining`.
  const scans = await Promise.all([ask('coverage-map'), ask('coverage-map')])
  expect(scans.map(({ body }) => body)).toEqual(
    expect.arrayContaining([{ topics: [{ label: 'Railing', covered: false }] }, { skipped: 'busy', retryAfter: 30 }]),
  )
  // An empty list counts as found, and the missing `disagreements` is filled in as an empty list.
  expect((await ask('why-extraction')).body).toEqual({ decisions: [], disagreements: [] })
  expect((await ask('polish', { style: 'formal' })).body).toEqual({ markdown: answer })
  expect((await ask('suggest-names', { title: 'Review' })).body).toEqual({ names: [answer] })
  // The answer holds nothing that these three can use, so they fail although the model itself has
  // worked.
  for (const helper of ['critique', 'suggestions', 'speaker-hints']) {
    expect(await ask(helper)).toMatchObject({ status: 502, body: { code: 'LANGUAGE_MODEL_FAILED' } })
  }
  expect((await ask('polish', { style: 'louder' })).status).toBe(400)
})

test('each account is answered by the model that it has chosen, for as long as that one is installed', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  // Each model answers with its own name, so an answer tells which one has written it.
  const [large, small] = ['large', 'small'].map((name) => writeLanguageModel(name, join(cloud.dataDir, `${name}.gguf`)))
  const install = (languageModel?: string, ...otherLanguageModels: (string | undefined)[]) =>
    writeFileSync(join(cloud.dataDir, INSTALLED_MODELS_FILE), JSON.stringify({ languageModel, otherLanguageModels }))
  const polish = async (account: typeof mara) =>
    (await cloud.call(account, 'POST', '/meetings/polish', { notes: 'Larch', style: 'formal' })).body
  const readProviders = async () => (await cloud.call(mara, 'GET', '/ai/providers')).body

  install(large, small)
  expect(await readProviders()).toMatchObject({
    providers: [{ availableModels: ['large', 'small'] }],
    defaultProviderId: 'quorvel',
    defaultModel: 'large',
  })
  await cloud.call(mara, 'PATCH', '/ai/preferences', { providerId: 'quorvel', model: 'small' })
  expect(await readProviders()).toMatchObject({ defaultModel: 'small' })
  expect([await polish(mara), await polish(jonas)]).toEqual([{ markdown: 'small' }, { markdown: 'large' }])

  // The model that was chosen for the first account is gone now, so that account falls back to the
  // first installed one.
  install(large)
  expect([await readProviders(), await polish(mara)]).toMatchObject([{ defaultModel: 'large' }, { markdown: 'large' }])
})
