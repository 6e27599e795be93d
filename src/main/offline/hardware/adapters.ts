import type { GpuInfo, GpuVendor } from '@shared/models/hardware'

/** The first match wins. */
const VENDOR_PATTERNS: [GpuVendor, RegExp][] = [
  ['nvidia', /nvidia|geforce|quadro|tesla|rtx/i],
  ['amd', /amd|radeon|rx /i],
  ['intel', /intel|uhd|iris|arc/i],
  ['apple', /apple|m[123]/i],
]

const VENDOR_RANKS: Record<GpuVendor, number> = { nvidia: 3, amd: 2, apple: 2, intel: 1, unknown: 0 }

type VramTable = [name: RegExp, gigabytes: number][]

/** The largest configuration of each card; the first match wins. */
const AMD_VRAM: VramTable = [
  [/rx 7900 xtx/i, 24],
  [/rx 7900 xt/i, 20],
  [/rx (90[67]0 xt|9070(?! gre)|7900|7800|7600 xt|69[05]0|6800)\b/i, 16],
  [/rx (9070 gre|7700|67[05]0 xt)\b/i, 12],
  [/rx 6700\b/i, 10],
  [/rx (9060|7600|66[05]0|6500|5700|5500|5[789]0)\b/i, 8],
  [/rx 5600\b/i, 6],
  [/rx 6400\b/i, 4],
]

const INTEL_ARC_VRAM: VramTable = [
  [/\ba770/i, 16],
  [/\b(b580|a730m)/i, 12],
  [/\bb570/i, 10],
  [/\ba(750|580|550m)/i, 8],
  [/\ba380/i, 6],
  [/\ba3[157]0/i, 4],
]

export function classifyGpuVendor(name: string): GpuVendor {
  return VENDOR_PATTERNS.find(([, pattern]) => pattern.test(name))?.[0] ?? 'unknown'
}

/** The first adapter of the best vendor. */
export function pickPreferredAdapter(names: string[]): GpuInfo | null {
  const adapters = names.filter(Boolean).map((name) => ({ vendor: classifyGpuVendor(name), name }))
  return adapters.sort((a, b) => VENDOR_RANKS[b.vendor] - VENDOR_RANKS[a.vendor])[0] ?? null
}

/** Intel and unknown adapters are taken for integrated graphics. */
export function hasAcceleratorOf(gpu: GpuInfo | null): boolean {
  return gpu?.vendor === 'nvidia' || gpu?.vendor === 'amd' || gpu?.vendor === 'apple'
}

/** In MiB: 0 for integrated graphics, undefined for a card that is not listed. */
export function probeVramByVendorName(name: string): number | undefined {
  if (/amd|radeon/i.test(name)) return lookUp(AMD_VRAM, name)
  if (!/intel/i.test(name)) return undefined
  if (/arc/i.test(name)) return lookUp(INTEL_ARC_VRAM, name)
  return /uhd|iris/i.test(name) ? 0 : undefined
}

function lookUp(table: VramTable, name: string): number | undefined {
  const row = table.find(([pattern]) => pattern.test(name))
  return row && row[1] * 1024
}
