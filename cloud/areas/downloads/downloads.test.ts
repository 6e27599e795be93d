/*
 * Starts the real cloud service against local web servers that play the publishers, and checks
 * what it offers for download. The tests cover the three origins of a model: the catalogue with
 * digests asked at run time, a models source with a manifest, and a plain folder of files. Others
 * check the engine, the Silero files, the yt-dlp version and a download with the wrong content.
 * Each test starts with a fresh data folder, so a digest stored by one cannot help another.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { startCloudService } from '@cloud/service'
import { MODELS_PATH, YTDLP_LATEST_PATH } from '@shared/cloud/downloads'
import { VOICEPRINT_MODEL_ID } from '@shared/live-speakers/params'
import { offlineModelManifestSchema } from '@shared/models/catalogue'
import { SILERO_GGML, SILERO_ONNX, YTDLP_VERSION } from '@shared/models/engine-files'
import { engine } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startWebServer } from '@test/fixtures/web-server'
import { expect, onTestFinished, test } from 'vitest'
import { OwnModels } from './own-models'
import type { DownloadSources } from './sources'

/**
 * This catalogue entry must lack a digest, or the publisher would not be asked and the first two
 * tests would prove nothing.
 */
const WITHOUT_DIGEST = 'qwen3.5-2b-ud-q2-k-xl'
const ENGINE_ZIP = '/api/v1/downloads/engine/whisper-cpp/v1.9.1/whisper-linux-x64.zip'

async function startService(downloads: DownloadSources) {
  const service = await startCloudService({ dataDir: temporaryFolder(), downloads })
  onTestFinished(service.stop)
  const get = (path: string, init?: RequestInit) => fetch(new URL(path, service.addresses.apiUrl), init)
  // Fetches the manifest anew on each call, which matters for polling: a digest that has arrived
  // meanwhile shows up in the next reply.
  const models = async () =>
    offlineModelManifestSchema.parse(await (await get(`${MODELS_PATH}/manifest-v6.json`)).json()).models
  return { get, models, model: async (id: string) => (await models()).find((entry) => entry.id === id) }
}

const digestOf = async (reply: Response) =>
  createHash('sha256')
    .update(Buffer.from(await reply.arrayBuffer()))
    .digest('hex')

/**
 * The lengths matter: the resolver accepts a commit only if it has 40 hexadecimal digits.
 */
const [COMMIT, DIGEST] = ['c'.repeat(40), 'd'.repeat(64)]

function nameDigest(reply: ServerResponse): void {
  // The quotes around the digest belong to the format of an etag and have to be stripped by the
  // service. The size arrives as text and comes out as the number 77.
  const headers = { 'x-repo-commit': COMMIT, 'x-linked-size': '77', 'x-linked-etag': `"${DIGEST}"` }
  reply.writeHead(302, { ...headers, location: '/signed' }).end()
}

test('the first catalogue has a digest that the publisher names in time, with a fixed commit', async () => {
  const hub = await startWebServer((_request, reply) => nameDigest(reply))
  // The long wait is an upper bound, not a delay: the catalogue is sent as soon as the publisher
  // has replied.
  const service = await startService({ publishers: { hub, github: hub }, digestWaitMs: 20_000 })
  expect(await service.model(WITHOUT_DIGEST)).toMatchObject({
    sha256: DIGEST,
    size_bytes: 77,
    url: expect.stringContaining(`/resolve/${COMMIT}/`),
  })
})

test('a slow publisher does not hold up the catalogue: its entry is left out until it has replied', async () => {
  const waiting: ServerResponse[] = []
  // Holds the replies open, so that the test decides when the publisher answers.
  const hub = await startWebServer((_request, reply) => waiting.push(reply))
  // With no time to wait, the first catalogue goes out before the digest can be known.
  const service = await startService({ publishers: { hub, github: hub }, digestWaitMs: 0 })

  const first = await service.models()
  expect(first.map(({ id }) => id)).not.toContain(WITHOUT_DIGEST)
  expect(first.every(({ url }) => url.startsWith('https://'))).toBe(true)
  await expect.poll(() => waiting).toHaveLength(1)
  waiting.forEach(nameDigest)
  // The late reply is stored and used by a later request. The publisher is not asked a second time
  // for it, as the resolver waits five minutes between attempts.
  await expect.poll(() => service.model(WITHOUT_DIGEST)).toMatchObject({ sha256: DIGEST })
})

test('a models source with a manifest replaces the catalogue, and its files can be resumed', async () => {
  const service = await startService({ modelsSource: writeModelsSource(temporaryFolder()) })
  const { url = '', sha256, size_bytes = 0 } = (await service.model(WITHOUT_DIGEST)) ?? {}

  expect(await digestOf(await service.get(url))).toBe(sha256)
  // Ranges count from 0 and include both ends, so starting at the size minus 5 leaves exactly the
  // last 5 bytes. Starting at the size itself is one past the end, hence 416 below.
  const rest = await service.get(url, { headers: { Range: `bytes=${size_bytes - 5}-` } })
  expect([rest.status, (await rest.arrayBuffer()).byteLength]).toEqual([206, 5])
  expect((await service.get(url, { headers: { Range: `bytes=${size_bytes}-` } })).status).toBe(416)
})

test('a models source without a manifest serves the files that it has, and none outside it', async () => {
  const parent = temporaryFolder()
  const modelsSource = join(parent, 'models')
  // Lies beside the served folder, where a path that climbs one level up would reach it.
  writeFileSync(join(parent, 'secret'), 'x')
  mkdirSync(modelsSource)
  writeFileSync(join(modelsSource, 'whisper-small.gguf'), 'model')
  const service = await startService({ modelsSource })

  expect(await (await service.get((await service.model('whisper-small'))?.url ?? '')).text()).toBe('model')
  expect((await service.model('whisper-large-v3'))?.url).toMatch(/^https:\/\/huggingface\.co\//)
  // The slash is encoded because `new URL` would otherwise resolve the `..` itself, and the
  // service would never see the attempt.
  expect((await service.get(`${MODELS_PATH}/..%2Fsecret`)).status).toBe(404)
})

test('the engine and the Silero files match their digests', async () => {
  const { get } = await startService({ engineDir: engine.downloadsDir })
  // The checksum file is searched, not compared as a whole, so it may hold more than the digest.
  expect(await (await get(`${ENGINE_ZIP}.sha256`)).text()).toContain(await digestOf(await get(ENGINE_ZIP)))
  for (const { name, sha256 } of [SILERO_GGML, SILERO_ONNX]) {
    expect(await digestOf(await get(`/api/v1/downloads/silero/${name}`))).toBe(sha256)
  }
})

test('without a built engine the service says what is missing, and leaves Silero to its publisher', async () => {
  const { get } = await startService({})
  expect(await (await get(ENGINE_ZIP)).json()).toMatchObject({ error: expect.stringContaining('Install cmake') })
  // Without following the redirect, the test can read its target and needs no connection to the
  // publisher.
  const silero = await get(`/api/v1/downloads/silero/${SILERO_GGML.name}`, { redirect: 'manual' })
  expect(silero.headers.get('location')).toBe(SILERO_GGML.url)
})

// A tag counts only if it looks like a version. One with a path in it falls back to the built-in
// version, as does a refusal, whose undefined tag vanishes from the JSON.
test.each([
  { status: 200, tag: '2027.01.05', version: '2027.01.05' },
  { status: 200, tag: '../other', version: YTDLP_VERSION },
  { status: 429, tag: undefined, version: YTDLP_VERSION },
])('yt-dlp is $version when GitHub replies $status with $tag', async ({ status, tag, version }) => {
  const github = await startWebServer((_request, reply) =>
    reply.writeHead(status).end(JSON.stringify({ tag_name: tag })),
  )
  const { get } = await startService({ publishers: { hub: github, github } })
  expect(await (await get(YTDLP_LATEST_PATH)).json()).toEqual({ version })
})

test('a model of another digest than the catalogue names is not used', async () => {
  const paths: string[] = []
  const hub = await startWebServer((request, reply) => {
    paths.push(request.url ?? '')
    reply.end('something else')
  })
  const dataDir = temporaryFolder()
  const models = new OwnModels(dataDir, { publishers: { hub, github: hub } })
  // Two searches at the same time share one download, which is why a single path is recorded
  // below. Both get null, since the content does not match the digest.
  expect(await Promise.all([models.find(VOICEPRINT_MODEL_ID), models.find(VOICEPRINT_MODEL_ID)])).toEqual([null, null])
  expect(paths).toEqual([expect.stringContaining('campplus')])
  // The rejected file must not stay behind, not even under a temporary name.
  expect(readdirSync(join(dataDir, 'models'))).toEqual([])
})
