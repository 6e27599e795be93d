/*
 * Runs whole downloads against a small local host, with real files and a test database, and checks
 * the rows, the folder, the pushed events and the ranges that were asked for. Each test scripts
 * the host through a list of faults: a request uses up the next one, and once the list is empty
 * the file is sent normally. A restart builds a second service over the same database and folder,
 * which is how a later run of the app is played.
 */
import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { getModelState, upsertModelState } from '@main/database/models/model-states'
import { getSetting, setSetting } from '@main/database/settings'
import { getUserDataDir } from '@main/shell'
import {
  MODEL_DOWNLOAD_INTERRUPTED_ERROR_TEXT,
  MODEL_FILE_MISSING_ERROR_TEXT,
  MODEL_FOLDER_UNAVAILABLE_ERROR_TEXT,
} from '@shared/models/model-state'
import { DEFAULT_SPEAKER_EMBEDDING_ID, SPEAKER_SEGMENTATION_MODEL_ID } from '@shared/speakers/speaker-models'
import { openTestDatabase } from '@test/fixtures/database'
import { type HostedModel, type HostFault, sendHalfAndHang, startModelHost } from '@test/fixtures/model-host'
import { installFakeShell } from '@test/fixtures/shell'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test } from 'vitest'
import type { ModelDownloadDeps } from './download-service'
import { fetchManifest } from './manifest'
import { retireReplacedLlms } from './retire'
import { startModels } from './start'

/**
 * Half of this is 4000, hence the `bytes=4000-` that a resumed download is expected to ask for.
 */
const SIZE = 8000
/**
 * The first four bytes pass the check of the model magic. The random rest makes a badly joined
 * file differ from the original.
 */
const body = Buffer.concat([Buffer.from('GGUF'), randomBytes(SIZE - 4)])
const refuse: HostFault = (reply) => reply.writeHead(503).end()
const hangUp: HostFault = (reply) => reply.destroy()
/**
 * Status 200 with HTML, as a network with a sign-in page answers, so the status alone cannot
 * reveal it.
 */
const askToSignIn: HostFault = (reply) => reply.writeHead(200, { 'Content-Type': 'text/html' }).end('<p>Sign in')

async function setUp(hosted: HostedModel[] = [{ id: 'a', body }], deps: Partial<ModelDownloadDeps> = {}) {
  const shell = installFakeShell()
  const { page } = shell.openWindow()
  const db = openTestDatabase()
  const host = await startModelHost(hosted)
  // The random body is no real model, so the smoke test does nothing by default. `deps` comes last
  // and replaces whole entries: a test that passes `timing` loses the short backoff.
  const needs = { smokeTest: async () => {}, manifestFolder: host.origin, timing: { backoffMs: 1 }, ...deps }
  const models = startModels(needs)
  onTestFinished(() => models.stop())
  // Waits for the row and not for the host, since sent bytes may not be counted yet. It only
  // watches model `a`.
  const halfHasArrived = () =>
    waitUntil('half of the file', () => getModelState(db, 'a')?.downloaded_bytes === SIZE / 2)
  // Cuts the connection only after 4000 bytes are in the row, otherwise the place of the resume
  // would vary from run to run.
  const dropAfterHalf: HostFault = (reply, rest) => {
    sendHalfAndHang(reply, rest)
    void halfHasArrived().then(() => reply.destroy())
  }
  function restart() {
    // The new service registers its handlers in the same fake shell, so those of the earlier one
    // have to go first.
    shell.pages.handlers.clear()
    return startModels(needs)
  }
  return {
    db,
    host,
    models,
    restart,
    row: (id = 'a') => getModelState(db, id),
    files: () => readdirSync(models.getModelsDir()),
    pushed: (name: string) => page.pushed(`offline:models:${name}`).flat(),
    halfHasArrived,
    dropAfterHalf,
  }
}

test('a dropped download is resumed, checked under its part name, and only then ready', async () => {
  const checked: unknown[] = []
  const { host, models, row, files, pushed, dropAfterHalf } = await setUp(undefined, {
    // The last eleven characters are exactly `a.gguf.part`. The state is read during the check, to
    // show that the row is not ready yet.
    smokeTest: async (path, kind) => void checked.push(path.slice(-11), kind, row()?.state),
  })
  host.faults.push(dropAfterHalf)
  await models.startDownload('a')

  const filePath = join(getUserDataDir(), 'models', 'a.gguf')
  const sha256 = host.manifest.models[0]?.sha256
  // The first request asks for the whole file, the second only for what is missing after the cut.
  expect(host.ranges).toEqual([undefined, 'bytes=4000-'])
  expect(checked).toEqual(['a.gguf.part', 'transcription', 'smoke_testing'])
  expect(row()).toMatchObject({ state: 'ready', file_path: filePath, sha256_actual: sha256, downloaded_bytes: SIZE })
  expect(readFileSync(filePath).equals(body)).toBe(true)
  expect(files()).toEqual(['a.gguf'])
  expect(pushed('progress').at(-1)).toEqual({ modelId: 'a', downloadedBytes: SIZE, totalBytes: SIZE, percent: 100 })
  expect([pushed('complete'), pushed('error')]).toEqual([[{ modelId: 'a', filePath, sha256 }], []])
})

// Most rows need one fault or one wrong value in the manifest. For `disk_space`, 8000 free bytes
// equal the size of the file but fall short of the 9600 that the headroom of 1.2 demands.
test.each<{
  code: string
  text: string
  model?: Partial<HostedModel>
  faults?: HostFault[]
  deps?: Partial<ModelDownloadDeps>
}>([
  { code: 'http_error', text: 'download failed: 503', faults: [refuse] },
  { code: 'network', text: 'could not be reached', faults: [hangUp] },
  { code: 'stalled', text: 'stopped responding', faults: [() => {}], deps: { timing: { stallMs: 50 } } },
  { code: 'web_page', text: 'A web page came', faults: [askToSignIn] },
  { code: 'sha256_mismatch', text: 'sha256 mismatch', model: { sha256: 'f'.repeat(64) } },
  { code: 'size_mismatch', text: 'size mismatch', model: { size_bytes: SIZE + 1 } },
  { code: 'bad_magic', text: 'GGUF or GGML model magic', model: { body: Buffer.from('<html></html>') } },
  { code: 'disk_space', text: 'insufficient disk space (need', deps: { readFreeBytes: async () => SIZE } },
  {
    code: 'smoke_test_failed',
    text: 'smoke-test load failed: no tensors',
    deps: { smokeTest: () => Promise.reject(new Error('no tensors')) },
  },
])('$code: fails with "$text" and leaves no file', async ({ code, text, model, faults = [], deps }) => {
  const { host, models, row, files, pushed } = await setUp([{ id: 'a', body, ...model }], deps)
  host.faults.push(...faults)
  await expect(models.startDownload('a')).rejects.toThrow(text)
  // Whatever went wrong, the stored sentence has to tell the user to try again.
  expect(row()).toMatchObject({ state: 'failed', error_text: expect.stringMatching(/try again/i) })
  // One event only, with the same sentence as the row, so that the page shows the same text before
  // and after a reload.
  expect(pushed('error')).toEqual([{ modelId: 'a', code, error: row()?.error_text }])
  expect(files()).toEqual([])
})

// A host that fails says nothing about the 4000 bytes on the disk, so Retry goes on from there.
// After a 416 or a wrong hash the part is dropped, and Retry sends no range. The first download
// has to use up all five hang-ups, as one left over would make the Retry fail.
test.each<{ text: string; next: HostFault[]; retryAsksFor?: string }>([
  { text: 'keeps breaking', next: Array(5).fill(hangUp), retryAsksFor: 'bytes=4000-' },
  { text: 'download failed: 503', next: [refuse], retryAsksFor: 'bytes=4000-' },
  { text: 'A web page came', next: [askToSignIn], retryAsksFor: 'bytes=4000-' },
  { text: 'download failed: 416', next: [(reply) => reply.writeHead(416).end()] },
  { text: 'sha256 mismatch', next: [(reply, rest) => reply.end(Buffer.alloc(rest.length))] },
])('when a cut download ends with "$text", Retry asks for $retryAsksFor', async ({ text, next, retryAsksFor }) => {
  const { host, models, row, files, dropAfterHalf } = await setUp()
  host.faults.push(dropAfterHalf, ...next)
  await expect(models.startDownload('a')).rejects.toThrow(text)
  expect(row()).toMatchObject({ state: 'failed', error_text: expect.stringContaining(text) })

  await models.startDownload('a', true)
  // The last range belongs to the Retry, which meets no more faults.
  expect([host.ranges.at(-1), row()?.state, files()]).toEqual([retryAsksFor, 'ready', ['a.gguf']])
})

test('deleting a model whose download was cut removes the part that was kept', async () => {
  const { host, models, row, files, dropAfterHalf } = await setUp()
  // The 503 after the cut ends the download but keeps the part, which gives the deletion something
  // to remove.
  host.faults.push(dropAfterHalf, refuse)
  await expect(models.startDownload('a')).rejects.toThrow('503')
  expect([await models.deleteModel('a'), row(), files()]).toEqual([true, null, []])
})

test('the queue takes each model once, and goes on after a cancel and after a failure', async () => {
  const { host, models, row, files, pushed, halfHasArrived } = await setUp(
    ['a', 'b', 'c', 'd'].map((id) => ({ id, body })),
  )
  // Faults go by order of requests: `a` hangs halfway and `b` is refused. `unknown` is not in the
  // manifest and never asks for a file, so `c` is served normally.
  host.faults.push(sendHalfAndHang, refuse)
  // Not awaited, because it hangs until the cancel below. The others return at once, as they only
  // join the queue.
  const first = models.startDownload('a')
  for (const id of ['b', 'unknown', 'c', 'b', 'd']) await models.startDownload(id)
  expect(models.removeFromQueue('d')).toBe(true)
  expect(pushed('queue-updated').at(-1)).toEqual({ active: 'a', queue: ['b', 'unknown', 'c'] })

  await halfHasArrived()
  // Cancel reaches only the running download, so it returns false for `b`, which is still waiting.
  expect([models.cancel('b'), models.cancel('a')]).toEqual([false, true])
  // A cancelled download resolves; only a failed one rejects.
  await first
  // The queue goes on in the background after `first` has ended, so its end has to be polled for.
  await expect.poll(() => pushed('queue-updated').at(-1)).toEqual({ active: null, queue: [] })
  // No row is left for `a`, which was cancelled, for `unknown`, which has no entry in the
  // manifest, or for `d`, which left the queue in time.
  expect(['a', 'b', 'unknown', 'c', 'd'].map((id) => row(id)?.state)).toEqual([
    undefined,
    'failed',
    undefined,
    'ready',
    undefined,
  ])
  expect(pushed('cancelled')).toEqual([{ modelId: 'a' }])
  expect(files()).toEqual(['c.gguf'])
})

test('after a quit, Retry resumes, even when the first retry finds no network', async () => {
  const { host, models, restart, row, files, halfHasArrived } = await setUp()
  host.faults.push(sendHalfAndHang, hangUp)
  void models.startDownload('a')
  await halfHasArrived()
  // Unlike a cancel, stopping keeps the part file and the row, which the next start then marks as
  // interrupted.
  await models.stop()

  const restarted = restart()
  expect(row()).toMatchObject({ state: 'failed', error_text: MODEL_DOWNLOAD_INTERRUPTED_ERROR_TEXT })
  await expect(restarted.startDownload('a', true)).rejects.toThrow('could not be reached')
  await restarted.startDownload('a', true)
  // Both retries ask from 4000, so the one that found no network did not cost the part.
  expect(host.ranges).toEqual([undefined, 'bytes=4000-', 'bytes=4000-'])
  expect([row()?.state, files()]).toEqual(['ready', ['a.gguf']])
})

test('a ready model is not downloaded again, and survives a fresh download that fails or is cancelled', async () => {
  const { host, models, row, files, pushed } = await setUp()
  await models.startDownload('a')
  const ready = row()
  await models.startDownload('a')
  // The second call sends no request but still reports completion, so a caller can wait for the
  // event either way.
  expect([host.ranges.length, pushed('complete').length]).toEqual([1, 2])

  // The second fault cancels from inside the host, at the moment the request arrives, and never
  // replies.
  host.faults.push(refuse, () => models.cancel('a'))
  await expect(models.startDownload('a', true)).rejects.toThrow('503')
  await models.startDownload('a', true)
  // The whole row is compared, so neither the failure nor the cancel may touch the state, path or
  // hash of the working model.
  expect([row(), files()]).toEqual([ready, ['a.gguf']])
})

test('deleting ends a download, and is refused while the model is in use', async () => {
  const { host, models, row, files, halfHasArrived } = await setUp()
  host.faults.push(sendHalfAndHang)
  void models.startDownload('a')
  await halfHasArrived()
  // The deletion waits for the cancelled download to end before it removes the row and the part.
  expect([await models.deleteModel('a'), row(), files()]).toEqual([true, null, []])

  await models.startDownload('a')
  // A release that returns false stands for a job that still needs the model.
  models.setReleaseModel(async () => false)
  await expect(models.deleteModel('a')).rejects.toMatchObject({ code: 'MODEL_IN_USE' })
  models.setReleaseModel(async () => true)
  expect([await models.deleteModel('a'), row(), files()]).toEqual([true, null, []])
})

test('models on an unplugged drive come back with it, and its folder is never created', async () => {
  const { restart, row } = await setUp()
  const drive = join(getUserDataDir(), 'drive')
  mkdirSync(drive)
  setSetting('offline_models_dir', drive)
  await restart().startDownload('a')
  // Renaming the folder plays the unplugging: the path in the setting stays, but nothing is there.
  renameSync(drive, `${drive}-away`)

  const models = restart()
  await expect(models.startDownload('a', true)).rejects.toMatchObject({ code: 'folder_unavailable' })
  // Only the default folder may be created. A new folder at the path of an absent drive would look
  // like the drive itself, with its models gone.
  expect([row()?.error_text, existsSync(drive)]).toEqual([MODEL_FOLDER_UNAVAILABLE_ERROR_TEXT, false])
  renameSync(`${drive}-away`, drive)
  // The same row becomes ready again without a download.
  expect([models.recheckModelsDir(), row()?.state]).toEqual([true, 'ready'])

  // Now the folder is there and only the file is gone, which has to give a different text from
  // that of an absent drive.
  rmSync(join(drive, 'a.gguf'))
  models.recheckModelsDir()
  expect(row()?.error_text).toBe(MODEL_FILE_MISSING_ERROR_TEXT)
})

test('the catalogue falls back to older files, and to the copy of an earlier run', async () => {
  const old = await startModelHost([{ id: 'a', body }], 'manifest.json')
  expect(await fetchManifest({ folder: old.origin })).toEqual(old.manifest)

  const { host, models, restart } = await setUp()
  host.hasManifest = false
  // Nothing has been stored yet, so there is no copy to fall back to and the error comes through.
  await expect(models.refreshManifest()).rejects.toThrow('manifest fetch failed: 404')
  host.hasManifest = true
  await models.refreshManifest()
  host.hasManifest = false
  const restarted = restart()
  // The restarted service has nothing in memory, so an equal catalogue can only come from the
  // stored file.
  expect([await restarted.refreshManifest(), restarted.getCachedManifest()]).toEqual([host.manifest, host.manifest])
})

test('a language model becomes the default AI, unless the user has chosen one', async () => {
  const llms = ['b', 'c'].map((id) => ({ id, body, kind: 'llm' as const }))
  const { models } = await setUp([{ id: 'a', body }, ...llms])
  await models.startDownload('a')
  // Model `a` is for transcription, and only a language model may change this setting.
  expect(getSetting('offline_default_ai_model')).toBeNull()
  await models.startDownload('b')
  expect(getSetting('offline_default_ai_model')).toBe('local-qwen3-auto')
  setSetting('offline_default_ai_model', 'cloud-default')
  await models.startDownload('c')
  expect(getSetting('offline_default_ai_model')).toBe('cloud-default')
})

test('the default speaker model is fetched once for somebody who has speaker labels', async () => {
  const id = DEFAULT_SPEAKER_EMBEDDING_ID
  const { models, row } = await setUp([SPEAKER_SEGMENTATION_MODEL_ID, id].map((id) => ({ id, body })))
  await models.startDownload(SPEAKER_SEGMENTATION_MODEL_ID)
  // The upgrade is considered again when a catalogue arrives, and by now the segmentation model is
  // ready.
  await models.refreshManifest()
  // The row turns ready shortly before the download has ended, so both are awaited. Otherwise the
  // last check could see this first download.
  await waitUntil('the speaker model', () => row(id)?.state === 'ready' && !models.getActiveModelId())
  await models.deleteModel(id)
  await models.refreshManifest()
  // The model is missing again, but the upgrade was marked as done, so a user's deletion is
  // respected.
  expect(models.getActiveModelId()).toBeNull()
})

test('a replaced language model is removed once no job names it', async () => {
  const [from, to] = ['qwen3.5-27b-ud-q4-k-xl', 'qwen3.8-27b-ud-q4-k-xl']
  const { db, models, files } = await setUp([from, to].map((id) => ({ id, body })))
  await models.startDownload(from)
  // While the replacement is not ready, the old model has to stay, or the user would have none
  // that works.
  upsertModelState(db, { model_id: to, state: 'smoke_testing' })
  expect(await retireReplacedLlms(db, models)).toEqual([])

  await models.startDownload(to)
  setSetting('offline_default_ai_model', `local-${from}`)
  db.prepare(
    `INSERT INTO offline_llm_queue (id, user_id, source, state, payload_json, created_at, updated_at)
     VALUES ('job', 'ada', 'summary', 'pending', ?, 0, 0)`,
  ).run(JSON.stringify({ llmModelId: from }))
  // The waiting job names the old model in its payload, which keeps the file. The setting moves to
  // the new one all the same.
  expect(await retireReplacedLlms(db, models)).toEqual([])
  expect(getSetting('offline_default_ai_model')).toBe(`local-${to}`)
  db.exec('DELETE FROM offline_llm_queue')
  expect([await retireReplacedLlms(db, models), files()]).toEqual([[from], [`${to}.gguf`]])
})
