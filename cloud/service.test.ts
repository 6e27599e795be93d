import { once } from 'node:events'
import { get, type IncomingMessage, request } from 'node:http'
import { createServer } from 'node:net'
import { networkInterfaces } from 'node:os'
import { NEWER_DATA } from '@shared/cloud/local-service'
import { SIGN_UP_PATH } from '@shared/cloud/sign-in'
import { startTestCloud } from '@test/fixtures/cloud'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { describe, expect, onTestFinished, test } from 'vitest'
import { startCloudService } from './service'

const APP = 'http://app.localhost'
const addresses = Object.values(networkInterfaces()).flatMap((list) => list ?? [])
const loopbacks = addresses.filter(({ internal }) => internal).map(({ address }) => address)

async function statusAt(host: string, port: string, headers = {}): Promise<number | undefined> {
  const [reply] = (await once(get({ host, port, path: '/mailbox', headers }), 'response')) as [IncomingMessage]
  return reply.resume().statusCode
}

describe('listening', () => {
  test('every address of localhost answers, and no other address of this computer', async () => {
    const { port } = new URL((await startTestCloud()).url)
    for (const host of loopbacks) expect(await statusAt(host, port)).toBe(200)
    for (const { address } of addresses.filter(({ internal, family }) => !internal && family === 'IPv4')) {
      await expect(statusAt(address, port)).rejects.toThrow()
    }
  })

  test.each(loopbacks)(
    'it keeps its port until something else holds it on %s, then keeps the new one',
    async (host) => {
      const dataDir = temporaryFolder()
      async function portOfARun() {
        const service = await startCloudService({ dataDir })
        await service.stop()
        return Number(new URL(service.addresses.webUrl).port)
      }
      const first = await portOfARun()
      expect(await portOfARun()).toBe(first)

      const stranger = createServer().listen(first, host)
      onTestFinished(() => void stranger.close())
      await once(stranger, 'listening')
      const second = await portOfARun()
      expect(second).not.toBe(first)
      expect(await portOfARun()).toBe(second)
    },
  )

  test('it leaves the data of a newer version alone', async () => {
    const cloud = await startTestCloud()
    cloud.service.store.run("INSERT INTO migrations VALUES ('future/0010-future')")
    await cloud.stop()
    await expect(cloud.start()).rejects.toMatchObject({ code: NEWER_DATA })
  })
})

test.each([
  { headers: { 'Content-Length': 2 ** 30 }, status: 413 },
  { headers: { 'Transfer-Encoding': 'chunked' }, status: 411 },
])('a body with $headers is refused before it is read', async ({ headers, status }) => {
  const { url } = await startTestCloud()
  const endless = request(`${url}/auth/v1/recover`, { method: 'POST', headers })
  onTestFinished(() => void endless.destroy())
  endless.write('{')
  expect(await once(endless, 'response')).toMatchObject([{ statusCode: status }])
})

test.each([
  { path: 'meetings/finalizeMeetingNotes', status: 401 },
  { path: 'transcripts/t1/notes', status: 401 },
  { path: 'transcripts/t1', status: 413 },
])('notes with a picture of 20 MB get past the limit only where they are stored: $path', async ({ path, status }) => {
  const { url } = await startTestCloud()
  const large = request(`${url}/api/v1/protected/${path}`, { method: 'POST', headers: { 'Content-Length': 27e6 } })
  onTestFinished(() => void large.destroy())
  large.write('{')
  expect(await once(large, 'response')).toMatchObject([{ statusCode: status }])
})

test('no browser may keep on its disk what an account reads', async () => {
  const cloud = await startTestCloud()
  const headers = { Authorization: `Bearer ${cloud.signIn(await cloud.createAccount()).access_token}` }
  for (const path of ['/api/v1/protected/transcripts', '/auth/v1/user', '/mailbox']) {
    const reply = await fetch(cloud.url + path, { headers })
    expect([reply.status, reply.headers.get('Cache-Control')], path).toEqual([200, 'no-store'])
  }
})

describe('foreign web pages', () => {
  test('a foreign name that points at this computer is refused', async () => {
    const { port } = new URL((await startTestCloud()).url)
    for (const name of ['elsewhere.example', 'localhost.elsewhere.example']) {
      expect(await statusAt('127.0.0.1', port, { Host: `${name}:${port}` })).toBe(403)
    }
  })

  test.each(['https://elsewhere.example', 'http://localhost:3000', 'http://app.localhost:3000', 'null'])(
    'a request from %s has no effect',
    async (origin) => {
      const cloud = await startTestCloud()
      const email = 'mara@example.com'
      const post = (path: string, body: string | URLSearchParams) =>
        fetch(cloud.url + path, { method: 'POST', headers: { Origin: origin }, body })

      const replies = await Promise.all([
        post(SIGN_UP_PATH, new URLSearchParams({ email, password: 'a long password' })),
        post('/auth/v1/authorize?provider=google&redirect_to=quorvel://auth/callback', new URLSearchParams({ email })),
        post('/auth/v1/recover', JSON.stringify({ email })),
        fetch(`${cloud.url}/api/v1`, { method: 'OPTIONS', headers: { Origin: origin } }),
      ])
      expect(replies.map(({ status }) => status)).toEqual([403, 403, 403, 403])
      expect(cloud.mailTo(email)).toEqual([])
    },
  )

  test('the application may read every answer of the API, but the mailbox is for no page to read or frame', async () => {
    const { url } = await startTestCloud()
    for (const path of ['/api/v1', '/api/v1/protected/sessions', '/api/v1/nowhere', '/auth/v1/user']) {
      const reply = await fetch(url + path, { headers: { Origin: APP } })
      expect(reply.headers.get('Access-Control-Allow-Origin'), path).toBe(APP)
    }
    expect((await fetch(`${url}/mailbox`, { headers: { Origin: APP } })).status).toBe(403)
    expect((await fetch(`${url}/mailbox`)).headers.get('Content-Security-Policy')).toContain("frame-ancestors 'none'")
  })
})
