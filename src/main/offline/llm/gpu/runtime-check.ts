/** A quick diagnosis of the back end that the language model last used. Only asks whether the libraries are there. */

import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { linesOf, powerShellCommand } from '@main/offline/hardware/probe'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import type { GpuProbeResult, NvidiaDetection, RuntimeState } from '@shared/models/gpu'
import { SECOND } from '@shared/time/durations'
import type { GpuSystem } from './system'

/**
 * Limits each `where` or `ldconfig` call on its own. The CUDA check on Windows can make two in a
 * row and so take up to 4 seconds.
 */
const RUNTIME_PROBE_TIMEOUT_MS = 2 * SECOND
/** PowerShell alone can take seconds to start. */
const NVIDIA_TIMEOUT_MS = 8 * SECOND
/**
 * Shortens the returned names only; `deviceCount` still counts all devices.
 */
const MAX_DEVICE_NAMES = 16

/**
 * One existing file is enough, and then no program has to be started.
 */
const VULKAN_FILES: Partial<Record<NodeJS.Platform, string[]>> = {
  win32: ['C:\\Windows\\System32\\vulkan-1.dll', 'C:\\Windows\\SysWOW64\\vulkan-1.dll'],
  darwin: ['/usr/local/lib', '/opt/homebrew/lib'].flatMap((dir) => [
    `${dir}/libvulkan.dylib`,
    `${dir}/libvulkan.1.dylib`,
  ]),
  linux: ['/usr/lib/x86_64-linux-gnu', '/usr/lib', '/usr/lib64', '/usr/local/lib'].map(
    (dir) => `${dir}/libvulkan.so.1`,
  ),
}
const CUDA_FILES = ['/usr/lib/x86_64-linux-gnu', '/usr/local/cuda/lib64', '/usr/lib64'].map(
  (dir) => `${dir}/libcudart.so`,
)

export async function probeGpu(system: GpuSystem, backend: string, deviceNames: string[]): Promise<GpuProbeResult> {
  // The three checks run side by side, so the slowest sets the waiting time. A library check that
  // throws becomes `unknown` without spoiling the others. The NVIDIA check turns failed calls into
  // `undetermined` by itself.
  const [vulkanRuntime, cudaRuntime, nvidia] = await Promise.all([
    checkVulkanRuntime(system).catch(() => 'unknown' as const),
    checkCudaRuntime(system).catch(() => 'unknown' as const),
    detectNvidiaPresence(system),
  ])
  // Shared by the breadcrumb, the hint and the result, so they agree. The device names are left
  // out of the breadcrumb. An empty back end is reported as `unknown`.
  const found = {
    backend: backend || 'unknown',
    deviceCount: deviceNames.length,
    vulkanRuntime,
    cudaRuntime,
    nvidiaPresent: nvidia.present,
    nvidiaDetection: nvidia.detection,
  }
  addBreadcrumb({
    category: 'offline_llm',
    level: isProcessor(backend) ? 'warning' : 'info',
    message: 'gpu_probe_run',
    data: found,
  })
  return {
    ...found,
    deviceNames: deviceNames.slice(0, MAX_DEVICE_NAMES),
    vendorHint: computeVendorHint(system.platform, found),
  }
}

/**
 * Off Windows nothing is started and the answer is `undetermined`: that no CUDA build exists for a system says nothing
 * about its hardware.
 */
export async function detectNvidiaPresence({
  platform,
  run,
}: Pick<GpuSystem, 'platform' | 'run'>): Promise<{ present: boolean; detection: NvidiaDetection }> {
  if (platform !== 'win32') return { present: false, detection: 'undetermined' }
  const query = powerShellCommand('(Get-CimInstance Win32_VideoController).Name')
  const wmicQuery = ['path', 'win32_VideoController', 'get', 'Name']
  // `wmic` is asked only after PowerShell fails, so the worst case is 8 + 8 = 16 seconds. If both
  // fail the result is null and the answer `undetermined`. An empty list is not null and means
  // `none`.
  const names = await run('powershell.exe', query, NVIDIA_TIMEOUT_MS)
    .catch(() => run('wmic', wmicQuery, NVIDIA_TIMEOUT_MS))
    .then(linesOf, () => null)
  if (!names) return { present: false, detection: 'undetermined' }
  const present = names.some(isNvidiaAdapterName)
  return { present, detection: present ? 'detected' : 'none' }
}

function isNvidiaAdapterName(name: string): boolean {
  // Product lines are listed beside the maker because an adapter may be called just "Quadro
  // P2000".
  return /nvidia|geforce|quadro|tesla|rtx/i.test(name)
}

async function checkVulkanRuntime(system: GpuSystem): Promise<RuntimeState> {
  const { platform, exists } = system
  // A platform without an entry, such as FreeBSD, is checked against the Linux paths.
  if ((VULKAN_FILES[platform] ?? VULKAN_FILES.linux)?.some(exists)) return 'installed'
  // Stops here because the searches below use `where` on Windows and `ldconfig` elsewhere, neither
  // of which macOS has.
  if (platform === 'darwin') return 'missing'
  return toState(platform === 'win32' ? await isOnPath(system, 'vulkan-1.dll') : await isLinked(system, 'libvulkan'))
}

async function checkCudaRuntime(system: GpuSystem): Promise<RuntimeState> {
  const { platform, env, exists } = system
  if (platform === 'darwin') return 'missing'
  // The fixed paths are tried first, so `ldconfig` starts only when none of them exists.
  if (platform !== 'win32') return toState(CUDA_FILES.some(exists) || (await isLinked(system, 'libcudart')))
  for (const name of ['cudart64_120.dll', 'cudart64_12.dll']) if (await isOnPath(system, name)) return 'installed'
  // As a last resort, an existing folder at `CUDA_PATH` counts as installed; its contents are not
  // looked at.
  return toState(Boolean(env.CUDA_PATH) && exists(env.CUDA_PATH ?? ''))
}

async function isOnPath({ run }: GpuSystem, name: string): Promise<boolean> {
  // `where` exits with an error when it finds nothing, so a failed call is read as not found.
  return (await run('where', [name], RUNTIME_PROBE_TIMEOUT_MS).catch(() => '')).trim() !== ''
}

async function isLinked({ run }: GpuSystem, library: string): Promise<boolean> {
  // Looks for part of a name, so `libcudart` also matches a versioned entry such as
  // `libcudart.so.12`.
  return (await run('ldconfig', ['-p'], RUNTIME_PROBE_TIMEOUT_MS).catch(() => '')).includes(library)
}

function toState(isInstalled: boolean): RuntimeState {
  return isInstalled ? 'installed' : 'missing'
}

function isProcessor(backend: string): boolean {
  return backend === 'cpu' || backend === 'cpu-fallback-no-devices'
}

function computeVendorHint(
  platform: NodeJS.Platform,
  found: Omit<GpuProbeResult, 'deviceNames' | 'vendorHint'>,
): string {
  const { backend, deviceCount, vulkanRuntime, nvidiaPresent } = found
  // A working graphics back end needs no hint. Vulkan with 0 devices is not working and goes on to
  // the checks below.
  if (backend === 'cuda' || backend === 'metal' || (backend === 'vulkan' && deviceCount > 0)) return ''
  if (platform === 'darwin') return isProcessor(backend) ? FAILURE_SENTENCES.graphicsOldMac : ''
  if (backend === 'unknown') return ''
  // Only a runtime known to be missing gets this sentence; `unknown` goes on to the next line.
  if (vulkanRuntime === 'missing') return FAILURE_SENTENCES.graphicsNoVulkan
  // `nvidiaPresent` can be true on Windows only, so other systems get the general sentence here.
  return nvidiaPresent ? FAILURE_SENTENCES.graphicsSilent : FAILURE_SENTENCES.graphicsNone
}
