import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ModelsFolderMoveDone } from '@bridge/namespaces/offline/models-folder'
import { deleteModelState, getModelState, upsertModelState } from '@main/database/models/model-states'
import { getSetting } from '@main/database/settings'
import { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import { CudaRuntime } from '@main/offline/llm/gpu/cuda-runtime'
import { ModelDownloadService } from '@main/offline/models/download-service'
import { readFreeBytes } from '@main/offline/models/folder'
import { getUserDataDir } from '@main/shell'
import { openTestDatabase } from '@test/fixtures/database'
import { createTestLlmRuntime } from '@test/fixtures/llm-runtime'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test } from 'vitest'
import { createFolderController, localWorkBlocker, releaseModel } from '../start'
import { ModelsFolderController, type ModelsFolderDeps } from './controller'
import { MOVING_SUFFIX, readCleanupList } from './leftovers'

const BODIES = { small: 's'.repeat(300), large: 'l'.repeat(500) }
const BOTH = ['large.gguf', 'small.gguf']

function setUp(deps: Partial<ModelsFolderDeps> = {}) {
  installFakeShell()
  const db = openTestDatabase()
  const userDataDir = getUserDataDir()
  const models = new ModelDownloadService({ smokeTest: async () => {} })
  models.recheckModelsDir()
  const old = models.getModelsDir()
  for (const [model_id, body] of Object.entries(BODIES)) {
    const file_path = join(old, `${model_id}.gguf`)
    writeFileSync(file_path, body)
    const sha256_actual = createHash('sha256').update(body).digest('hex')
    upsertModelState(db, { model_id, state: 'ready', file_path, sha256_actual, total_bytes: body.length })
  }
  const controller = new ModelsFolderController({
    models,
    readFreeBytes,
    allowLink: false,
    getBlocker: () => localWorkBlocker(db, { isDownloading: false, isTranscribing: false }),
    releaseLoaded: async () => true,
    releaseFile: async () => true,
    ...deps,
  })
  async function move(folder: string) {
    const done = new Promise<ModelsFolderMoveDone>((resolve) => controller.once('done', resolve))
    expect(await controller.start(folder)).toEqual({ ok: true })
    return done
  }
  const read = (id: string) => readFileSync(getModelState(db, id)?.file_path ?? '', 'utf8')
  const readModels = () => ({ small: read('small'), large: read('large') })
  return { db, models, controller, move, readModels, old, target: join(userDataDir, 'drive') }
}

test('while speakers are being found, the models stay where they are, and only unused ones can be deleted', async () => {
  const { db, models, old, target } = setUp()
  let isStepRunning = true
  const activity = new LocalTranscriptionActivity()
  const llm = { ...createTestLlmRuntime(), cuda: new CudaRuntime() }
  const needs = { activity, models, llm, isStepRunning: () => isStepRunning }
  const controller = createFolderController(needs)
  expect(await controller.start(target)).toEqual({ ok: false, refusal: 'working' })

  const file_path = join(old, 'small.gguf')
  upsertModelState(db, { model_id: 'qwen3-4b', state: 'ready', file_path })
  upsertModelState(db, { model_id: 'half-downloaded', state: 'failed', file_path })
  const mayDelete = (modelId: string) => releaseModel(needs, modelId, file_path)
  expect(await Promise.all(['small', 'qwen3-4b', 'half-downloaded'].map(mayDelete))).toEqual([false, true, true])

  isStepRunning = false
  expect(await mayDelete('small')).toBe(true)
  for (const id of ['qwen3-4b', 'half-downloaded']) deleteModelState(db, id)
  const moved = new Promise((resolve) => controller.once('done', resolve))
  expect(await controller.start(target)).toEqual({ ok: true })
  expect(await moved).toMatchObject({ outcome: 'done', moved: 2 })
})

test.each([
  { allowLink: false, last: { phase: 'checking', movedBytes: 800, totalBytes: 800 } },
  { allowLink: true, last: { phase: 'copying', movedBytes: 0, totalBytes: 0 } },
])('moves every model there and back (links allowed: $allowLink)', async ({ allowLink, last }) => {
  const { controller, move, readModels, old, target } = setUp({ allowLink })
  const progress: unknown[] = []
  controller.on('progress', (each) => progress.push(each))
  expect(await move(target)).toEqual({ outcome: 'done', moved: 2, remaining: 0 })
  expect(progress.at(-1)).toEqual({ modelId: 'large', ...last })
  expect([readdirSync(old), readdirSync(target), readModels()]).toEqual([[], BOTH, BODIES])
  expect(await controller.describe()).toMatchObject({ dir: target, isDefault: false, usedBytes: 800, moving: null })
  expect(getSetting('offline_models_dir')).toBe(target)

  await move(old)
  expect([readdirSync(old), getSetting('offline_models_dir')]).toEqual([BOTH, ''])
})

test('a cancel leaves every model usable and no half copy, and a second move finishes', async () => {
  const { controller, move, readModels, target } = setUp()
  const stop = controller.on('progress', ({ modelId, phase }) => {
    if (modelId === 'large' && phase === 'checking') controller.cancel()
  })
  expect(await move(target)).toEqual({ outcome: 'cancelled', moved: 1, remaining: 1 })
  expect([readdirSync(target), readModels()]).toEqual([['small.gguf'], BODIES])
  expect((await controller.describe()).elsewhere).toEqual({ count: 1, bytes: 500, reachable: 1 })
  stop()
  expect(await move(target)).toEqual({ outcome: 'done', moved: 1, remaining: 0 })
})

test.each(['old', 'target'] as const)(
  'other bytes under its name in the %s folder fail only that model',
  async (place) => {
    const folders = setUp()
    mkdirSync(folders.target)
    const file = join(folders[place], 'small.gguf')
    writeFileSync(file, 'something else')
    expect(await folders.move(folders.target)).toEqual({
      outcome: 'failed',
      moved: 1,
      remaining: 1,
      failedModelId: 'small',
    })
    expect([readFileSync(file, 'utf8'), readdirSync(folders.old)]).toEqual(['something else', ['small.gguf']])
    expect(readdirSync(folders.target)).toEqual(place === 'old' ? ['large.gguf'] : BOTH)
  },
)

test('a link to the current folder does not cost the only copy', async () => {
  const { db, move, readModels, old, target } = setUp()
  symlinkSync(old, target)
  expect(await move(target)).toMatchObject({ outcome: 'done' })
  expect([readModels(), readCleanupList(db)]).toEqual([BODIES, []])
})

test('old files that are in use, and half copies, are removed at the next start', async () => {
  let isFree = false
  const { db, controller, move, old, target } = setUp({ releaseFile: async () => isFree })
  await move(target)
  expect(readdirSync(old)).toEqual(BOTH)
  writeFileSync(join(target, `huge.gguf${MOVING_SUFFIX}`), '')
  isFree = true
  await controller.removeLeftovers()
  expect([readdirSync(old), readdirSync(target), readCleanupList(db)]).toEqual([[], BOTH, []])
})

const RUNNING_JOB = `
  INSERT INTO offline_transcribe_queue (job_id, user_id, audio_path, status, enqueued_at, source_panel)
  VALUES ('job', 'ada', 'a.wav', 'running', 0, 'file')`

test.each<{ refusal: string; folder?: string; sql?: string; deps?: Partial<ModelsFolderDeps> }>([
  { refusal: 'same_folder', folder: 'models' },
  { refusal: 'not_writable', folder: 'models/small.gguf' },
  { refusal: 'not_enough_space', deps: { readFreeBytes: async () => 799 } },
  { refusal: 'model_in_use', deps: { releaseLoaded: async () => false } },
  { refusal: 'working', sql: RUNNING_JOB },
])('$refusal changes nothing', async ({ refusal, folder = 'drive', sql = '', deps }) => {
  const { db, controller, old } = setUp(deps)
  db.exec(sql)
  expect(await controller.start(join(getUserDataDir(), folder))).toEqual({ ok: false, refusal })
  expect([getSetting('offline_models_dir'), readdirSync(old), controller.cancel()]).toEqual([null, BOTH, false])
})

test('of two requests at once, the second is refused', async () => {
  const { controller, move, target } = setUp()
  const first = move(target)
  expect(await controller.start(`${target}-2`)).toEqual({ ok: false, refusal: 'moving' })
  await first
})
