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

test('the prompt library is fetched at sign-in, survives bad responses, and never reaches the next user', async () => {
  const prompts = [
    { ...PROMPT, id: 'plain', description: null },
    { ...PROMPT, id: 'used', usageCount: 5, tags: ['a', 7], outputFormat: 'list' },
    { ...PROMPT, id: 'favourite', isFavorite: true },
    { ...PROMPT, id: 'incomplete', templateRaw: undefined },
  ]
  let result = (): unknown => ({ prompts })
  const cloud = createServer((_, reply) => reply.end(JSON.stringify(result()))).listen(0, '127.0.0.1')
  onTestFinished(() => void cloud.close())
  await once(cloud, 'listening')
  const apiUrl = `http://127.0.0.1:${(cloud.address() as AddressInfo).port}`
  setCloudLocation({ apiUrl, webUrl: apiUrl })
  const { promptCache } = setUpStoredData().desktop
  expect(await promptCache.triggerSync()).toEqual({ ok: false, error: 'No user signed in' })

  setCurrentAccessToken('token')
  await expect.poll(promptCache.listCached).toMatchObject([
    { id: 'favourite', isFavorite: true },
    { id: 'used', tags: ['a'], outputFormat: 'list' },
    { id: 'plain', inputPlaceholder: '{{INPUT}}' },
  ])
  expect((await promptCache.getCacheAge()).ageMs).toBeLessThan(MINUTE)

  result = () => 'a captive portal'
  expect(await promptCache.triggerSync()).toMatchObject({ ok: false })
  expect(await promptCache.listCached()).toHaveLength(3)

  result = () => {
    setCurrentAccessToken(null)
    setCurrentUserId(BEN)
    return { prompts }
  }
  expect(await promptCache.triggerSync()).toMatchObject({ ok: false })
  expect(await promptCache.listCached()).toEqual([])
})
