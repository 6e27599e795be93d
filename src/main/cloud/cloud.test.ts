import { generateKeyPairSync } from 'node:crypto'
import { once } from 'node:events'
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { createServer } from 'node:https'
import { type AddressInfo, connect, createServer as createTcpServer } from 'node:net'
import { getCurrentAccessToken, setCurrentAccessToken, setCurrentUserId } from '@main/session'
import type { UserId } from '@shared/ids'
import type { FakeShell } from '@shell/fake'
import { ADA, BEN, openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { getCloudLocation, setCloudLocation } from './addresses'
import { createSelfSignedCertificate, ensureLocalCertificate } from './certificate'
import { requestCloud } from './client'
import { downloadText } from './download'
import { getLastOnlineAt } from './last-online'
import { isCloudReachable, pingHealth, watchReachability } from './reachability'
import { putToStorage } from './storage'

const tokenOf = (userId: UserId) => `head.${Buffer.from(JSON.stringify({ sub: userId })).toString('base64url')}.mark`

let shell: FakeShell

beforeEach(() => {
  shell = installFakeShell()
  setCurrentUserId(ADA)
  setCurrentAccessToken(tokenOf(ADA))
})

async function setUpService(answer: RequestListener): Promise<void> {
  const { pem, keyFile } = ensureLocalCertificate(temporaryFolder())
  const server = createServer({ cert: pem, key: readFileSync(keyFile) }, answer)
  await once(server.listen(0, 'localhost'), 'listening')
  onTestFinished(() => server.close().closeAllConnections())
  const apiUrl = `https://localhost:${(server.address() as AddressInfo).port}`
  setCloudLocation({ apiUrl, webUrl: apiUrl, certificate: pem })
}

test('the certificate is made once, with a private key, and again when a file is damaged', () => {
  const folder = temporaryFolder()
  const first = ensureLocalCertificate(folder)
  expect(statSync(first.keyFile).mode & 0o777).toBe(0o600)
  expect(ensureLocalCertificate(folder)).toEqual(first)
  writeFileSync(first.keyFile, readFileSync(ensureLocalCertificate(temporaryFolder()).keyFile))
  expect(ensureLocalCertificate(folder).keyHash).not.toBe(first.keyHash)
})

test('the client says who asks, and talks to no other certificate than ours', async () => {
  await setUpService((request, response) => response.end(JSON.stringify(request.headers)))
  expect(await requestCloud('/api/v1/me')).toMatchObject({
    authorization: `Bearer ${tokenOf(ADA)}`,
    'x-quorvel-client': 'desktop-linux@1.2.3',
  })
  setCloudLocation({ ...getCloudLocation(), certificate: ensureLocalCertificate(temporaryFolder()).pem })
  await expect(requestCloud('/api/v1/me')).rejects.toMatchObject({ status: 0, code: 'NETWORK_ERROR' })
})

test.each<{ name: string; answer: RequestListener; timeoutMs?: number; error: object }>([
  {
    name: 'a refusal',
    answer: (_request, response) => response.writeHead(409).end('{"code":"TAKEN","error":"It is taken"}'),
    error: { status: 409, code: 'TAKEN', message: 'It is taken' },
  },
  {
    name: 'a body that never ends',
    answer: (_request, response) => response.write('{'),
    timeoutMs: 300,
    error: { status: 0, code: 'TIMEOUT' },
  },
  {
    name: 'an answer for the previous user',
    answer: (_request, response) => {
      setCurrentUserId(BEN)
      response.end('{}')
    },
    error: { code: 'USER_CHANGED' },
  },
])('$name rejects', async ({ answer, timeoutMs, error }) => {
  await setUpService(answer)
  await expect(requestCloud('/api/v1/prompts', { timeoutMs })).rejects.toMatchObject(error)
})

test.each(['http', 'socks5'])(
  "all requests go through the computer's %s proxy, which finds the service",
  async (kind) => {
    const keys = generateKeyPairSync('ec', { namedCurve: 'P-256' })
    const certificate = createSelfSignedCertificate('cloud.example', keys)
    const key = keys.privateKey.export({ type: 'pkcs8', format: 'pem' })
    const service = createServer({ cert: certificate, key }, (request, reply) => {
      request
        .resume()
        .on('end', () => reply.writeHead(200, { ETag: 'a' }).end(request.method === 'GET' ? '{"ok":true}' : ''))
    })
    const asked: string[] = []
    const proxy = createTcpServer(async (client) => {
      const greeting = await once(client, 'data')
      if (kind === 'socks5') client.write(Buffer.from([5, 0]))
      asked.push(String(kind === 'socks5' ? await once(client, 'data') : greeting))
      client.write(kind === 'socks5' ? Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]) : 'HTTP/1.1 200 OK\r\n\r\n')
      client.pipe(connect((service.address() as AddressInfo).port)).pipe(client)
    })
    for (const server of [service, proxy]) {
      await once(server.listen(0), 'listening')
      onTestFinished(() => void server.close())
    }
    vi.stubEnv('https_proxy', `${kind}://127.0.0.1:${(proxy.address() as AddressInfo).port}`)
    vi.stubEnv('no_proxy', 'localhost, .internal.example')
    onTestFinished(() => void vi.unstubAllEnvs())
    const apiUrl = 'https://cloud.example'
    setCloudLocation({ apiUrl, webUrl: apiUrl, certificate })

    expect(await requestCloud('/api/v1/me')).toEqual({ ok: true })
    expect(await putToStorage(`${apiUrl}/sound`, Buffer.from('sound'))).toBe('a')
    expect(await downloadText('/api/v1/downloads/list')).toBe('{"ok":true}')
    expect(asked).toEqual(Array(3).fill(expect.stringContaining('cloud.example')))
  },
)

const PAGE = '<h1>Welcome</h1>'

test.each<[what: string, status: number, headers: Record<string, string>, error: object | null, body?: string]>([
  ['its ETag', 200, { ETag: 'a' }, null],
  ['its ETag and the type of a page', 200, { ETag: 'a', 'Content-Type': 'text/html; charset=utf-8' }, null],
  ["a page of a hotel's network", 200, { 'Content-Type': 'text/html; charset=utf-8' }, { status: 0 }, PAGE],
  ['a page whose type a proxy has removed', 200, {}, { status: 0 }, PAGE],
  ["the way to a hotel's page", 302, { Location: '/login' }, { status: 0 }],
  ['a refusal', 403, { 'Content-Type': 'text/html' }, { status: 403 }],
])('storage that answers with %s', async (_, status, headers, error, body) => {
  await setUpService((request, response) =>
    request.resume().on('end', () => response.writeHead(status, headers).end(body)),
  )
  const put = putToStorage(getCloudLocation().apiUrl, Buffer.from('sound'))
  if (error) await expect(put).rejects.toMatchObject(error)
  else expect(await put).toBe('a')
})

test("whichever of id and token arrives first, one user's token never goes with another's id", async () => {
  setCurrentUserId(BEN)
  await expect(requestCloud('/api/v1/me')).rejects.toMatchObject({ code: 'NO_USER' })
  setCurrentAccessToken(tokenOf(BEN))
  expect(getCurrentAccessToken()).toBe(tokenOf(BEN))
  setCurrentAccessToken(tokenOf(ADA))
  expect(getCurrentAccessToken()).toBeNull()
})

test('only a ping that the service answers counts as having been online', async () => {
  openTestDatabase()
  const { page } = shell.openWindow()
  const verdicts = () => page.pushed('network:reachability-changed').flat()
  let reply: readonly [status: number, body: string] = [503, '{}']
  await setUpService((_request, response) => response.writeHead(reply[0], { Location: '/login' }).end(reply[1]))

  onTestFinished(watchReachability())
  await expect.poll(verdicts).toEqual([{ isReachable: false }])
  // So does a hotel's network, until somebody has signed in to it.
  for (reply of [
    [200, '<h1>Welcome</h1>'],
    [302, ''],
    [511, '{}'],
  ] as const)
    expect(await pingHealth()).toBe(false)
  expect([getLastOnlineAt(), page.pushed('auth:online-confirmed')]).toEqual([null, []])

  reply = [200, '{}']
  setCurrentUserId(BEN)
  await expect.poll(isCloudReachable).toBe(true)
  expect(verdicts().at(-1)).toEqual({ isReachable: true })
  expect([getLastOnlineAt(), page.pushed('auth:online-confirmed')]).toEqual([expect.any(Number), [[]]])
})

test.each([200, 204])('a change that the service answers with nothing but %i is made', async (status) => {
  await setUpService((_request, response) => response.writeHead(status).end())
  expect(await pingHealth()).toBe(true)
  const [path, code] = ['/api/v1/protected/prompts/p', 'BAD_REPLY'] as const
  expect(await requestCloud(path, { method: 'PATCH', body: {} })).toEqual({})
  for (const method of ['GET', 'POST'] as const)
    await expect(requestCloud(path, { method })).rejects.toMatchObject({ code })
})
