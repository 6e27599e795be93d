import { startTestCloud } from '@test/fixtures/cloud'
import { expect, test } from 'vitest'

test('a fault takes only its own requests, as many as it was told, and a page can read it', async () => {
  const cloud = await startTestCloud()
  const ping = (method = 'GET') => fetch(`${cloud.url}/api/v1`, { method, headers: { Origin: 'http://app.localhost' } })
  cloud.fail({ kind: 'status', status: 429, path: /v1$/, times: 2, headers: { 'Retry-After': '7' } })

  expect((await fetch(`${cloud.url}/login`)).status).toBe(200)
  expect((await ping('OPTIONS')).status).toBe(204)
  const refused = await ping()
  expect(Object.fromEntries(refused.headers)).toMatchObject({
    'retry-after': '7',
    'access-control-allow-origin': 'http://app.localhost',
  })
  await ping()
  await ping()
  expect(cloud.requestsTo('/api/v1').map(({ status }) => status)).toEqual([429, 429, 200])
})

test('a hanging request is answered when the fault is cleared, and does not keep the service from stopping', async () => {
  const cloud = await startTestCloud()
  const release = cloud.fail({ kind: 'hang' })
  const first = fetch(`${cloud.url}/api/v1`)
  await expect.poll(() => cloud.requests).toMatchObject([{ status: null }])
  release()
  expect((await first).status).toBe(200)

  cloud.fail({ kind: 'hang' })
  const second = fetch(`${cloud.url}/api/v1`).catch(() => 'broken')
  await expect.poll(() => cloud.requests).toHaveLength(2)
  await cloud.stop()
  expect(await second).toBe('broken')
})

test.each([
  { afterWork: false, uiLanguage: null },
  { afterWork: true, uiLanguage: 'de' },
])('a cut connection with afterWork $afterWork leaves $uiLanguage', async ({ afterWork, uiLanguage }) => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  cloud.fail({ kind: 'cut', method: 'PUT', afterWork })

  await expect(cloud.call(mara, 'PUT', '/preferences/ui-language', { uiLanguage: 'de' })).rejects.toThrow()
  expect((await cloud.call(mara, 'GET', '/preferences/ui-language')).body).toEqual({ uiLanguage })
})

test('a slow reply is late but right; a nonsense one is prompt but unreadable', async () => {
  const cloud = await startTestCloud()
  cloud.fail({ kind: 'slow', ms: 100, times: 1 })
  cloud.fail({ kind: 'nonsense' })

  const start = performance.now()
  expect(await (await fetch(`${cloud.url}/api/v1`)).json()).toMatchObject({ status: 'ok' })
  expect(performance.now() - start).toBeGreaterThan(95)
  await expect((await fetch(`${cloud.url}/api/v1`)).json()).rejects.toThrow(SyntaxError)
})
