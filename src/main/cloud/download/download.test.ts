import { createHash, randomBytes } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { startCloudService } from '@cloud/service'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startWebServer } from '@test/fixtures/web-server'
import { expect, onTestFinished, test } from 'vitest'
import { setCloudLocation } from '../addresses'
import { ensureLocalCertificate } from '../certificate'
import { type DownloadOptions, downloadFile, downloadText } from '.'

const MIB = 1024 * 1024
const BODY = randomBytes(8 * MIB)
const EXPECTED = { sizeBytes: BODY.length, sha256: createHash('sha256').update(BODY).digest('hex') }

/** Sends the range that is asked for, and closes the connection after `dropAfter` bytes. */
function send({ headers }: IncomingMessage, reply: ServerResponse, { dropAfter = BODY.length, ranges = true } = {}) {
  const start = ranges ? Number(headers.range?.match(/\d+/)?.[0] ?? 0) : 0
  if (start > 0) reply.setHeader('Content-Range', `bytes ${start}-${BODY.length - 1}/${BODY.length}`)
  reply.writeHead(start > 0 ? 206 : 200, { 'Content-Length': BODY.length - start })
  reply.write(BODY.subarray(start, start + dropAfter), () => reply.socket?.end())
}

async function download(
  listener: RequestListener,
  options: DownloadOptions = {},
  path = join(temporaryFolder(), 'part'),
) {
  const result = await downloadFile(await startWebServer(listener), path, { ...EXPECTED, backoffMs: 1, ...options })
  expect(readFileSync(path).equals(BODY)).toBe(true)
  return result
}

test('dropped connections are resumed through a redirect to another host, with progress that never goes back', async () => {
  const storage = await startWebServer((request, reply) => send(request, reply, { dropAfter: 1.5 * MIB }))
  const progress: number[] = []
  const result = await download((_request, reply) => reply.writeHead(302, { Location: `${storage}/signed` }).end(), {
    onProgress: (received) => progress.push(received),
  })
  expect(result).toEqual(EXPECTED)
  expect(progress).toEqual(progress.toSorted((a, b) => a - b))
  expect(progress.at(-1)).toBe(BODY.length)
})

test.each([
  { left: 'a part', bytes: BODY.subarray(0, 1000), ranges: true, asked: ['bytes=1000-'] },
  { left: 'a part, at a host without ranges', bytes: BODY.subarray(0, 1000), ranges: false, asked: ['bytes=1000-'] },
  { left: 'the whole file', bytes: BODY, ranges: true, asked: [] },
  { left: 'too much', bytes: Buffer.alloc(BODY.length + 1), ranges: true, asked: [undefined] },
])('an earlier download that left $left is completed', async ({ bytes, ranges, asked }) => {
  const path = join(temporaryFolder(), 'part')
  writeFileSync(path, bytes)
  const requests: (string | undefined)[] = []
  const host: RequestListener = (request, reply) => {
    requests.push(request.headers.range)
    send(request, reply, { ranges })
  }
  await download(host, { resume: true }, path)
  expect(requests).toEqual(asked)
})

test.each<[string, string, RequestListener, DownloadOptions?]>([
  ['http_error', 'refuses', (_request, reply) => reply.writeHead(503).end()],
  ['web_page', 'sends a page', (_request, reply) => reply.writeHead(200, { 'Content-Type': 'text/html' }).end('<p>')],
  ['size_mismatch', 'sends too little', (_request, reply) => reply.end('short')],
  ['size_mismatch', 'sends too much', send, { sizeBytes: 10 }],
  ['sha256_mismatch', 'sends other bytes', (_request, reply) => reply.end(Buffer.alloc(BODY.length))],
  ['network', 'hangs up at once', (request) => request.socket.destroy()],
  ['network', 'drops without progress', (request, reply) => send(request, reply, { dropAfter: 100 })],
  [
    'network',
    'drops and ignores ranges',
    (request, reply) => send(request, reply, { dropAfter: 2 * MIB, ranges: false }),
  ],
  ['stalled', 'goes silent', ({ headers }, reply) => headers.range ?? reply.write('x'), { stallMs: 200 }],
  ['too_many_redirects', 'redirects in a circle', (_request, reply) => reply.writeHead(307, { Location: '/' }).end()],
  [
    'unsafe_address',
    'redirects to http',
    (_request, reply) => reply.writeHead(302, { Location: 'http://a.test' }).end(),
  ],
])('%s: a host that %s', async (code, _what, host, options) => {
  await expect(download(host, options)).rejects.toMatchObject({ code })
})

test.runIf(process.platform === 'linux')('a full disk is named as such', async () => {
  await expect(download(send, {}, '/dev/full')).rejects.toMatchObject({ code: 'disk_space' })
})

test('a cancel ends a download whose host is silent', async () => {
  const abort = new AbortController()
  const options = { signal: abort.signal, onProgress: () => abort.abort() }
  await expect(download((_request, reply) => reply.write('x'), options)).rejects.toMatchObject({ code: 'CANCELLED' })
})

test('our own service is trusted by its certificate alone, and its refusals are explained', async () => {
  const dataDir = temporaryFolder()
  const { pem, keyFile } = ensureLocalCertificate(dataDir)
  const service = await startCloudService({ dataDir, certificate: { cert: pem, key: readFileSync(keyFile, 'utf8') } })
  onTestFinished(service.stop)

  setCloudLocation({ ...service.addresses, certificate: pem })
  expect(await downloadText('/api/v1/downloads/models/manifest-v6.json')).toContain('whisper-small')
  await expect(downloadText('/api/v1/downloads/models/x')).rejects.toMatchObject({
    status: 404,
    explanation: 'Model not found',
  })

  setCloudLocation({ ...service.addresses, certificate: ensureLocalCertificate(temporaryFolder()).pem })
  await expect(downloadText('/api/v1/downloads/models/manifest-v6.json')).rejects.toMatchObject({ code: 'network' })
})
