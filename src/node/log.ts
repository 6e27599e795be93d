/** The log of this process. It goes to the console until a writer is set. */
import { format } from 'node:util'

export type LogLevel = 'debug' | 'info' | 'warning' | 'error'

/** Details are printed as `console` prints them; an error comes with its stack. Never log what somebody said or wrote. */
export interface Logger {
  info(message: string, ...details: unknown[]): void
  warn(message: string, ...details: unknown[]): void
  error(message: string, ...details: unknown[]): void
}

type LogWriter = (level: LogLevel, text: string) => void

const CONSOLE_METHODS = { debug: 'log', info: 'log', warning: 'warn', error: 'error' } as const

let writer: LogWriter | null = null

/** Every line of the returned logger starts with `[tag]`. */
export function createLogger(tag: string): Logger {
  return {
    info: (message, ...details) => writeLog('info', `[${tag}] ${message}`, ...details),
    warn: (message, ...details) => writeLog('warning', `[${tag}] ${message}`, ...details),
    error: (message, ...details) => writeLog('error', `[${tag}] ${message}`, ...details),
  }
}

/** For a line that has its tag already. */
export function writeLog(level: LogLevel, line: string, ...details: unknown[]): void {
  if (writer) writer(level, format('%s', line, ...details))
  // biome-ignore lint/suspicious/noConsole: tests, workers and the cloud service have no log file
  else console[CONSOLE_METHODS[level]](line, ...details)
}

/** With null, lines go to the console. */
export function setLogWriter(next: LogWriter | null): void {
  writer = next
}
