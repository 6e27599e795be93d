/*
 * Measures the longest stall of the event loop while a large model file is verified, once through
 * the resuming download and once through a plain hash. Both take their turn on the same temporary
 * file, so neither slows the other, and its folder is removed even if one of them fails.
 */
import { mkdtempSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { downloadFile } from '@main/cloud/download'
import { computeSha256 } from '@main/files/sha256'
import { removeFolder } from '@test/fixtures/remove-folder'
import { type Figure, time } from './figures'

const SIZE_BYTES = 2 * 1024 ** 3

export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const model = join(folder, 'model.gguf.part')
  // Four bytes are written, then the file is stretched to its full size, and the added part reads
  // as zeros.
  writeFileSync(model, 'GGUF')
  truncateSync(model, SIZE_BYTES)
  try {
    return [
      // The file is complete, so its address is never asked.
      await measure('a download', () => downloadFile('', model, { sizeBytes: SIZE_BYTES, resume: true })),
      await measure('a move', () => computeSha256(model)),
    ]
  } finally {
    await removeFolder(folder)
  }
}

async function measure(occasion: string, verify: () => Promise<unknown>): Promise<Figure> {
  const delays = monitorEventLoopDelay({ resolution: 1 })
  delays.enable()
  const elapsedMs = await time(verify)
  delays.disable()
  // The histogram counts in nanoseconds: a longest delay of 12,000,000 is reported as 12 ms.
  return {
    name: `longest stall of the event loop while ${occasion} verifies a model of 2 GB`,
    value: delays.max / 1e6,
    unit: 'ms',
    atMost: 50,
    detail: `took ${(elapsedMs / 1000).toFixed(1)} s`,
  }
}
