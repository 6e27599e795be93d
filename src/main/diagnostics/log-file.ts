/** A redacted log in the `logs` folder. When it is full it is rolled, and one rolled file is kept. */
import { appendFile, mkdir, rename, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { OWNER_ONLY_FILE, OWNER_ONLY_FOLDER } from '@main/files/whole-file'
import { printError } from '@main/terminal'
import type { LogLevel } from '@node/log'
import { errorMessage } from '@shared/errors'
import { redactSecrets } from './redact'

/** Beyond this many waiting lines new ones are only counted: a flood must not fill the memory. */
const MAX_WAITING_LINES = 10_000
/** Redacting is the costly step; this many lines take a few milliseconds at worst. */
const LINES_PER_APPEND = 25

interface LogFileOptions {
  name: string
  maxBytes: number
  maxLineLength: number
}

export interface LogFile {
  readonly path: string
  /** Queues one line. Never blocks or throws. */
  write(level: LogLevel, message: string): void
  /** Settles when every line queued so far is on disk. */
  flush(): Promise<void>
}

interface Entry {
  time: number
  level: LogLevel
  message: string
}

export function createLogFile(userDataDir: string, { name, maxBytes, maxLineLength }: LogFileOptions): LogFile {
  const folder = join(userDataDir, 'logs')
  const path = join(folder, `${name}.log`)
  let waiting: Entry[] = []
  let droppedCount = 0
  let hasWarned = false
  let appends: Promise<unknown> = mkdir(folder, { recursive: true, mode: OWNER_ONLY_FOLDER }).catch(() => {})

  function write(level: LogLevel, message: string): void {
    if (waiting.length >= MAX_WAITING_LINES) {
      droppedCount++
      return
    }
    waiting.push({ time: Date.now(), level, message: message.slice(0, 2 * maxLineLength) })
    if (waiting.length === 1) appends = appends.then(appendWaiting).catch(warnOnce)
  }

  async function appendWaiting(): Promise<void> {
    const entries = waiting
    waiting = []
    if (droppedCount > 0) {
      entries.push({
        time: Date.now(),
        level: 'warning',
        message: `[${name}-log] ${droppedCount} lines were dropped`,
      })
      droppedCount = 0
    }
    for (let start = 0; start < entries.length; start += LINES_PER_APPEND) {
      await append(entries.slice(start, start + LINES_PER_APPEND).map((entry) => formatLine(entry, maxLineLength)))
    }
  }

  async function append(lines: string[]): Promise<void> {
    const text = lines.join('')
    const size = (await stat(path).catch(() => null))?.size ?? 0
    if (size + Buffer.byteLength(text) > maxBytes) await rename(path, join(folder, `${name}.1.log`)).catch(() => {})
    await appendFile(path, text, { mode: OWNER_ONLY_FILE })
  }

  function warnOnce(error: unknown): void {
    if (!hasWarned) printError(`[${name}-log] could not write the ${name} log: ${errorMessage(error)}`)
    hasWarned = true
  }

  return { path, write, flush: async () => void (await appends) }
}

function formatLine({ time, level, message }: Entry, maxLength: number): string {
  const text = redactSecrets(message)
    .slice(0, maxLength)
    .replace(/[\r\n]+/g, ' ⏎ ')
  return `${new Date(time).toISOString()} ${level} ${text}\n`
}
