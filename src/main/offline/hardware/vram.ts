/*
 * Finds how much video memory a card has by asking several sources in turn, and reads the free
 * memory of NVIDIA cards. A failing program counts as a source without an answer, so the next one
 * gets its turn. Figures are in MiB throughout, and the outcome of each total probe is left as a
 * breadcrumb with the source that gave it.
 */
import { totalmem } from 'node:os'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import type { GpuVendor } from '@shared/models/hardware'
import { probeVramByVendorName } from './adapters'
import { parseMacDisplays, SYSTEM_PROFILER_ARGS } from './mac-displays'
import { isAppleSilicon, linesOf, nvidiaQuery, type ProbedSystem, VRAM_PROBE_TIMEOUT_MS } from './probe'

export interface VramQuery {
  gpuName?: string
  vendor?: GpuVendor
}

interface VramReading {
  /**
   * Absent only when the source is `none`.
   */
  vramMb?: number
  source: 'nvidia-smi' | 'vendor-table' | 'vulkaninfo' | 'system_profiler' | 'none'
}

const MIB = 1024 ** 2

/** In MiB. */
export async function probeTotalVram(system: ProbedSystem, query: VramQuery): Promise<number | undefined> {
  const { vramMb, source } = await readFirstSource(system, query)
  addBreadcrumb({
    category: 'offline_llm',
    level: vramMb === undefined ? 'warning' : 'info',
    message: 'vram_detection',
    data: {
      vendor: query.vendor ?? 'unknown',
      gpuName: query.gpuName ?? null,
      vramMb: vramMb ?? null,
      winner: source,
      platform: system.platform,
    },
  })
  return vramMb
}

/** Of several cards, the largest figure. */
export async function readNvidiaMemory(
  system: ProbedSystem,
  field: 'memory.total' | 'memory.free',
): Promise<number | undefined> {
  // Returns before any program is started on macOS.
  if (system.platform === 'darwin') return undefined
  // A failure becomes empty output, which has no lines and so ends as undefined.
  const output = await system.run('nvidia-smi', nvidiaQuery(field), VRAM_PROBE_TIMEOUT_MS).catch(() => '')
  return largest(linesOf(output).map((line) => Number.parseInt(line, 10)))
}

async function readFirstSource(system: ProbedSystem, { gpuName, vendor = 'unknown' }: VramQuery): Promise<VramReading> {
  // An adapter of unknown vendor is tried as well; for a known other vendor, a figure from
  // `nvidia-smi` would belong to a different card.
  const mayBeNvidia = vendor === 'nvidia' || vendor === 'unknown'
  // The table goes before `vulkaninfo`, whose heap figures can be far off.
  const sources: [VramReading['source'], () => Promise<number | undefined> | number | undefined][] = [
    ['nvidia-smi', () => (mayBeNvidia ? readNvidiaMemory(system, 'memory.total') : undefined)],
    ['vendor-table', () => probeVramByVendorName(gpuName ?? '')],
    system.platform === 'darwin'
      ? ['system_profiler', () => readMacVram(system)]
      : ['vulkaninfo', () => readVulkanHeap(system)],
  ]
  // Each source is read only after the earlier ones gave undefined. A 0 from the table is an
  // answer and ends the search, so integrated graphics never reach `vulkaninfo`.
  for (const [source, read] of sources) {
    const vramMb = await read()
    if (vramMb !== undefined) return { vramMb, source }
  }
  return { source: 'none' }
}

async function readVulkanHeap(system: ProbedSystem): Promise<number | undefined> {
  const output = await system.run('vulkaninfo', ['--summary'], VRAM_PROBE_TIMEOUT_MS).catch(() => '')
  const heaps = linesOf(output).filter((line) => line.includes('DEVICE_LOCAL'))
  // Sizes are in bytes: 4294967296 becomes 4096. A line without a size gives NaN, which `largest`
  // drops.
  return largest(heaps.map((line) => Math.round(Number(/size\s*=\s*(\d+)/.exec(line)?.[1]) / MIB)))
}

async function readMacVram(system: ProbedSystem): Promise<number | undefined> {
  const adapters = await system
    .run('system_profiler', SYSTEM_PROFILER_ARGS, VRAM_PROBE_TIMEOUT_MS)
    .then(parseMacDisplays)
    .catch(() => [])
  // Rounded down to whole GiB: 25 GiB of memory gives 12 GiB, or 12288.
  const halfOfUnifiedMemory = isAppleSilicon(system) ? Math.floor(totalmem() / MIB / 1024 / 2) * 1024 : undefined
  // An adapter without a stated size counts as 0 and is dropped, so half of the memory is used
  // only when no adapter states one.
  return largest(adapters.map(({ vramGB = 0 }) => vramGB * 1024)) ?? halfOfUnifiedMemory
}

/**
 * Ignores zero, negative and NaN figures. The leading 0 keeps an empty list from giving -Infinity,
 * and then turns into undefined.
 */
function largest(figures: number[]): number | undefined {
  return Math.max(0, ...figures.filter((figure) => figure > 0)) || undefined
}
