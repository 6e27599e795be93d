import { readdirSync, readFileSync } from 'node:fs'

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

export function childrenOf(pid: number | undefined): number[] {
  return readdirSync(`/proc/${pid}/task`)
    .flatMap((thread) => readFileSync(`/proc/${pid}/task/${thread}/children`, 'utf8').split(' '))
    .filter(Boolean)
    .map(Number)
}
