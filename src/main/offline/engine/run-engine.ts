/** Runs engine programs, and keeps a record of them from which the next start can tell what a crash left running. */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'
import type { ProgramResult, RunOptions } from '@node/processes/run'
import { runWhisper } from '@node/speech/run-whisper'
import { listFolder } from './paths'

const log = createLogger('whisper-engine')

/** `runWhisper` with a record. */
export async function runEngineProgram(path: string, args: string[], options: RunOptions): Promise<ProgramResult> {
  let startedPid: number | undefined
  const onStart = (pid: number) => {
    startedPid = pid
    recordEngineChild(pid)
    options.onStart?.(pid)
  }
  try {
    return await runWhisper(path, args, { ...options, onStart })
  } finally {
    if (startedPid) forgetEngineChild(startedPid)
  }
}

export function listRecordedEngineChildren(): number[] {
  return listFolder(getRecordsDir()).map(Number).filter(Number.isInteger)
}

export function forgetEngineChild(pid: number): void {
  changeRecords((folder) => rmSync(join(folder, String(pid)), { force: true }))
}

function recordEngineChild(pid: number): void {
  changeRecords((folder) => {
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, String(pid)), '')
  })
}

/** A record that can't be kept is no reason to fail a transcription. */
function changeRecords(change: (folder: string) => void): void {
  try {
    change(getRecordsDir())
  } catch (error) {
    log.warn('the record of running engines could not be changed:', error)
  }
}

/** Holds one empty file for each running child, named by its process id. */
function getRecordsDir(): string {
  return join(getUserDataDir(), 'running-engines')
}
