/** Ends the engine programs that an earlier run left behind when it was killed. */
import { realpath } from 'node:fs/promises'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { getShell } from '@main/shell'
import { getEngineFolders, isInside } from './paths'
import { killPid, listProcesses, type ProcessRow, readProgramPath } from './processes'
import { forgetEngineChild, listRecordedEngineChildren } from './run-engine'

const ORPHAN_BINARY_PATTERNS = ['whisper-cli', 'whisper-server', 'llama-server']

export function isOrphanOfflineEngine(row: ProcessRow, ownPid: number, livePids?: Set<number>): boolean {
  if (row.pid === ownPid || !ORPHAN_BINARY_PATTERNS.some((name) => row.imageName.includes(name))) return false
  if (row.ppid === null || row.ppid === ownPid) return false
  return row.ppid <= 1 || !livePids?.has(row.ppid)
}

/** Never throws. People run these programs themselves too, so only those in our own folders are ever killed. */
export async function sweepOrphanOfflineEngines(): Promise<void> {
  const folders = (await Promise.all(getEngineFolders().map((folder) => realpath(folder).catch(() => [])))).flat()
  if (folders.length === 0) return

  const { platform } = getShell().app
  const recorded = listRecordedEngineChildren()
  const rows = await listProcesses(platform)
  const livePids = new Set(rows.map(({ pid }) => pid))
  // On a Linux desktop the user's service manager adopts an orphan, so a living parent says nothing about our own.
  const orphans = rows.filter((row) =>
    isOrphanOfflineEngine(row, process.pid, recorded.includes(row.pid) ? undefined : livePids),
  )

  for (const { pid, imageName } of orphans) {
    const program = await readProgramPath(pid, platform)
    if (!program || !folders.some((folder) => isInside(folder, program))) continue
    await killPid(pid, platform)
    addBreadcrumb({ category: 'whisper_engine', message: 'orphan_engine_killed', data: { pid, imageName } })
  }
  for (const pid of recorded) {
    if (!rows.some((row) => row.pid === pid && row.ppid === process.pid)) forgetEngineChild(pid)
  }
}
