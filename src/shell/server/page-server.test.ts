import { once } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import { type IncomingMessage, request } from 'node:http'
import { dirname, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { deferred } from '@shared/deferred'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { createFakeShell } from '../fake'
import { MESSAGES_RECEIVED, NO_REPLY } from '../injected/protocol'
import { BridgeServer } from './bridge-server'
import { PageServer } from './page-server'

let server: PageServer
let bridge: BridgeServer
let port: number
let ours: Record<string, string>

beforeEach(async () => {
  const folder = temporaryFolder()
  for (const file of ['pages/index.html', 'pages/assets/index-Ab3_x-9Z.js', 'main/index.js', 'pages/.hidden']) {
    mkdirSync(dirname(join(folder, file)), { recursive: true })
    writeFileSync(join(folder, file), file)
  }
  bridge = new BridgeServer()
  await bridge.load()
  server = new PageServer(folder, (...upgrade) => bridge.accept(...upgrade))
  port = await server.listen()
  ours = { host: 'app.localhost', cookie: `other=1; shell=${server.cookie.value}` }
  onTestFinished(() => server.close())
})

async function ask(path: string, headers = ours, body?: string): Promise<IncomingMessage> {
  const asking = request({ host: '127.0.0.1', port, path, headers, method: body ? 'POST' : 'GET' }).end(body)
  return (await once(asking, 'response'))[0]
}

test('serves the pages, and lets the browser keep only what has a hash in its name', async () => {
  const page = await ask('/pages/index.html?kind=main')
  expect([await text(page), page.headers['cache-control']]).toEqual(['pages/index.html', 'no-cache'])
  expect((await ask('/pages/assets/index-Ab3_x-9Z.js')).headers['cache-control']).toContain('immutable')
})

test.each([
  ['no cookie', { cookie: '' }],
  ['a wrong cookie', { cookie: `shell=${'x'.repeat(32)}` }],
  ['another host', { host: 'rebound.example' }],
  ['another origin', { origin: 'http://localhost:3000' }],
])('refuses a request with %s', async (_name, headers) => {
  expect((await ask('/pages/index.html', { ...ours, ...headers })).statusCode).toBe(403)
})

test.each([
  '/main/index.js',
  '/pages/../main/index.js',
  '/pages/..%2fmain/index.js',
  '/pages/%2e%2e/main/index.js',
  '/pages/..%5cmain%5cindex.js',
  '/pages/.hidden',
  '/pages/%00',
  '/pages/%',
  '/pages',
])('has nothing at %s', async (path) => {
  expect((await ask(path)).statusCode).toBe(404)
})

test('a route gets range and body, and its stream is cancelled when the page lets go', async () => {
  const cancel = vi.fn()
  server.route(
    '/echo/',
    async (asked) => new Response(`${asked.headers.get('range')} ${await asked.text()}`, { status: 206 }),
  )
  server.route(
    '/endless/',
    () => new Response(new ReadableStream({ pull: (to) => to.enqueue(new Uint8Array(9999)), cancel })),
  )
  server.route('/broken/', () => Promise.reject(new Error('no disk')))

  const echo = await ask('/echo/a', { ...ours, range: 'bytes=2-' }, 'body')
  expect([echo.statusCode, await text(echo)]).toEqual([206, 'bytes=2- body'])
  expect((await ask('/broken/a')).statusCode).toBe(500)
  ;(await ask('/endless/a')).destroy()
  await expect.poll(() => cancel).toHaveBeenCalled()
})

test('the bridge takes a socket only with cookie, origin and token, and drops one that talks nonsense', async () => {
  const { token } = bridge.openConnection(createFakeShell().openWindow().page)
  const connect = (protocol: string, headers: object) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/_shell/bridge`, protocol, {
      headers: { ...ours, origin: 'http://app.localhost', ...headers },
    })
    return once(socket, 'open').then(() => socket)
  }
  await expect(connect(token, { cookie: '' })).rejects.toThrow()
  await expect(connect(token, { origin: 'https://foreign.example' })).rejects.toThrow()
  await expect(connect('guessed', {})).rejects.toThrow()

  const socket = await connect(token, {})
  socket.send(Buffer.from([0xc1, 0xff, 0x00]))
  await once(socket, 'close')
})

test('a document whose connection broke gets what it lacks, each once, and the next document gets none of it', async () => {
  const slow = deferred<string>()
  onTestFinished(bridge.handle('ping', () => {}))
  onTestFinished(bridge.handle('work', () => slow.promise))
  const connection = bridge.openConnection(createFakeShell().openWindow().page)
  connection.expectDocument()
  const connect = async (state: string) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/_shell/bridge?${state}`, connection.token, {
      headers: { ...ours, origin: 'http://app.localhost' },
    })
    const heard: unknown[] = []
    socket.on('message', (data: Buffer) => heard.push(bridge.packr.unpack(data).slice(0, 2).join(' ')))
    await once(socket, 'open')
    const say = (...call: unknown[]) => socket.send(bridge.packr.pack(call))
    return { heard, say, cut: () => once(socket, 'close', void socket.close()) }
  }

  const first = await connect('document=a&received=0')
  for (const channel of ['one', 'two', 'three']) connection.push(channel, [])
  first.say(NO_REPLY, MESSAGES_RECEIVED, [1])
  first.say(7, 'work', [])
  first.say(8, 'ping', [])
  await expect.poll(() => first.heard).toEqual(['connected 0', 'push one', 'push two', 'push three', 'reply 8'])
  await first.cut()
  slow.resolve('done')

  // The document knows from the first message that request 8 has arrived, and repeats those after it.
  const second = await connect('document=a&received=2')
  for (const received of [1, 2]) second.say(NO_REPLY, MESSAGES_RECEIVED, [received])
  second.say(9, 'ping', [])
  await expect.poll(() => second.heard).toEqual(['connected 8', 'push three', 'reply 8', 'reply 7', 'reply 9'])
  const third = await connect('document=a&received=6')
  connection.push('four', [])
  third.say(10, 'work', [])
  await expect.poll(() => third.heard).toEqual(['connected 9', 'push four', 'reply 10'])

  const next = await connect('document=b&received=0')
  connection.push('five', [])
  await expect.poll(() => next.heard).toEqual(['connected 0', 'push five'])
})
