/*
 * Floods the recording log with two kinds of lines and reports the longest stall of the event loop
 * for each.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { createRecordingLog } from '@main/diagnostics/recording-log'
import { removeFolder } from '@test/fixtures/remove-folder'
import type { Figure } from './figures'

const DURATION_MS = 3000
const LINES_PER_TURN = 100

/**
 * The second kind is 69 characters repeated 1,000 times, so each line has 69,000.
 */
const FLOODS = {
  'ordinary lines': '[Recording] part 12 of https://store.example/a.wav?signature=0f sent for ada@example.com',
  'long lines that almost look like secrets': `https://${'a.b'.repeat(20)}@`.repeat(1000),
}

export default async function (): Promise<Figure[]> {
  const figures: Figure[] = []
  for (const [name, line] of Object.entries(FLOODS)) figures.push(await flood(name, line))
  return figures
}

/** Writes in every turn of the event loop, far faster than any disk takes it. */
async function flood(name: string, line: string): Promise<Figure> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const log = createRecordingLog(folder)
  const delays = monitorEventLoopDelay({ resolution: 1 })
  let count = 0

  delays.enable()
  for (const end = performance.now() + DURATION_MS; performance.now() < end; count += LINES_PER_TURN) {
    for (let index = 0; index < LINES_PER_TURN; index++) log.write('warning', line)
    // Gives the event loop a turn. Without it the loop would block for all three seconds, and the
    // stall would be the bench's own.
    await nextTurn()
  }
  // Still measured: a stall while the rest is written counts too.
  await log.flush()
  delays.disable()
  await removeFolder(folder)

  // The histogram is in nanoseconds, hence the division by 1e6.
  return {
    name: `longest stall of the event loop under a log of ${name}`,
    value: delays.max / 1e6,
    unit: 'ms',
    atMost: 50,
    detail: `${count.toLocaleString('en')} lines offered`,
  }
}
