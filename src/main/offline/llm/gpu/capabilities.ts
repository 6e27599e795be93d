/** Which back ends of the language model could run on this computer. Looks, and never loads a model. */
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { classifyGpuVendor } from '@main/offline/hardware/adapters'
import { parseLspciAdapters } from '@main/offline/hardware/gpu-probes'
import type { Hardware } from '@main/offline/hardware/hardware'
import { parseMacDisplays, SYSTEM_PROFILER_ARGS } from '@main/offline/hardware/mac-displays'
import { linesOf, nvidiaQuery, powerShellCommand } from '@main/offline/hardware/probe'
import { createLogger } from '@node/log'
import { errorCode, errorMessage } from '@shared/errors'
import type {
  BackendCapability,
  GpuActionItem,
  GpuAdapter,
  GpuCapabilityReport,
  GpuRecommendationId,
} from '@shared/models/gpu'
import { GPU_ACTIONS, GPU_REASONS, GPU_RECOMMENDATIONS } from '@shared/models/gpu-texts'
import type { LlmBackend } from '@shared/models/language-model'
import { SECOND } from '@shared/time/durations'
import { findCudartLibrary, findVulkanLoader, type GpuSystem, vulkanEnv } from './system'

/**
 * What the probe gets from outside: programs and files through `system`, a second source for
 * memory sizes, and the language model's own view of Vulkan.
 */
interface CapabilityNeeds {
  system: GpuSystem
  hardware: Pick<Hardware, 'getReliableVramMb'>
  /** The CUDA build of the language model. The downloaded one brings the CUDA runtime. */
  cudaBuild: 'downloaded' | 'included' | null
  /** Asks the language model's Vulkan build. Many Linux desktops have no `vulkaninfo`. */
  listVulkanDevices(): Promise<string[]>
}

const LISTING_TIMEOUT_MS = 10 * SECOND
const VULKANINFO_TIMEOUT_MS = 5 * SECOND
/** Windows reports the memory of a larger card as a 32-bit number that has run over. */
const UINT32_VRAM_CEILING_MB = 4096
/** Darwin 21 is macOS 12. */
const MIN_METAL_DARWIN = 21

const CUDA_TOOLKIT_URL = 'https://developer.nvidia.com/cuda-downloads'
const CUDA_TOOLKIT_MB = 3000
const VULKAN_RUNTIME_URL = 'https://vulkan.lunarg.com/sdk/home'
const MACOS_UPGRADE_URL = 'https://support.apple.com/macos/upgrade'

/**
 * In order of preference: with cards of several vendors, the driver update is offered for the
 * first one listed here.
 */
const DRIVER_VENDORS = ['nvidia', 'amd', 'intel'] as const

/**
 * Added after the other advice whenever only the processor is left. Shared between reports, so it
 * is spread into a new list and not extended.
 */
const CLOUD_AND_SMALLER: GpuActionItem[] = [
  { action: 'use-cloud', label: GPU_ACTIONS['use-cloud'], estimatedWinFactor: 10 },
  { action: 'use-smaller-model', label: GPU_ACTIONS['use-smaller-model'], estimatedWinFactor: 2 },
]

const log = createLogger('gpu-capability-probe')
/**
 * Kept for the life of the process, so that repeated probes don't log the same failure again.
 */
const reportedFailures = new Set<string>()

/** Never rejects. */
export async function probeGpuCapabilities({
  system,
  hardware,
  cudaBuild,
  listVulkanDevices,
}: CapabilityNeeds): Promise<GpuCapabilityReport> {
  const adapters = await listAdapters(system)
  // The look-ups run side by side; `Promise.all` keeps the order of the adapters.
  const gpus = await Promise.all(adapters.map((adapter) => withReliableVram(adapter, hardware)))
  const backends: GpuCapabilityReport['backends'] = {
    cuda: probeCuda(system, gpus, cudaBuild),
    vulkan: await probeVulkan(system, listVulkanDevices),
    metal: probeMetal(system, gpus),
    cpu: {
      available: true,
      reason: GPU_REASONS.gpuCpuAlways,
      installable: false,
    },
  }
  const recommendedBackend = recommendBackend(system.platform, backends)
  const recommendationId = identifyRecommendation(recommendedBackend, gpus)
  // Action items are listed only when the processor is recommended; with a working graphics back
  // end the list stays empty, even if another one could be installed.
  return {
    platform: system.platform,
    gpus,
    backends,
    recommendedBackend,
    recommendation: GPU_RECOMMENDATIONS[recommendationId],
    recommendationId,
    actionItems: recommendedBackend === 'cpu' ? listActions(system, backends, gpus) : [],
  }
}

/**
 * A listing program that fails leads to an empty list, not to an error. The rest of the report is
 * still made, with reasons for a computer without a known card.
 */
async function listAdapters(system: GpuSystem): Promise<GpuAdapter[]> {
  const { platform, run } = system
  if (platform === 'win32') return listWindowsAdapters(system)
  if (platform === 'darwin') {
    const listing = run('system_profiler', SYSTEM_PROFILER_ARGS, LISTING_TIMEOUT_MS)
    const displays = await listing.then(parseMacDisplays).catch(() => [])
    // The memory is converted from GB to MB, so 8 becomes 8192. An unknown size stays unknown
    // instead of becoming NaN.
    return displays.map(({ vendor, name, vramGB }) => ({
      vendor,
      name,
      vramMb: vramGB && Math.round(vramGB * 1024),
    }))
  }
  if (platform !== 'linux') return []

  // `nvidia-smi` is asked first because it also tells memory and driver version. Once it lists a
  // card, `lspci` is not run, so cards of other vendors don't appear. `lspci` yields names only.
  const query = nvidiaQuery('name,memory.total,driver_version')
  const nvidia = parseNvidiaCards(await run('nvidia-smi', query, LISTING_TIMEOUT_MS).catch(() => ''))
  if (nvidia.length > 0) return nvidia
  const names = parseLspciAdapters(await run('lspci', [], LISTING_TIMEOUT_MS).catch(() => ''))
  return names.map((name) => ({ vendor: classifyGpuVendor(name), name }))
}

async function listWindowsAdapters({ run }: GpuSystem): Promise<GpuAdapter[]> {
  // The empty string at the end prints a blank line after each adapter, which the parser needs to
  // tell the blocks apart.
  const query =
    'Get-CimInstance Win32_VideoController | ForEach-Object { "Name=$($_.Name)"; "AdapterRAM=$($_.AdapterRAM)"; "DriverVersion=$($_.DriverVersion)"; "" }'
  const wmicQuery = ['path', 'win32_VideoController', 'get', 'name,AdapterRAM,DriverVersion', '/format:list']
  const programs: [command: string, args: string[]][] = [
    ['powershell.exe', powerShellCommand(query)],
    ['wmic', wmicQuery],
  ]
  // The first program that runs without an error decides, even if it lists nothing; `wmic` is the
  // fallback for when PowerShell fails.
  for (const [command, args] of programs) {
    try {
      return parseVideoControllers(await run(command, args, LISTING_TIMEOUT_MS))
    } catch (error) {
      emitGpuEnumFailureBreadcrumb(command, error)
    }
  }
  return []
}

/** One block of "key=value" lines for each adapter. `wmic` ends its lines with two carriage returns. */
function parseVideoControllers(output: string): GpuAdapter[] {
  return output
    .replaceAll('\r', '')
    .split(/\n\s*\n/)
    .flatMap((block) => {
      // Cuts at the first "=" only, so a value that contains one stays whole.
      const fields = new Map(linesOf(block).map((line) => [line.split('=', 1)[0], line.replace(/^[^=]*=/, '').trim()]))
      const name = fields.get('Name')
      if (!name) return []
      // 4293918720 bytes give 4095 MB. A missing or unreadable number becomes NaN or 0, and both
      // turn into undefined.
      const vramMb = Math.round(Number(fields.get('AdapterRAM')) / 1024 ** 2) || undefined
      return { vendor: classifyGpuVendor(name), name, vramMb, driverVersion: fields.get('DriverVersion') || undefined }
    })
}

function parseNvidiaCards(output: string): GpuAdapter[] {
  return linesOf(output).flatMap((line) => {
    // A line such as "RTX, 12282, 581.2" gives name, memory in MB and driver. A memory field that
    // is no number leaves the size out but keeps the card; a line without a second field, such as
    // a message, is dropped.
    const [name, vramMb, driverVersion] = line.split(',').map((field) => field.trim())
    if (!name || vramMb === undefined) return []
    return { vendor: 'nvidia', name, vramMb: Number(vramMb) || undefined, driverVersion: driverVersion || undefined }
  })
}

async function withReliableVram(adapter: GpuAdapter, hardware: CapabilityNeeds['hardware']): Promise<GpuAdapter> {
  const { name, vendor, vramMb = 0 } = adapter
  // A 32-bit byte count can't exceed 4096 MB, so a larger figure came from another source and is
  // kept.
  if (vramMb > UINT32_VRAM_CEILING_MB) return adapter
  const reliableMb = (await hardware.getReliableVramMb({ gpuName: name, vendor })) ?? 0
  // A listed 4095 with a reliable 12288 gives 12288. Without a larger reliable figure the size is
  // left out, since the listed one may have run over.
  return { ...adapter, vramMb: reliableMb > vramMb ? reliableMb : undefined }
}

/**
 * The checks go from what can't be changed to what can: system, card, build, then runtime library.
 * Only the last gap is marked installable, and that is what later yields an action item.
 */
function probeCuda(system: GpuSystem, gpus: GpuAdapter[], cudaBuild: CapabilityNeeds['cudaBuild']): BackendCapability {
  const no = { available: false, installable: false }
  if (system.platform === 'darwin') return { ...no, reason: GPU_REASONS.gpuCudaMac }
  if (!gpus.some(({ vendor }) => vendor === 'nvidia')) {
    return { ...no, reason: GPU_REASONS.gpuCudaNoNvidia }
  }
  // Needs no search for a library, as this build has its runtime with it.
  if (cudaBuild === 'downloaded') return { ...no, available: true, reason: GPU_REASONS.gpuCudaBundle }
  // The toolkit alone would not help.
  if (!cudaBuild) {
    return { ...no, reason: GPU_REASONS[system.platform === 'win32' ? 'gpuCudaNoBundle' : 'gpuCudaNotIncluded'] }
  }
  // Only the included build gets here; it relies on a CUDA runtime that is installed on the
  // computer.
  const library = findCudartLibrary(system)
  if (library) return { ...no, available: true, reason: `CUDA Toolkit found at ${library}` }
  return {
    available: false,
    reason: GPU_REASONS.gpuCudaNoToolkit,
    installable: true,
    downloadUrl: CUDA_TOOLKIT_URL,
    estimatedDownloadMb: CUDA_TOOLKIT_MB,
  }
}

async function probeVulkan(
  system: GpuSystem,
  listVulkanDevices: CapabilityNeeds['listVulkanDevices'],
): Promise<BackendCapability> {
  if (system.platform === 'darwin') {
    const reason = GPU_REASONS.gpuVulkanMac
    return { available: false, reason, installable: false }
  }
  // The loader comes first: without it no device can be reached, and the advice is to install the
  // runtime rather than a driver.
  const loader = findVulkanLoader(system)
  if (!loader) {
    return {
      available: false,
      reason: GPU_REASONS.gpuVulkanNoLoader,
      installable: true,
      downloadUrl: `${VULKAN_RUNTIME_URL}#${system.platform === 'win32' ? 'windows' : 'linux'}`,
      estimatedDownloadMb: 5,
    }
  }
  // `??` and not `||`: a count of 0 is an answer and stands. The language model is asked only when
  // `vulkaninfo` is missing and the count is null.
  const count = (await countVulkanDevices(system)) ?? (await listVulkanDevices()).length
  if (count > 0) {
    const reason = `Vulkan runtime loaded at ${loader} with ${count} device(s) available.`
    return { available: true, reason, installable: false }
  }
  // Has no download address on purpose of meaning: `describeVulkanAction` takes that as a sign
  // that the loader exists and the driver needs the update.
  return {
    available: false,
    reason: GPU_REASONS.gpuVulkanNoDevices,
    installable: true,
  }
}

/**
 * Without the device that many Linux desktops list although it computes on the processor. Null where `vulkaninfo` is
 * missing.
 */
async function countVulkanDevices(system: GpuSystem): Promise<number | null> {
  // ENOENT means that the program does not exist. Other failures, such as a timeout, don't become
  // null, so they don't lead to the second question.
  const output = await system
    .run('vulkaninfo', ['--summary'], VULKANINFO_TIMEOUT_MS, vulkanEnv(system))
    .catch((error: unknown) => (errorCode(error) === 'ENOENT' ? null : ''))
  if (output === null) return null
  const count = (pattern: RegExp) => output.match(pattern)?.length ?? 0
  // Two device names, one of them of the processor type, give 1. The lower bound keeps odd output
  // from giving a negative count.
  return Math.max(0, count(/deviceName\s*=/g) - count(/deviceType\s*=\s*PHYSICAL_DEVICE_TYPE_CPU/g))
}

function probeMetal({ platform, arch, release }: GpuSystem, gpus: GpuAdapter[]): BackendCapability {
  if (platform !== 'darwin') {
    return { available: false, reason: GPU_REASONS.gpuMetalOther, installable: false }
  }
  // Written as a negation so that a release which can't be parsed counts as too old: NaN fails
  // every comparison. "20.6.0" is read as 20 and refused, "21.0.0" passes.
  if (!(Number.parseInt(release, 10) >= MIN_METAL_DARWIN)) {
    return {
      available: false,
      reason: GPU_REASONS.gpuMetalOldMac,
      installable: true,
      downloadUrl: MACOS_UPGRADE_URL,
      estimatedDownloadMb: 0,
    }
  }
  // Affects the wording only; Metal counts as available either way. On a Mac that is not arm64, an
  // empty adapter list leads to the "unknown" text.
  const intelReason = gpus.length > 0 ? GPU_REASONS.gpuMetalIntel : GPU_REASONS.gpuMetalUnknown
  const reason = arch === 'arm64' ? GPU_REASONS.gpuMetalApple : intelReason
  return { available: true, reason, installable: false }
}

function recommendBackend(platform: NodeJS.Platform, backends: GpuCapabilityReport['backends']): LlmBackend {
  // The order is the preference: CUDA wins over Vulkan when both are available.
  const candidates: LlmBackend[] = platform === 'darwin' ? ['metal'] : ['cuda', 'vulkan']
  return candidates.find((backend) => backends[backend].available) ?? 'cpu'
}

function identifyRecommendation(backend: LlmBackend, gpus: GpuAdapter[]): GpuRecommendationId {
  // A usable back end names its own recommendation, such as "cuda-active". The vendor matters only
  // when the processor is left, and then NVIDIA goes before AMD and AMD before Intel.
  if (backend !== 'cpu') return `${backend}-active`
  const has = (vendor: GpuAdapter['vendor']) => gpus.some((gpu) => gpu.vendor === vendor)
  if (has('nvidia')) return 'nvidia-unusable'
  if (has('amd')) return 'amd-no-devices'
  return has('intel') ? 'intel-no-devices' : 'cpu-only'
}

function listActions(
  { platform }: GpuSystem,
  { cuda, vulkan }: GpuCapabilityReport['backends'],
  gpus: GpuAdapter[],
): GpuActionItem[] {
  const actions: GpuActionItem[] = []
  if (cuda.installable) {
    const label = GPU_ACTIONS['install-cuda']
    actions.push({ action: 'install-runtime', label, estimatedWinFactor: 8, link: cuda.downloadUrl })
  }
  // Without a listed adapter, a Vulkan runtime would have nothing to drive, so it is not
  // suggested.
  if (gpus.length > 0 && vulkan.installable) actions.push(describeVulkanAction(platform, vulkan, gpus))
  return [...actions, ...CLOUD_AND_SMALLER]
}

function describeVulkanAction(
  platform: NodeJS.Platform,
  { downloadUrl }: BackendCapability,
  gpus: GpuAdapter[],
): GpuActionItem {
  if (downloadUrl) {
    // Windows gets a request to run the runtime's installation, other systems a link to the
    // download.
    const how = platform === 'win32' ? { run: { kind: 'install-vulkan-runtime' } as const } : { link: downloadUrl }
    return { action: 'install-runtime', label: GPU_ACTIONS['install-vulkan'], estimatedWinFactor: 5, ...how }
  }
  const vendor = DRIVER_VENDORS.find((each) => gpus.some((gpu) => gpu.vendor === each))
  // With no adapter of a known vendor, `run` stays undefined and the item is advice without a
  // button target.
  const run = vendor && { kind: 'open-driver-url' as const, vendor }
  return { action: 'update-driver', label: GPU_ACTIONS['update-driver'], estimatedWinFactor: 5, run }
}

/** Once for each program and reason. */
function emitGpuEnumFailureBreadcrumb(command: string, error: unknown): void {
  const code = errorCode(error) ?? 'unknown'
  // The code is part of the key, so a program that first is missing and later times out is
  // reported for both reasons.
  const key = `${command} ${code}`
  if (reportedFailures.has(key)) return
  reportedFailures.add(key)
  log.warn(`adapter enumeration "${command}" failed: ${code}`)
  // The message is cut to 500 characters, as the output of a failed program can be long.
  addBreadcrumb({
    category: 'gpu_capability_probe',
    level: 'warning',
    message: 'gpu_enumeration_spawn_failed',
    data: { command, errorCode: code, errorMessage: errorMessage(error).slice(0, 500) },
  })
}
