/*
 * Forwards what a page logs, and the exceptions it does not catch, as single lines of text with a
 * level. The same formatter also words the exceptions of evaluated expressions.
 */
import type { DevToolsSession } from '@node/browser/devtools'
import type { ExceptionDetails, RemoteObject } from '@node/browser/protocol'
import type { PageEvents } from '../api'

type Level = PageEvents['console'][0]

const LEVELS: Partial<Record<string, Level>> = { debug: 'debug', warning: 'warning', error: 'error', assert: 'error' }

export function followConsole(session: DevToolsSession, onLine: (level: Level, text: string) => void): void {
  const report = (level: Level, text: string) => {
    // The page would otherwise keep every logged object alive for us.
    session.post('Runtime.releaseObjectGroup', { objectGroup: 'console' })
    onLine(level, text)
  }
  // Types without an entry, such as log, become info.
  session.on('Runtime.consoleAPICalled', ({ type, args }) => report(LEVELS[type] ?? 'info', args.map(toText).join(' ')))
  session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => {
    report('error', `Uncaught ${describeException(exceptionDetails)}`)
  })
}

export function describeException({ exception, text }: ExceptionDetails): string {
  return exception ? toText(exception) : text
}

function toText({ subtype, value, description, preview }: RemoteObject): string {
  // An array reads like [1, 2] and a plain object like {a: 1}. Other subtypes, such as errors,
  // fall through to their description, and strings, which have none, to their value.
  if (preview && subtype === 'array') return `[${preview.properties.map((item) => item.value).join(', ')}]`
  if (preview && !subtype) return `{${preview.properties.map((field) => `${field.name}: ${field.value}`).join(', ')}}`
  return description ?? String(value)
}
