import { readFileSync } from 'node:fs'
import { childrenOf } from '@test/fixtures/child-processes'

/** Megabytes of a process and all its descendants. Pages that several of them share count once (Linux's PSS). */
export function memoryOfTree(pid: number | undefined): number {
  try {
    const ownKilobytes = Number(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8').match(/^Pss:\s+(\d+)/m)?.[1] ?? 0)
    return childrenOf(pid).reduce((sum, child) => sum + memoryOfTree(child), ownKilobytes / 1024)
  } catch {
    // It has ended meanwhile.
    return 0
  }
}
