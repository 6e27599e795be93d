/*
 * Turns the JSON of `system_profiler` into adapters with a vendor, a name and, where stated, a
 * memory size.
 */
import type { GpuInfo } from '@shared/models/hardware'
import * as z from 'zod'
import { classifyGpuVendor } from './adapters'

export const SYSTEM_PROFILER_ARGS = ['SPDisplaysDataType', '-json']

const text = z.string().optional()
/**
 * A report without the list yields no adapters, but a field of the wrong type makes the parsing
 * throw.
 */
const report = z.object({
  SPDisplaysDataType: z
    .array(z.object({ sppci_model: text, _name: text, spdisplays_vram_shared: text, spdisplays_vram: text }))
    .default([]),
})

/** The adapters in the output of `system_profiler`. Throws when it cannot be read. */
export function parseMacDisplays(output: string): GpuInfo[] {
  return report.parse(JSON.parse(output)).SPDisplaysDataType.map((display) => {
    const name = display.sppci_model ?? display._name ?? 'Unknown GPU'
    const vramGB = parseGigabytes(display.spdisplays_vram_shared ?? display.spdisplays_vram ?? '')
    return { vendor: classifyGpuVendor(name), name, vramGB }
  })
}

/**
 * "1536 MB" gives 1.5 and "8 GB" gives 8; text without an amount and unit gives undefined.
 */
function parseGigabytes(size: string): number | undefined {
  const [, amount, unit] = /([\d.]+)\s*(GB|MB)/i.exec(size) ?? []
  return unit ? Number(amount) / (unit.toUpperCase() === 'MB' ? 1024 : 1) : undefined
}
