/*
 * Runs whole engine installs against a local cloud server, with shell scripts in the role of
 * `whisper-cli`. `setUp` starts the engine service and records its events, and `publish` swaps the
 * ZIP that the server hands out. The tests then install through the manager and compare events,
 * requests, settings and the files on disk. The fake shell has to be in place before a test engine
 * is put into the user data folder. The last two tests need no server: they check which file is
 * fetched and which libraries are stale.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setCloudLocation } from '@main/cloud/addresses'
import { getSetting, setSetting } from '@main/database/settings'
import { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import { Hardware } from '@main/offline/hardware/hardware'
import { getUserDataDir } from '@main/shell'
import { startTestCloud } from '@test/fixtures/cloud'
import { openTestDatabase } from '@test/fixtures/database'
import { installTestEngine } from '@test/fixtures/installed-engine'
import { installFakeShell } from '@test/fixtures/shell'
import { strToU8, zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import { getDownloadUrl, resolveDownloadVariant } from './builds'
import { getInstalledEngineVersion, writeMeta } from './meta'
import { getBinDir, getEngineBinaryPath } from './paths'
import { staleGgmlDllsToRemove } from './staging'
import { startEngine } from './start'
import { getEngineDetails, getEngineStatus } from './status'

/**
 * Exits with 0 and prints `usage:`, which is enough for both the staged check and the later check
 * of the help text.
 */
const STARTS = '#!/bin/sh\necho usage: new'

async function setUp() {
  installFakeShell()
  openTestDatabase()
  const cloud = await startTestCloud()
  setCloudLocation(cloud.service.addresses)
  const activity = new LocalTranscriptionActivity()
  const service = startEngine({ activity, hardware: new Hardware() })
  const { manager } = service
  const events: string[] = []
  // A phase is recorded only when it differs from the last event, so the list doesn't depend on
  // how many progress reports a download makes.
  manager.engineEvents.on('progress', ({ phase }) => events.at(-1) === phase || events.push(phase))
  manager.engineEvents.on('complete', () => events.push('complete'))
  manager.engineEvents.on('error', () => events.push('error'))

  /** Makes the service hand out these files in place of the real build. */
  function publish(files: Record<string, string>, digest?: string) {
    const zip = zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])))
    const path = join(cloud.modelsSource, 'whisper-linux-x64.zip')
    mkdirSync(cloud.modelsSource, { recursive: true })
    writeFileSync(path, zip)
    // Without `digest` the checksum fits the ZIP. A given one is written as it is, so that a test
    // can publish one that doesn't fit.
    writeFileSync(`${path}.sha256`, digest ?? createHash('sha256').update(zip).digest('hex'))
  }
  return { cloud, activity, service, manager, events, publish }
}

test('two requests at once install the real engine once, falling back from the build for graphics cards', async () => {
  const { manager, events, cloud } = await setUp()
  // No graphics card build is published for this platform, so this choice forces the fallback. The
  // backend set below must be gone after the install.
  setSetting('whisper_engine_variant', 'vulkan')
  setSetting('whisper_backend_active', 'vulkan')
  expect(await getEngineStatus()).toMatchObject({ installed: false, binaryOnDisk: false, updateAvailable: false })

  // Both calls are made before either can finish, so the second one meets an install that is under
  // way.
  const [installed, path] = await Promise.all([manager.install(), manager.ensureEngineInstalled()])

  expect(installed).toEqual({
    binaryPath: path,
    version: 'v1.9.1',
    variant: 'cpu',
    gpuFallbackReason: 'No such build is published.',
  })
  expect(events).toEqual(['downloading', 'extracting', 'verifying', 'complete'])
  // The failed attempt at the graphics card build adds no ZIP request, which fits `stageBuild`: it
  // reads the checksum first.
  expect(cloud.requests.filter((request) => request.path.endsWith('.zip'))).toHaveLength(1)
  expect(await getEngineDetails()).toMatchObject({
    installed: true,
    sileroVadInstalled: true,
    backendKind: 'cpu',
    updateAvailable: false,
  })
  expect(readdirSync(getBinDir())).not.toContain('.install')
  expect(getSetting('whisper_backend_active')).toBeNull()
})

// Each row starts with a part of the expected message, and the rows fail at different steps:
// checksum, extraction, trial run and the final move. Only the last row gets as far as replacing
// files, so it needs the files already moved to be put back.
test.each<[string, Record<string, string>, string?]>([
  ['sha256 mismatch', { 'whisper-cli': STARTS }, '0'.repeat(64)],
  ['checksum could not be read', { 'whisper-cli': STARTS }, ''],
  ['unsafe path component: ..\\escaped', { 'whisper-cli': STARTS, '..\\escaped': '' }],
  ['unsafe path component: C:/escaped', { 'whisper-cli': STARTS, 'C:/escaped': '' }],
  ['binary not found in extracted ZIP', { other: '' }],
  ['--help failed: exit code 3', { 'whisper-cli': '#!/bin/sh\nexit 3' }],
  // The second file can't be moved, because the installed `whisper-server` is no folder.
  ['EEXIST', { 'whisper-cli': STARTS, 'whisper-server/library': '' }],
])('after "%s" the installed engine is as it was', async (reason, files, digest) => {
  const { manager, events, publish } = await setUp()
  installTestEngine(getUserDataDir())
  // Taken before the install. The names would reveal a leftover `.install` folder or a new file,
  // and the bytes a replaced program.
  const [names, program] = [readdirSync(getBinDir()), readFileSync(getEngineBinaryPath())]
  publish(files, digest)

  await expect(manager.install()).rejects.toThrow(reason)

  expect(events.at(-1)).toBe('error')
  expect(readdirSync(getBinDir())).toEqual(names)
  expect(readFileSync(getEngineBinaryPath()).equals(program)).toBe(true)
})

test('when both builds fail, one error names both reasons', async () => {
  const { manager, events, cloud } = await setUp()
  // Makes the processor build fail as well, so that the fallback has nothing left to return.
  cloud.fail({ kind: 'status', status: 503, path: '/whisper-linux' })
  await expect(manager.install('vulkan')).rejects.toThrow(
    'Engine install failed. Graphics card build: No such build is published. Processor build: The speech engine could not be downloaded (HTTP 503). Try again later.',
  )
  // The failure of the first build alone sends no `error` event, because the fallback could still
  // succeed.
  expect(events.filter((event) => event === 'error')).toHaveLength(1)
})

test('after start-up an older engine is updated, but only when no transcription runs', async () => {
  const { service, activity, publish } = await setUp()
  // Begins before the update does, so the update has to stop at `whenUnused`.
  activity.beginLocalTranscription()
  const waitsForIdle = vi.spyOn(activity, 'onLocalTranscriptionIdle')
  installTestEngine(getUserDataDir())
  writeMeta('v1.8.6', 'cpu')
  // The program lies in a subfolder of the ZIP but is expected directly at the engine's path
  // afterwards.
  publish({ 'Release/whisper-cli': STARTS })

  // Not awaited here: the promise can't settle until the transcription ends further down.
  const update = service.afterStartUp?.()
  // Waits until the update has reached its idle wait. Without this, the status check below could
  // pass simply because nothing had happened yet.
  await expect.poll(() => waitsForIdle).toHaveBeenCalled()
  expect(await getEngineStatus()).toMatchObject({ installed: true, version: 'v1.8.6', updateAvailable: true })
  activity.endLocalTranscription()
  await update

  expect([getInstalledEngineVersion(), readFileSync(getEngineBinaryPath(), 'utf8')]).toEqual(['v1.9.1', STARTS])
})

test.each([
  ['echo broken >&2; exit 2', 'whisper-cli --help exited 2: broken'],
  ['echo hello', 'did not emit a recognizable help banner (output: hello)'],
])('an engine that does "%s" is on disk but not installed', async (script, error) => {
  installFakeShell()
  installTestEngine(getUserDataDir())
  // Overwriting an existing file keeps its mode, so the script stays executable.
  writeFileSync(getEngineBinaryPath(), `#!/bin/sh\n${script}`)
  expect(await getEngineStatus()).toMatchObject({ installed: false, binaryOnDisk: true })
  expect(await getEngineDetails()).toMatchObject({ smokeTestOk: false, smokeTestError: expect.stringContaining(error) })
})

// On Linux neither the choice nor the card changes the file. On Windows a choice wins over the
// card: `openblas` gets the processor build although a card is present. With null the card
// decides.
test.each([
  { platform: 'linux', choice: 'auto', hasCard: true, file: 'v1.9.1/whisper-linux-x64.zip' },
  { platform: 'linux', choice: 'cublas', hasCard: true, file: 'v1.9.1/whisper-linux-x64.zip' },
  { platform: 'win32', choice: 'cublas', hasCard: false, file: 'whisper-cublas-12.4.0-bin-x64.zip' },
  { platform: 'win32', choice: 'openblas', hasCard: true, file: 'whisper-bin-x64.zip' },
  { platform: 'win32', choice: null, hasCard: true, file: 'whisper-vulkan-win-x64.zip' },
  { platform: 'win32', choice: null, hasCard: false, file: 'whisper-bin-x64.zip' },
] as const)('$platform with the choice $choice fetches $file', async ({ platform, choice, hasCard, file }) => {
  installFakeShell().app.platform = platform
  expect(getDownloadUrl(await resolveDownloadVariant(choice, async () => hasCard))).toContain(`/${file}`)
})

test('only the ggml libraries that a new build lacks are stale', () => {
  const installed = ['GGML.DLL', 'ggml-cuda.dll', 'cublas64_12.dll', 'ggml-silero-v6.2.0.bin']
  // Names are compared without regard to case, so `GGML.DLL` stays because the new build has
  // `ggml.dll`. The cuBLAS library and the voice model are not ggml libraries and stay too.
  expect(staleGgmlDllsToRemove(installed, ['ggml.dll', 'ggml-vulkan.dll'])).toEqual(['ggml-cuda.dll'])
  // A build that brings no ggml library makes none stale; otherwise every installed one would go.
  expect(staleGgmlDllsToRemove(installed, ['whisper-cli'])).toEqual([])
})
