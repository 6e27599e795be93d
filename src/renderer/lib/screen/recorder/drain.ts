/** At Stop, waits for the slices that are still on their way to the main process. */

import { delay } from '@shared/time/delay'
import { MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'

const CHUNK_DRAIN_TICK_MS: Milliseconds = 25
const CHUNK_DRAIN_FLOOR_MS: Milliseconds = 5 * SECOND
/** On a busy computer the encoder still has seconds of pictures to work on, and only then gives the last slice away. */
const RECORDER_STOP_MS: Milliseconds = 20 * SECOND
export const CHUNK_DRAIN_HARD_CEILING_MS: Milliseconds = MINUTE
const CHUNK_DRAIN_PER_CHUNK_MS: Milliseconds = 100
const CHUNK_DRAIN_PER_MB_MS: Milliseconds = 250

const MEGABYTE = 1024 * 1024

/** Of one file. */
export interface ChunkBacklog {
  pendingChunks: number
  pendingBytes: number
  /** Before that, an empty backlog says nothing: a recorder gives its last slice away only as it stops. */
  hasStopped: boolean
}

interface ChunkDrainResult {
  reason: 'drained' | 'stalled' | 'ceiling'
  elapsedMs: Milliseconds
  pendingChunks: number
}

interface Timing {
  now(): Milliseconds
  sleep(ms: Milliseconds): Promise<void>
}

function isChunkDrainComplete(files: readonly ChunkBacklog[]): boolean {
  return files.every(({ pendingChunks, hasStopped }) => hasStopped && pendingChunks === 0)
}

function resolveChunkDrainBudgetMs(files: readonly ChunkBacklog[]): Milliseconds {
  const { chunks, bytes } = sumUp(files)
  const budget = Math.round(chunks * CHUNK_DRAIN_PER_CHUNK_MS + (bytes / MEGABYTE) * CHUNK_DRAIN_PER_MB_MS)
  const floor = files.every(({ hasStopped }) => hasStopped) ? CHUNK_DRAIN_FLOOR_MS : RECORDER_STOP_MS
  return Math.min(CHUNK_DRAIN_HARD_CEILING_MS, Math.max(floor, budget))
}

/** Gives up on a backlog that does not move, and on any backlog at the ceiling. */
export async function drainChunks(
  files: readonly ChunkBacklog[],
  { now, sleep }: Timing = { now: () => performance.now(), sleep: delay },
): Promise<ChunkDrainResult> {
  const startedAt = now()
  let { chunks, bytes } = sumUp(files)
  let deadline = startedAt + resolveChunkDrainBudgetMs(files)
  const end = (reason: ChunkDrainResult['reason']) => ({ reason, elapsedMs: now() - startedAt, pendingChunks: chunks })

  while (!isChunkDrainComplete(files)) {
    if (now() - startedAt >= CHUNK_DRAIN_HARD_CEILING_MS) return end('ceiling')
    if (now() >= deadline) return end('stalled')
    await sleep(CHUNK_DRAIN_TICK_MS)
    const left = sumUp(files)
    const hasMoved = left.chunks !== chunks || left.bytes !== bytes
    ;({ chunks, bytes } = left)
    if (hasMoved) deadline = Math.max(deadline, now() + resolveChunkDrainBudgetMs(files))
  }
  return end('drained')
}

function sumUp(files: readonly ChunkBacklog[]) {
  return {
    chunks: files.reduce((sum, { pendingChunks }) => sum + pendingChunks, 0),
    bytes: files.reduce((sum, { pendingBytes }) => sum + pendingBytes, 0),
  }
}
