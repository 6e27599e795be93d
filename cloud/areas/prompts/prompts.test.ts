/*
 * Exercises the prompt routes through a test cloud: ownership, export and import, the starter
 * prompts and the wizard. Each test starts its own cloud and acts as one account, with a second
 * one for attempts on prompts that are not its own. Most results are checked through the list of
 * prompts, so that what was stored counts and not just the reply. The wizard gets a prepared
 * language model with a fixed answer.
 */
import { join } from 'node:path'
import type { Prompt, PromptExportData, PromptReply, PromptsReply, PromptWizardReply } from '@shared/cloud/prompts'
import { startTestCloud } from '@test/fixtures/cloud'
import { writeLanguageModel } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'

/**
 * `call` and `list` act as the first account. Requests of the second go through `cloud.call`
 * directly.
 */
async function start() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const call = <Reply>(method: string, path: string, body?: unknown) => cloud.call<Reply>(mara, method, path, body)
  const list = async () => (await call<PromptsReply>('GET', '/prompts')).body.prompts
  return { cloud, jonas, call, list }
}

/**
 * The least that a prompt needs here: a task and an empty raw template. The tests override single
 * fields.
 */
const fields = { name: 'risks', displayName: 'Risks', task: 'List the risks.', templateRaw: '' }

test('a prompt is created, changed, starred and deleted by its owner alone', async () => {
  const { cloud, jonas, call, list } = await start()
  const { id } = (await call<PromptReply>('POST', '/prompts', { ...fields, description: 'Old', tags: ['a'] })).body
    .prompt
  expect((await call('POST', '/prompts', fields)).body).toMatchObject({ code: 'NAME_TAKEN' })
  // A space is not allowed in the name, though the display name may hold one.
  expect((await call('POST', '/prompts', { ...fields, name: 'Ri sks' })).status).toBe(400)
  const path = `/prompts/${id}`
  // A prompt of somebody else is answered like one that does not exist.
  expect((await cloud.call(jonas, 'PATCH', path, { displayName: 'Mine' })).status).toBe(404)

  // The empty text and the empty list must clear the old values, not count as left out.
  await call('PATCH', path, { description: '', tags: [], displayName: 'All risks' })
  await call('POST', `${path}/favorite`)
  await call('POST', `${path}/use`)
  const changed = {
    description: '',
    tags: [],
    displayName: 'All risks',
    task: fields.task,
    isFavorite: true,
    usageCount: 1,
  }
  // `toMatchObject` also compares the length of an array, so this proves that the refused requests
  // added no prompt.
  expect(await list()).toMatchObject([changed])
  expect((await cloud.call(jonas, 'DELETE', path)).status).toBe(404)
  await call('DELETE', path)
  expect(await list()).toEqual([])
})

test('an export can be read back, whichever half a prompt was written in', async () => {
  const { call, list } = await start()
  await call('POST', '/prompts', { ...fields, constraints: 'Five at most.' })
  await call('POST', '/prompts', { ...fields, name: 'raw', task: '', templateRaw: 'Say {{INPUT}} twice.' })
  const { prompts } = (await call<PromptExportData>('GET', '/prompts/export')).body
  // Each prompt was written in one half and comes out with both: the raw template also serves as
  // the task, and the separate fields are composed into a template. The order is by name, so "raw"
  // precedes "risks".
  expect(prompts).toMatchObject([
    { name: 'raw', task: 'Say {{INPUT}} twice.', templateRaw: 'Say {{INPUT}} twice.' },
    { name: 'risks', templateRaw: '## Task\nList the risks.\n\n## Input\n{{INPUT}}\n\n## Constraints\nFive at most.' },
  ])
  const [raw] = (await list()) as [Prompt]
  await call('DELETE', `/prompts/${raw.id}`)
  // The new display name marks which prompts the import really wrote.
  const importAll = async (mode: string) =>
    (await call('POST', '/prompts/import', { prompts: prompts.map((each) => ({ ...each, displayName: 'New' })), mode }))
      .body
  // Only "raw" was deleted, so merging brings it back and skips "risks", which keeps its old
  // display name.
  expect(await importAll('merge')).toEqual({ imported: 1, skipped: 1, total: 2 })
  expect((await list()).map(({ displayName }) => displayName)).toEqual(['New', 'Risks'])
  expect(await importAll('replace')).toEqual({ imported: 2, skipped: 0, total: 2 })
  // Replacing overwrites the prompt of the same name, so there are still two.
  expect((await list()).map(({ displayName }) => displayName)).toEqual(['New', 'New'])
})

test('starter prompts are added once', async () => {
  const { call, list } = await start()
  const created = async () => (await call<{ created: number }>('POST', '/prompts/seed')).body.created
  const first = await created()
  // The elements are evaluated from left to right, so the list is counted after the second round
  // and would show any duplicates.
  expect([first > 3, await created(), (await list()).length]).toEqual([true, 0, first])
})

test('the wizard has the language model put a rough request in order', async () => {
  const { cloud, call } = await start()
  // `$&` is a pattern that `String.replace` expands when it stands in a replacement text, which
  // makes it a telling part of a request.
  const ask = (model = 'fast') => call<PromptWizardReply>('POST', '/prompts/wizard', { prompt: 'risks pls $& ', model })
  // No language model has been provided yet, so the wizard must refuse.
  expect((await ask()).body).toMatchObject({ code: 'AI_UNAVAILABLE' })
  const answer = '## Title\nFind the risks\n## Task\nList the risks.\n## Suggestions\n- Say which project.'
  writeModelsSource(cloud.modelsSource, { llm: writeLanguageModel(answer, join(temporaryFolder(), 'wizard.gguf')) })
  // The name is derived from the title in the answer, in lower case and with hyphens for spaces.
  const written = {
    structured: { displayName: 'Find the risks', name: 'find-the-risks', task: 'List the risks.' },
    suggestions: ['Say which project.'],
  }
  expect((await ask()).body).toEqual(written)
  expect((await ask('thorough')).body).toEqual(written)
})
