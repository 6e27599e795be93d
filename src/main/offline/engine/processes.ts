/** The processes of this computer. Nothing here throws: what can't be read is empty. */
import { readlink } from 'node:fs/promises'
import { ANSWER_IN_UTF8 } from '@node/processes/powershell'
import { runProgram } from '@node/processes/run'
import type { Platform } from '@shared/launch-values'
import { SECOND } from '@shared/time/durations'

export interface ProcessRow {
  pid: number
  /** Null when unknown. */
  ppid: number | null
  /** In lower case. */
  imageName: string
}

const TIMEOUT_MS = 15 * SECOND
const KILL_GRACE_MS = SECOND

export function listProcesses(platform: Platform): Promise<ProcessRow[]> {
  return platform === 'win32' ? listProcessesWindows() : listProcessesPosix()
}

/** The file that a process was started from; empty when the system does not say. */
export async function readProgramPath(pid: number, platform: Platform): Promise<string> {
  if (platform === 'linux') return readlink(`/proc/${pid}/exe`).catch(() => '')
  if (platform === 'win32') return (await runPowerShell(`(Get-Process -Id ${pid}).Path`)).trim()
  return (await outputOf('ps', ['-p', String(pid), '-o', 'comm='])).trim()
}

export async function killPid(pid: number, platform: Platform): Promise<void> {
  if (platform === 'win32') await outputOf('taskkill', ['/F', '/T', '/PID', String(pid)])
  else if (sendSignal(pid, 'SIGTERM')) setTimeout(() => sendSignal(pid, 'SIGKILL'), KILL_GRACE_MS).unref()
}

export function parseTasklistOutput(output: string): ProcessRow[] {
  return [...output.matchAll(/^\s*"([^"]+)","([1-9]\d*)"/gm)].map(([, name = '', pid]) => ({
    pid: Number(pid),
    ppid: null,
    imageName: name.toLowerCase(),
  }))
}

export function parsePsOutput(output: string): ProcessRow[] {
  return output.split('\n').flatMap((line) => {
    const [pid = '', ppid = '', ...command] = line.trim().split(/\s+/)
    if (!/^[1-9]\d*$/.test(pid) || command.length === 0) return []
    return {
      pid: Number(pid),
      ppid: /^\d+$/.test(ppid) ? Number(ppid) : null,
      imageName: command.join(' ').toLowerCase(),
    }
  })
}

async function listProcessesPosix(): Promise<ProcessRow[]> {
  return parsePsOutput(await outputOf('ps', ['-eo', 'pid,ppid,comm']))
}

async function listProcessesWindows(): Promise<ProcessRow[]> {
  const [list, parents] = await Promise.all([outputOf('tasklist', ['/FO', 'CSV', '/NH']), fetchPpidsWindows()])
  return parseTasklistOutput(list).map((row) => ({ ...row, ppid: parents.get(row.pid) ?? null }))
}

async function fetchPpidsWindows(): Promise<Map<number, number>> {
  const output = await runPowerShell(
    "Get-CimInstance Win32_Process | ForEach-Object { '' + $_.ProcessId + [char]9 + $_.ParentProcessId }",
  )
  return new Map([...output.matchAll(/^(\d+)\t(\d+)/gm)].map(([, pid, ppid]) => [Number(pid), Number(ppid)]))
}

function runPowerShell(command: string): Promise<string> {
  return outputOf('powershell.exe', ['-NoProfile', '-Command', ANSWER_IN_UTF8 + command])
}

function outputOf(program: string, args: string[]): Promise<string> {
  return runProgram(program, args, { timeoutMs: TIMEOUT_MS }).then(
    ({ stdout }) => stdout,
    () => '',
  )
}

function sendSignal(pid: number, signal: NodeJS.Signals): boolean {
  try {
    return process.kill(pid, signal)
  } catch {
    return false
  }
}
