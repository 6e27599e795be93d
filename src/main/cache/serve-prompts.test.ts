/*
 * Runs the prompt cache against a local HTTP server and looks at the result through the calls a
 * page would make. Each test decides through `answer` what a request gets and when, which lets it
 * change the user or the order of responses while a request is still open. Setting the token is
 * what starts the first refresh.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setCloudLocation } from '@main/cloud/addresses'
import { setCurrentAccessToken, setCurrentUserId } from '@main/session'
import { MINUTE } from '@shared/time/durations'
import { BEN } from '@test/fixtures/database'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, onTestFinished, test } from 'vitest'

const PROMPT = { name: 'n', displayName: 'N', task: 't', templateRaw: 'r', createdAt: '2026', updatedAt: '2026' }

/** Signed in as Ada, without a token. Each request gets what `answer` returns. */
async function startWithCloud(answer: () => unknown) {
  const cloud = createServer(async (_, reply) => reply.end(JSON.stringify(await answer()))).listen(0, '127.0.0.1')
  onTestFinished(() => void cloud.close())
  // Port 0 lets the system choose, so the address can be read only once the server listens.
  await once(cloud, 'listening')
  const apiUrl = `http://127.0.0.1:${(cloud.address() as AddressInfo).port}`
  setCloudLocation({ apiUrl, webUrl: apiUrl })
  return setUpStoredData().desktop
}

test('the prompt library is fetched at sign-in, survives bad responses, and never reaches the next user', async () => {
  const prompts = [
    { ...PROMPT, id: 'plain', description: null },
    { ...PROMPT, id: 'used', usageCount: 5, tags: ['a', 7], outputFormat: 'list' },
    { ...PROMPT, id: 'favourite', isFavorite: true },
    { ...PROMPT, id: 'incomplete', templateRaw: undefined },
  ]
  // The server calls whatever `result` holds at the time of the request, so assigning it anew
  // changes the next response.
  let result = (): unknown => ({ prompts })
  const { promptCache } = await startWithCloud(() => result())
  expect(await promptCache.triggerSync()).toEqual({ ok: false, error: 'No user signed in' })

  setCurrentAccessToken('token')
  // The sign-in refresh runs in the background, hence the poll. `incomplete` is dropped because
  // JSON leaves out its undefined `templateRaw`, and the tag 7 because it is no text.
  await expect.poll(promptCache.listCached).toMatchObject([
    { id: 'favourite', isFavorite: true },
    { id: 'used', tags: ['a'], outputFormat: 'list' },
    { id: 'plain', inputPlaceholder: '{{INPUT}}' },
  ])
  expect((await promptCache.getCacheAge()).ageMs).toBeLessThan(MINUTE)

  // Valid JSON, but a text instead of a record with `prompts`, so the three stored prompts stay.
  result = () => 'a captive portal'
  expect(await promptCache.triggerSync()).toMatchObject({ ok: false })
  expect(await promptCache.listCached()).toHaveLength(3)

  result = () => {
    // The token goes first: with a token still set, the change to Ben would start a refresh of its
    // own.
    setCurrentAccessToken(null)
    setCurrentUserId(BEN)
    return { prompts }
  }
  expect(await promptCache.triggerSync()).toMatchObject({ ok: false })
  expect(await promptCache.listCached()).toEqual([])
})

test('a slow response does not bring back a prompt that a later one has left out', async () => {
  const answers: ((reply: unknown) => void)[] = []
  const { promptCache } = await startWithCloud(() => new Promise((resolve) => answers.push(resolve)))
  setCurrentAccessToken('token')
  // The first is that of the sign-in.
  await expect.poll(() => answers.length).toBe(1)
  // Waiting for each request to arrive before starting the next fixes the order: `answers[1]`
  // belongs to `slow`, `answers[2]` to `quick`.
  const slow = promptCache.triggerSync()
  await expect.poll(() => answers.length).toBe(2)
  const quick = promptCache.triggerSync()
  await expect.poll(() => answers.length).toBe(3)

  answers[2]?.({ prompts: [{ ...PROMPT, id: 'kept' }] })
  await quick
  // `quick` has its answer already, and resolving a promise again does nothing. The two older
  // refreshes now bring `deleted`, but their numbers are below `newestWritten`.
  for (const answer of answers)
    answer({
      prompts: [
        { ...PROMPT, id: 'kept' },
        { ...PROMPT, id: 'deleted' },
      ],
    })
  await slow
  expect(await promptCache.listCached()).toMatchObject([{ id: 'kept' }])
})
