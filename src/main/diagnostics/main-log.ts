import { readFileSync } from 'node:fs'
import { SourceMap } from 'node:module'
import { fileURLToPath } from 'node:url'
import { type LogLevel, setLogWriter, writeLog } from '@node/log'
import { createLogFile, type LogFile } from './log-file'

const MAX_BYTES = 5 * 1024 * 1024
/** Room for a stack trace and its cause. */
const MAX_LINE_LENGTH = 4000

const BUNDLE_POSITION = /(file:\/\/\S{1,1000}?\.js):(\d+):(\d+)/g

const maps = new Map<string, SourceMap | null>()

/** Takes every log line of this process from its creation on, and holds the lines until `open` names their folder. */
export class MainLog {
  readonly #early: [level: LogLevel, text: string][] = []
  readonly #restoreConsole = captureConsole()
  #file: LogFile | null = null

  constructor() {
    setLogWriter((level, text) => this.#write(level, withSourcePositions(text)))
  }

  /** Returns the path of the file. */
  open(userDataDir: string): string {
    this.#file = createLogFile(userDataDir, { name: 'main', maxBytes: MAX_BYTES, maxLineLength: MAX_LINE_LENGTH })
    for (const [level, text] of this.#early.splice(0)) this.#write(level, text)
    return this.#file.path
  }

  /** Resolves when every line is on disk. Later lines go to the console. */
  async stop(): Promise<void> {
    await this.#file?.flush()
    setLogWriter(null)
    this.#restoreConsole()
    await this.#file?.flush()
  }

  #write(level: LogLevel, text: string): void {
    if (this.#file) this.#file.write(level, text)
    else this.#early.push([level, text])
  }
}

/** The shell, `shared`, libraries and Node.js itself know no logger of ours and report on the console. */
function captureConsole(): () => void {
  const { warn, error } = console
  const forward =
    (level: LogLevel) =>
    (line: unknown, ...details: unknown[]) =>
      typeof line === 'string' ? writeLog(level, line, ...details) : writeLog(level, '[Console]', line, ...details)
  Object.assign(console, { warn: forward('warning'), error: forward('error') })
  return () => void Object.assign(console, { warn, error })
}

/**
 * Replaces the bundle positions in a stack trace with source positions. A map is read when a trace first names its
 * bundle: Node's own `--enable-source-maps` would read all of them at every start.
 */
function withSourcePositions(text: string): string {
  return text.replace(BUNDLE_POSITION, (position, bundleUrl: string, line: string, column: string) => {
    const entry = getSourceMap(bundleUrl)?.findEntry(Number(line) - 1, Number(column) - 1)
    if (!entry || !('originalSource' in entry)) return position
    return `${entry.originalSource}:${entry.originalLine + 1}:${entry.originalColumn + 1}`
  })
}

function getSourceMap(bundleUrl: string): SourceMap | null {
  if (!maps.has(bundleUrl)) maps.set(bundleUrl, readSourceMap(bundleUrl))
  return maps.get(bundleUrl) ?? null
}

function readSourceMap(bundleUrl: string): SourceMap | null {
  try {
    return new SourceMap(JSON.parse(readFileSync(`${fileURLToPath(bundleUrl)}.map`, 'utf8')))
  } catch {
    return null
  }
}
