/*
 * Checks the GPU decisions from what a computer has to what the person is told and which back end
 * a load gets. `computerWith` builds a pretend computer from program outputs, files and
 * environment variables, and the probes run against it instead of the real machine. The decision
 * functions take plain facts and are tested with tables, mostly one row per outcome. The last test
 * takes `CudaRuntime` through a failure, its lookup and its removal, and therefore needs a
 * database.
 */
import { CudaUnavailableError } from '@node/llm/protocol'
import { WorkerExitError } from '@node/processes/worker'
import type { GpuCapabilityReport } from '@shared/models/gpu'
import { openTestDatabase } from '@test/fixtures/database'
import { computerWith } from '@test/fixtures/gpu-system'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test } from 'vitest'
import { probeGpuCapabilities } from './capabilities'
import {
  CudaRuntime,
  classifyCudaLoadFailure,
  decideCudaLoadPlan,
  parseCudaFailureRecord,
  shouldPersistCudaFailure,
} from './cuda-runtime'
import { detectNvidiaPresence, probeGpu } from './runtime-check'
import { decideCudaSelectability, decideWhisperCuda, humanizeBackendLoadFailure } from './selectability'
import { compareDottedVersions, isUsableCudartName, probeNvidiaDriverVersion } from './system'

/**
 * Supplies no memory size, so the sizes expected below have to come from the output of the pretend
 * programs.
 */
const hardware = { getReliableVramMb: async () => undefined }
/**
 * The Vulkan device list is empty here, so a Vulkan device in these reports can only come from
 * `vulkaninfo`. The CUDA build counts as included unless a test says otherwise.
 */
const probe = (system: ReturnType<typeof computerWith>, cudaBuild: 'downloaded' | 'included' | null = 'included') =>
  probeGpuCapabilities({ system, hardware, cudaBuild, listVulkanDevices: async () => [] })

/**
 * The doubled carriage returns are how `wmic` ends its lines when its output is piped. The same
 * text also serves as the PowerShell answer in the second row.
 */
const RTX = 'Name=NVIDIA GeForce RTX 4070\r\r\nAdapterRAM=4294967295\r\r\nDriverVersion=546.33\r\r\n'
const SYSTEM32 = 'C:\\Windows\\System32\\vulkan-1.dll'
const LINUX_LOADER = '/usr/lib/x86_64-linux-gnu/libvulkan.so.1'
const CARD = 'GPU0:\n deviceType = PHYSICAL_DEVICE_TYPE_DISCRETE_GPU\n deviceName = RX'
/**
 * Differs from the card above in its device type, and that is what must keep it from counting as a
 * graphics device.
 */
const SOFTWARE = 'GPU1:\n deviceType = PHYSICAL_DEVICE_TYPE_CPU\n deviceName = llvmpipe'

// Each row holds a title, a computer, the expected part of the report and the expected part of its
// back ends. The back ends have a column of their own because they are checked separately. In the
// AMD row `vulkaninfo` lists two devices and the reason must say 1, since the processor device is
// left out. In the row with two CUDA libraries, 12.4 must be picked over 11.8. On the Mac, "16 GB"
// must become 16 × 1024 = 16,384 MB.
test.each<[string, ReturnType<typeof computerWith>, Partial<Omit<GpuCapabilityReport, 'backends'>>, object]>([
  [
    'an NVIDIA card with the CUDA Toolkit',
    computerWith('win32', {
      programs: { wmic: RTX },
      env: { CUDA_PATH: 'D:\\cuda' },
      files: [SYSTEM32, 'D:\\cuda\\bin\\cudart64_12.dll'],
    }),
    { recommendationId: 'cuda-active', actionItems: [], gpus: [expect.objectContaining({ vendor: 'nvidia' })] },
    { cuda: { available: true }, vulkan: { available: false } },
  ],
  [
    'an NVIDIA card without it',
    computerWith('win32', { programs: { 'powershell.exe': RTX }, files: [SYSTEM32] }),
    {
      recommendationId: 'nvidia-unusable',
      actionItems: expect.arrayContaining([
        expect.objectContaining({ action: 'install-runtime', label: expect.stringContaining('CUDA Toolkit') }),
      ]),
    },
    { cuda: { available: false, installable: true, downloadUrl: expect.stringContaining('nvidia.com') } },
  ],
  [
    'an AMD card on Linux, beside a device that computes on the processor',
    computerWith('linux', {
      programs: {
        lspci: '03:00.0 VGA compatible controller: AMD Radeon RX 7900 XT',
        vulkaninfo: `${CARD}\n${SOFTWARE}`,
      },
      files: [LINUX_LOADER],
    }),
    { recommendationId: 'vulkan-active', gpus: [{ vendor: 'amd', name: 'AMD Radeon RX 7900 XT' }], actionItems: [] },
    { vulkan: { reason: `Vulkan runtime loaded at ${LINUX_LOADER} with 1 device(s) available.` } },
  ],
  [
    'only that device',
    computerWith('linux', { programs: { vulkaninfo: SOFTWARE }, files: [LINUX_LOADER] }),
    {
      recommendationId: 'cpu-only',
      actionItems: [{ action: 'use-cloud' }, { action: 'use-smaller-model' }].map((item) =>
        expect.objectContaining(item),
      ),
    },
    { vulkan: { available: false }, cuda: { installable: false } },
  ],
  [
    'a card with a newer CUDA runtime on Linux',
    computerWith('linux', {
      programs: { 'nvidia-smi': 'NVIDIA GeForce RTX 4090, 24564, 535.183.01' },
      files: ['/usr/local/cuda/lib64/libcudart.so.11.8', '/usr/local/cuda/lib64/libcudart.so.12.4'],
    }),
    { recommendedBackend: 'cuda', gpus: [expect.objectContaining({ vramMb: 24564, driverVersion: '535.183.01' })] },
    { cuda: { reason: 'CUDA Toolkit found at /usr/local/cuda/lib64/libcudart.so.12.4' } },
  ],
  [
    'a Mac',
    computerWith('darwin', {
      arch: 'arm64',
      release: '22.5.0',
      programs: {
        system_profiler: '{"SPDisplaysDataType":[{"sppci_model":"Apple M2 Pro","spdisplays_vram_shared":"16 GB"}]}',
      },
    }),
    { recommendationId: 'metal-active', gpus: [expect.objectContaining({ vendor: 'apple', vramMb: 16_384 })] },
    { cuda: { available: false, installable: false } },
  ],
  ['no program at all', computerWith('win32'), { recommendedBackend: 'cpu', gpus: [] }, { cpu: { available: true } }],
])('%s', async (_, system, expected, backends) => {
  const report = await probe(system)
  // Fields that a row does not name are not checked, but arrays must agree in length, so
  // `actionItems: []` means that nothing is suggested.
  expect(report).toMatchObject(expected)
  expect(report.backends).toMatchObject(backends)
})

test('the NVIDIA download stands in for the toolkit, and the person keeps their own Vulkan layers', async () => {
  // No `cudart` library is among the files, so CUDA can be recommended only on account of the
  // downloaded build.
  const system = computerWith('win32', {
    programs: { wmic: RTX, vulkaninfo: '' },
    files: [SYSTEM32],
    env: { VK_LOADER_LAYERS_DISABLE: '*' },
  })
  expect(await probe(system, 'downloaded')).toMatchObject({ recommendedBackend: 'cuda' })
  const vulkaninfo = system.started.find(({ command }) => command === 'vulkaninfo')
  // The value `*` was set by the person and must reach `vulkaninfo` unchanged, while
  // `VK_LOADER_DEBUG` is added to the environment of the call.
  expect(vulkaninfo?.env).toMatchObject({ VK_LOADER_LAYERS_DISABLE: '*', VK_LOADER_DEBUG: 'none' })
})

test('where vulkaninfo is missing, the Vulkan build of the language model is asked', async () => {
  // With no CUDA build, the choice is between Vulkan and the processor. The device offered here
  // stands for the answer of the language model's own Vulkan build.
  const needs = { hardware, cudaBuild: null, listVulkanDevices: async () => ['RX 7900'] }
  const report = (programs: Record<string, string>) =>
    probeGpuCapabilities({ ...needs, system: computerWith('linux', { programs, files: [LINUX_LOADER] }) })
  // A missing `vulkaninfo` and one that prints nothing are different cases. The first falls back
  // to the device list and finds the RX 7900. The second counts as an answer of no devices, so the
  // list does not help and the processor is recommended.
  expect((await report({})).recommendedBackend).toBe('vulkan')
  expect((await report({ vulkaninfo: '' })).recommendedBackend).toBe('cpu')
})

test('without a CUDA build the toolkit helps nobody, and each thing that helps has a button', async () => {
  const toolkit = 'C:\\cuda\\bin\\cudart64_12.dll'
  const card = { programs: { wmic: RTX }, env: { CUDA_PATH: 'C:\\cuda' } }
  // The toolkit is present in both halves of this test and only the Vulkan loader differs. With
  // the loader the first suggestion is the driver page, without it the first suggestion is to
  // install the Vulkan runtime.
  const withLoader = await probe(computerWith('win32', { ...card, files: [toolkit, SYSTEM32] }), null)
  expect(withLoader.backends.cuda).toMatchObject({ available: false, installable: false })
  expect(withLoader.actionItems[0]?.run).toEqual({ kind: 'open-driver-url', vendor: 'nvidia' })
  const withoutLoader = await probe(computerWith('win32', { ...card, files: [toolkit] }), null)
  expect(withoutLoader.actionItems[0]?.run).toEqual({ kind: 'install-vulkan-runtime' })
})

test('versions and library names', async () => {
  const names = ['cudart64_12.dll', 'CUDART64_120.DLL', 'cudart64_110.dll', 'cudart64_101.dll', 'cudart64_65.dll']
  // Versions 12 and 120 are usable and 110, 101 and 65 are not. The second name also shows that
  // case does not matter.
  expect(names.map(isUsableCudartName)).toEqual([true, true, false, false, false])
  const libraries = ['libcudart.so', 'libcudart.so.12.4', 'libcudart.so.11.8', 'libcudart.so.6', 'libcudart.so.old']
  // A Linux library without a version is accepted, but one whose suffix is not a number is
  // refused.
  expect(libraries.map(isUsableCudartName)).toEqual([true, true, false, false, false])
  // Parts are compared as numbers and a missing part counts as zero: 552 is below 580, and 580
  // equals 580.0.
  expect([compareDottedVersions('552.22', '580'), compareDottedVersions('580', '580.0')]).toEqual([-1, 0])
  const driver = (output: string) =>
    probeNvidiaDriverVersion(computerWith('linux', { programs: { 'nvidia-smi': output } }))
  // `nvidia-smi` can answer with a sentence instead of a version, and that must give null, not be
  // taken for a version.
  expect([await driver('535.183.01\n'), await driver('No devices were found')]).toEqual(['535.183.01', null])
})

test('the quick diagnosis starts nothing for NVIDIA off Windows, and names the missing runtime', async () => {
  const linux = computerWith('linux')
  expect(await detectNvidiaPresence(linux)).toEqual({ present: false, detection: 'undetermined' })
  // Has to come before `probeGpu`, which looks for libraries with `ldconfig` and so does start
  // programs.
  expect(linux.started).toEqual([])
  // The computer has no files and no `ldconfig`, so both runtimes are missing. With the processor
  // as back end, the hint then names Vulkan.
  expect(await probeGpu(linux, 'cpu', [])).toMatchObject({
    vulkanRuntime: 'missing',
    cudaRuntime: 'missing',
    vendorHint: expect.stringContaining('Vulkan runtime is missing'),
  })
  // The second adapter is recognised by "Quadro" alone, without the word NVIDIA, and one match
  // among several adapters is enough.
  const windows = computerWith('win32', {
    programs: { 'powershell.exe': 'Microsoft Basic Display Adapter\r\nQuadro P2000' },
  })
  expect(await detectNvidiaPresence(windows)).toEqual({ present: true, detection: 'detected' })
})

// The columns after the platform are `hasBundle`, `hasBuild` and `hasRuntime`, where null means
// that the answer could not be found out. An undecided fact that matters gives `unknown` instead
// of a refusal. On Windows the bundle is enough by itself, while on Linux a bundle without a build
// still gives `llm-not-included`.
test.each<[NodeJS.Platform, boolean, boolean | null, boolean | null, string]>([
  ['darwin', false, false, false, 'unavailable llm-macos'],
  ['freebsd', false, false, false, 'unavailable llm-unsupported-os'],
  ['win32', true, false, false, 'available llm-available'],
  ['linux', true, false, false, 'unavailable llm-not-included'],
  ['win32', false, null, false, 'unknown unknown'],
  ['win32', false, false, false, 'unavailable llm-needs-download'],
  ['win32', false, true, false, 'unavailable llm-needs-math-libs'],
  ['linux', false, true, null, 'unknown unknown'],
  ['linux', false, true, true, 'available llm-available'],
])('CUDA for the language model on %s: %o %o %o', (platform, hasBundle, hasBuild, hasRuntime, expected) => {
  const { verdict, code, reason } = decideCudaSelectability({ platform, hasBundle, hasBuild, hasRuntime })
  expect(`${verdict} ${code}`).toBe(expected)
  // The reason is meant for people, so library names and error class names must not show up in it.
  expect(reason).not.toMatch(/cublas|cudart|Error/i)
})

test('CUDA for the speech engine depends on the card alone', () => {
  const verdicts = (['detected', 'none', 'undetermined'] as const).map(
    (nvidia) => decideWhisperCuda('win32', nvidia).verdict,
  )
  expect(verdicts).toEqual(['available', 'unavailable', 'unknown'])
  // Even a detected card does not help on Linux, because the platform is decided before the card.
  expect(decideWhisperCuda('linux', 'detected').code).toBe('whisper-not-offered')
})

test('a back end that did not start is explained without jargon, and what stays is named', () => {
  // The arguments are the back end that failed, the raw error and the back end that stays. The raw
  // error may appear in `detail` but not in the message.
  const missing = humanizeBackendLoadFailure('cuda', 'NoBinaryFoundError', 'vulkan')
  expect(missing.message).toMatch(/needs NVIDIA acceleration.*Staying on Vulkan/)
  expect(missing.detail).toBe('cuda: NoBinaryFoundError')
  expect(humanizeBackendLoadFailure('vulkan', 'device lost', 'auto').message).toMatch(/^Vulkan could not start/)
})

const bundle = {
  nodeLlamaCppVersion: '3.21.1',
  archiveSha256: 'a',
  extractedSize: 1,
  installedAt: '',
  root: '/b',
  packageEntry: '/b/index.js',
  binsDir: '/b/bins',
}
/**
 * Has the same hash and driver version as `bundle` and `facts`, so adding it unchanged blocks
 * CUDA. Changing either value lifts the block.
 */
const record = { stage: 'binding', message: '', at: '', bundleSha256: 'a', driverVersion: '617.42' } as const
/**
 * These facts alone lead to CUDA, so a different result in a row below comes from what that row
 * changes.
 */
const facts = {
  platform: 'win32',
  choice: 'auto',
  bundle,
  record: null,
  hasFailedThisSession: false,
  driverVersion: '617.42',
} as const

// Rows that change two facts show which check comes first. With `vulkan` chosen after a failed
// session the reason is `choice`, not the failure. With `cuda` chosen, a missing bundle leaves the
// back end at `cuda`, but a failed session turns it into `auto`.
test.each([
  [{}, { workerBackend: 'cuda', fallbackBackend: 'auto', bundle: { packageEntry: '/b/index.js', binsDir: '/b/bins' } }],
  [{ platform: 'linux' as const }, { workerBackend: 'auto', skipped: 'platform' }],
  [
    { bundle: null, choice: 'cuda' as const },
    { workerBackend: 'cuda', skipped: 'no_bundle' },
  ],
  [
    { choice: 'vulkan' as const, hasFailedThisSession: true },
    { workerBackend: 'vulkan', skipped: 'choice' },
  ],
  [
    { choice: 'cuda' as const, hasFailedThisSession: true },
    { workerBackend: 'auto', skipped: 'failed_this_session' },
  ],
  [{ record }, { workerBackend: 'auto', skipped: 'failed_before' }],
  [{ record, driverVersion: '620.1' }, { useBundle: true }],
  [{ record: { ...record, bundleSha256: 'older' } }, { useBundle: true }],
])('the load plan with %o', (change, expected) => {
  expect(decideCudaLoadPlan({ ...facts, ...change })).toMatchObject(expected)
})

test('a failed start is stored, except a lack of memory, and Retry forgets both', async () => {
  installFakeShell()
  // Recording, looking up and clearing a failure all go through the settings, so the database must
  // be open before the first call.
  openTestDatabase()
  const cuda = new CudaRuntime(computerWith('win32', { programs: { 'nvidia-smi': '617.42' } }))
  // A plain error is not blamed on CUDA, so the caller is told not to try another back end.
  expect(await cuda.recordFailedLoad(new Error('model file not found'))).toBe(false)
  expect(await cuda.recordFailedLoad(new CudaUnavailableError('no_devices', 'x'.repeat(600)))).toBe(true)
  // Answered from the session failure, which is returned before the stored record is looked at.
  expect(await cuda.getActiveFailure()).toMatchObject({ stage: 'no_devices', driverVersion: '617.42' })
  // The message had 600 characters and is cut to 500.
  expect((await cuda.getActiveFailure())?.message).toHaveLength(500)
  cuda.clearFailure()
  // With the session failure gone, the lookup goes on to the stored setting, so null shows that no
  // failure is left there either.
  expect(await cuda.getActiveFailure()).toBeNull()

  // Each message matches a different part of the pattern: the joined words "InsufficientMemory",
  // "out of memory" and "failed to allocate".
  const memory = [
    'InsufficientMemoryError: not enough VRAM',
    'CUDA error: out of memory',
    'ggml_cuda_host_malloc: failed to allocate',
  ]
  expect(memory.map((message) => shouldPersistCudaFailure('model_load', message))).toEqual([false, false, false])
  expect(shouldPersistCudaFailure('model_load', 'unknown tensor type')).toBe(true)
  // The same words that exempt a `model_load` failure do not exempt a crash.
  expect(shouldPersistCudaFailure('crash', 'out of memory')).toBe(true)
  const exit = new WorkerExitError('llm-worker', { exitCode: 3221225477, signal: null })
  expect(classifyCudaLoadFailure(exit)?.stage).toBe('crash')
  // The texts fail for different reasons: broken JSON, an unknown stage, and a hash that is a
  // number in an otherwise valid record.
  expect(
    ['{not json', '{"stage":"nope"}', JSON.stringify({ ...record, bundleSha256: 1 })].map(parseCudaFailureRecord),
  ).toEqual([null, null, null])
  expect(parseCudaFailureRecord(JSON.stringify(record))).toEqual(record)
})
