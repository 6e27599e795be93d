import { type LogLevel, setLogWriter, writeLog } from '@node/log'
import { createLogFile, type LogFile } from './log-file'
import { withSourcePositions } from './source-positions'

const MAX_BYTES = 5 * 1024 * 1024
/** Room for a stack trace and its cause. */
const MAX_LINE_LENGTH = 4000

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
