/*
 * Tests the setup of the automatic engine against a test database, a temporary folder and stubs
 * for hardware, engine and downloads. `setUp` builds a new setup object and hands out `asked`, the
 * ids of the models whose download was started. The stub only records these, so a model becomes
 * available when a test calls `makeReady`. The tests then look at what the setup resolves, asks
 * for or reports. The last two check the choice of a tier and the summed progress without any of
 * this.
 */
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setCloudLocation } from '@main/cloud/addresses'
import { getModelState, upsertModelState } from '@main/database/models/model-states'
import { setSetting } from '@main/database/settings'
import type { LlamaEngine } from '@main/offline/engine/llama-engine'
import { setCurrentAccessToken, setCurrentUserId } from '@main/session'
import { autoEngineModelIds, summariseAutoEngineParts } from '@shared/models/auto-engine'
import { ADA, openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startWebServer } from '@test/fixtures/web-server'
import { expect, test } from 'vitest'
import { AutoEngineSetup, chooseAutoTier } from './setup'

const [WEIGHTS, PROJECTOR] = autoEngineModelIds('0.6b')
const GIB = 2 ** 30

/** A Mac on which whisper is settled and llama-server came with the application, unless `program` says otherwise. */
function setUp({ flag = '1', program = '/llama-server' as string | null } = {}) {
  installFakeShell().app.platform = 'darwin'
  // `setSetting` is given no database, so the test database is opened before it.
  const db = openTestDatabase()
  setSetting('transcription_engine', 'auto')
  const folder = temporaryFolder()
  const asked: string[] = []
  const setup = new AutoEngineSetup({
    db,
    hardware: { getReliableVramMb: async () => undefined, describeMachine: async () => ({ logicalCores: 40 }) },
    engine: {
      // Installing and refreshing the manifest both reject, as on a computer without a network.
      // With `program` as null there is thus no way to get a server.
      isLlamaEngineSupported: () => true,
      resolveLlamaVariant: async () => 'cpu',
      getLlamaServerPath: async () => program,
      getDownloadBytes: () => 18,
      ensureLlamaEngineInstalled: () => Promise.reject(new Error('offline')),
    } as unknown as LlamaEngine,
    models: {
      getCachedManifest: () => undefined,
      refreshManifest: () => Promise.reject(new Error('offline')),
      getQueue: () => [],
      isInProgress: () => false,
      startDownload: async (id) => void asked.push(id),
    },
    environment: { QUORVEL_AUTO_ENGINE: flag },
  })
  // Both the file and the database row are needed: the first test deletes only the file and
  // expects the model to be missing. The file may be empty, although the row says 2 GiB.
  const makeReady = (id: string) => {
    const file_path = join(folder, id)
    writeFileSync(file_path, '')
    upsertModelState(db, { model_id: id, state: 'ready', file_path, total_bytes: 2 * GIB })
  }
  return { db, setup, asked, makeReady }
}

test('a file waits for no download: it is asked for in the background, also when a file of a model was deleted', async () => {
  const { db, setup, asked, makeReady } = setUp()
  expect(await setup.resolveAssets()).toBeNull()
  expect(asked).toEqual([WEIGHTS, PROJECTOR])

  makeReady(WEIGHTS)
  makeReady(PROJECTOR)
  // The 40 logical cores of the fake machine still give only 8 threads.
  expect(await setup.resolveAssets()).toMatchObject({
    serverPath: '/llama-server',
    tier: '0.6b',
    gpu: false,
    threads: 8,
  })
  rmSync(getModelState(db, WEIGHTS)?.file_path ?? '')
  expect(await setup.resolveAssets()).toBeNull()
  // Only the weights are asked for again, as the projector still has its file.
  expect(asked).toEqual([WEIGHTS, PROJECTOR, WEIGHTS])
  const { parts } = await setup.getAutoEngineStatus()
  expect(parts.map(({ state }) => state)).toEqual(['ready', 'missing', 'ready'])
})

test('a program that could not be installed shows as failed', async () => {
  const { setup } = setUp({ program: null })
  await setup.prepareAutoEngine()
  const engine = { id: 'engine', state: 'failed', sizeBytes: 18, doneBytes: 0 }
  // Polled, because the rejected installation may reach the status only after `prepareAutoEngine`
  // has resolved. The 18 bytes come from the stub.
  await expect.poll(async () => (await setup.getAutoEngineStatus()).parts[0]).toEqual(engine)
})

test('after a restart only a download that had begun goes on', async () => {
  const { setup, asked, makeReady } = setUp()
  expect(await setup.checkAutoEngineResume()).toBe('nothing')
  makeReady(WEIGHTS)
  // One ready model is the sign that the download had begun, so only the other one is asked for.
  // With both missing, the check before it started nothing.
  expect(await setup.checkAutoEngineResume()).toBe('resumed')
  expect(asked).toEqual([PROJECTOR])
  // The projector is still missing here, but with whisper chosen there is nothing to go on with.
  setSetting('transcription_engine', 'whisper')
  expect(await setup.checkAutoEngineResume()).toBe('nothing')
})

test('the switch of the cloud counts, unless the environment has one, and is asked again after a failure', async () => {
  const { setup } = setUp({ flag: '' })
  setCurrentUserId(ADA)
  setCurrentAccessToken(null)
  // With an empty flag the cloud has to be asked, and there is no access token yet. The answer is
  // "retry" and not "nothing", since the switch is still unknown.
  expect([await setup.isAutoEngineEnabled(), await setup.checkAutoEngineResume()]).toEqual([false, 'retry'])

  // Three parts joined by dots, like a JWT; only the middle one holds real data, the same user id
  // as above.
  setCurrentAccessToken(`head.${Buffer.from(JSON.stringify({ sub: ADA })).toString('base64url')}.mark`)
  let isUp = false
  // While down, the server cuts the connection, so the request fails instead of answering "off".
  // While up, it says true only for the path of this one setting.
  const apiUrl = await startWebServer((request, reply) => {
    if (isUp) reply.end(JSON.stringify({ value: request.url?.endsWith('/settings/public/desktop_auto_engine') }))
    else request.socket.destroy()
  })
  setCloudLocation({ apiUrl, webUrl: apiUrl })
  expect(await setup.isAutoEngineEnabled()).toBe(false)
  isUp = true
  expect(await setup.isAutoEngineEnabled()).toBe(true)
  isUp = false
  // A failure is not remembered, as the step before shows, but a received answer is: the server is
  // down again and the engine stays enabled.
  expect(await setup.isAutoEngineEnabled()).toBe(true)
  expect(await setUp({ flag: '0' }).setup.getAutoEngineStatus()).toMatchObject({ available: false, parts: [] })
})

// Apple silicon is judged by its memory, other computers by their video memory. So 64 GiB of
// memory without a known `vramMb` still gets the small model.
test.each([
  [{ appleSilicon: true, memoryGib: 16 }, '1.7b'],
  [{ appleSilicon: true, memoryGib: 8 }, '0.6b'],
  [{ appleSilicon: false, memoryGib: 64, vramMb: 8192 }, '1.7b'],
  [{ appleSilicon: false, memoryGib: 64, vramMb: 4096 }, '0.6b'],
  [{ appleSilicon: false, memoryGib: 64 }, '0.6b'],
])('%j gets the model %s', (computer, tier) => {
  expect(chooseAutoTier(computer)).toBe(tier)
})

test('the parts make one line of progress', () => {
  const part = (id: string, state: 'ready' | 'missing' | 'working', gib: number, doneGib = 0) =>
    ({ id, state, sizeBytes: gib * GIB, doneBytes: doneGib * GIB }) as const
  const [engine, projector] = [part('engine', 'ready', 0), part('projector', 'missing', 0.5)]
  const summary = (...parts: Parameters<typeof summariseAutoEngineParts>[0]) => summariseAutoEngineParts(parts)
  expect(summary(engine, part('weights', 'missing', 2), projector)).toMatchObject({ state: 'missing', percent: 0 })
  // 1 GiB of 2 + 0.5 GiB is 40 percent. One working part makes the whole "working", even while the
  // projector is missing.
  expect(summary(engine, part('weights', 'working', 2, 1), projector)).toMatchObject({ state: 'working', percent: 40 })
})
