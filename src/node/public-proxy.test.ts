import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import { request } from 'node:http'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { text } from 'node:stream/consumers'
import { downloadLinkSound } from '@node/processes/yt-dlp'
import { startMediaSite } from '@test/fixtures/media-site'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startWebServer } from '@test/fixtures/web-server'
import { expect, onTestFinished, test } from 'vitest'
import { isPrivateAddress } from './private-address'
import { startPublicProxy } from './public-proxy'

const MIB = 1024 * 1024

/** Here 127.0.0.1, where the sites of tests are, counts as public, and 127.0.0.2 as the local network. */
async function startProxy({ maxBytes = 100 * MIB, upstream = '' } = {}) {
  const proxy = await startPublicProxy({ maxBytes, upstream, isPrivate: ({ address }) => address === '127.0.0.2' })
  onTestFinished(proxy.stop)
  return proxy
}

async function download(url: string, options?: Parameters<typeof startProxy>[0]) {
  const proxy = await startProxy(options)
  const folder = temporaryFolder()
  const link = { url, folder, id: 'link', ffmpegPath: 'ffmpeg', proxyUrl: proxy.url, onProgress() {} }
  const failed = await downloadLinkSound('yt-dlp', { ...link, signal: proxy.broken }).then(
    () => null,
    () => proxy.broken.reason,
  )
  return { failed, files: readdirSync(folder) }
}

test('yt-dlp gets a link through it, but neither a redirect into the local network nor too much', {
  timeout: 120_000,
}, async () => {
  const { talk } = await startMediaSite('Why bridges hum')
  const trap = await startWebServer((_, reply) => reply.writeHead(302, { Location: 'http://127.0.0.2:9/' }).end())
  expect(await download(talk)).toEqual({
    failed: null,
    files: [expect.stringMatching(/^link-Why bridges hum.*\.mp3$/)],
  })
  expect((await download(trap)).failed).toMatchObject({ code: 'PRIVATE_ADDRESS' })
  expect((await download(talk, { maxBytes: 1000 })).failed).toMatchObject({ code: 'TOO_LARGE' })
})

test('an encrypted connection passes through it, and is refused into the local network', async () => {
  const proxy = await startProxy()
  const { port } = new URL(await startWebServer((_, reply) => reply.end('hello')))
  const tunnelTo = async (path: string) => {
    const [answer, socket] = await once(request(proxy.url, { method: 'CONNECT', path }).end(), 'connect')
    return { status: answer.statusCode, socket }
  }
  const { status, socket } = await tunnelTo(`127.0.0.1:${port}`)
  expect(status).toBe(200)
  socket.write('GET / HTTP/1.1\r\nHost: site\r\nConnection: close\r\n\r\n')
  expect((await socket.setEncoding('utf8').toArray()).join('')).toContain('hello')
  expect((await tunnelTo('127.0.0.2:443')).status).toBe(502)
  expect(proxy.broken.reason).toMatchObject({ code: 'PRIVATE_ADDRESS' })
})

/** Accepts every connection to `site`, and tells `asked` of the address that it was given. */
type OwnProxy = (client: Socket, site: URL, asked: (target: string) => void) => Promise<void>

const HTTP_PROXY: OwnProxy = async (client, site, asked) => {
  const [head] = await once(client, 'data')
  asked(/^CONNECT (\S+)/.exec(String(head))?.[1] ?? '')
  client.write('HTTP/1.1 200 OK\r\n\r\n')
  tunnel(client, site)
}

const SOCKS4_PROXY: OwnProxy = async (client, site, asked) => {
  const [head] = await once(client, 'data')
  expect([...head.subarray(0, 2), head.at(-1)]).toEqual([4, 1, 0])
  asked(`${head.subarray(4, 8).join('.')}:${head.readUInt16BE(2)}`)
  client.write(Buffer.from([0, 90, 0, 0, 0, 0, 0, 0]))
  tunnel(client, site)
}

const SOCKS5_PROXY: OwnProxy = async (client, site, asked) => {
  expect([...(await once(client, 'data'))[0]]).toEqual([5, 2, 0, 2])
  client.write(Buffer.from([5, 2]))
  expect(String((await once(client, 'data'))[0])).toBe('\u0001\u0003ada\u0002p@')
  client.write(Buffer.from([1, 0]))
  const [head] = await once(client, 'data')
  expect([...head.subarray(0, 4)]).toEqual([5, 1, 0, 1])
  asked(`${head.subarray(4, 8).join('.')}:${head.readUInt16BE(8)}`)
  // An answer may come in pieces.
  client.write(Buffer.from([5, 0, 0]))
  await new Promise(setImmediate)
  client.write(Buffer.from([1, 0, 0, 0, 0, 0, 0]))
  tunnel(client, site)
}

function tunnel(client: Socket, site: URL) {
  client.pipe(connect(Number(site.port), site.hostname)).pipe(client)
}

test.each([
  ['http://', HTTP_PROXY],
  ['socks4://', SOCKS4_PROXY],
  ['socks5://ada:p%40@', SOCKS5_PROXY],
])(
  "it goes through the computer's own proxy at %s, which resolves no name and is not asked for the local network",
  async (start, ownProxy) => {
    const site = new URL(await startWebServer((_, reply) => reply.end('hello')))
    const asked: string[] = []
    const server = createServer((client) => void ownProxy(client, site, (target) => asked.push(target)))
    onTestFinished(() => void server.close())
    await once(server.listen(0, '127.0.0.1'), 'listening')
    const proxy = await startProxy({ upstream: `${start}127.0.0.1:${(server.address() as AddressInfo).port}` })
    const read = async (path: string) => {
      const [reply] = await once(request(proxy.url, { path }).end(), 'response')
      return { status: reply.statusCode, text: await text(reply) }
    }
    expect(await read(`http://localhost:${site.port}/`)).toEqual({ status: 200, text: 'hello' })
    expect(await read('http://127.0.0.2/')).toEqual({ status: 502, text: '' })
    expect(asked).toEqual([`127.0.0.1:${site.port}`])
  },
)

test.each([
  ['http://127.1/', true],
  ['http://[::ffff:10.0.0.1]/', true],
  ['http://100.100.100.200/', true],
  ['http://localhost/', true],
  ['http://[64:ff9b::192.168.1.4]/', true],
  ['http://[64:ff9b::192.0.2.1]/', false],
  ['https://192.0.2.1/', false],
  ['https://[2001:db8::1]/', false],
])('%s is private: %s', async (link, isPrivate) => {
  expect(await isPrivateAddress(link)).toBe(isPrivate)
})
