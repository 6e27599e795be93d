import { readFileSync } from 'node:fs'
import { childrenOf } from '@test/fixtures/child-processes'

/** Megabytes of a process. Of the pages that several share it has its part (Linux's PSS). */
export function memoryOf(pid: number | undefined): number {
  return Number(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8').match(/^Pss:\s+(\d+)/m)?.[1] ?? 0) / 1024
}

/** With all its descendants. */
export function memoryOfTree(pid: number | undefined): number {
  try {
    return childrenOf(pid).reduce((sum, child) => sum + memoryOfTree(child), memoryOf(pid))
  } catch {
    // It has ended meanwhile.
    return 0
  }
}
