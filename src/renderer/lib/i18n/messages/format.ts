import { directionOf, safeLocale } from '../languages'
import { type MessageNode, parseMessage } from './parse'

export type MessageValues = Record<string, string | number | null | undefined>

// Lists render the same few messages thousands of times, and making an Intl formatter is slow.
const nodesOf = remembered(parseOrKeep)
const numberFormatOf = remembered((locale) => new Intl.NumberFormat(safeLocale(locale)))
const pluralRulesOf = remembered((locale) => new Intl.PluralRules(safeLocale(locale)))

/** Never throws: a malformed message reads as it is written, a missing value as `{name}`. */
export function formatMessage(message: string, values: MessageValues = {}, locale = 'en'): string {
  return render(nodesOf(message), values, locale, 0)
}

export function formatNumber(value: number, locale: string): string {
  return numberFormatOf(locale).format(value)
}

/** Keeps a Latin name or title from turning a right-to-left sentence around it inside out. */
export function isolateFor(locale: string, text: string): string {
  const [language = ''] = locale.split('-')
  return directionOf(language) === 'rtl' ? `\u2068${text}\u2069` : text
}

function render(nodes: MessageNode[], values: MessageValues, locale: string, count: number): string {
  return nodes.map((node) => renderNode(node, values, locale, count)).join('')
}

function renderNode(node: MessageNode, values: MessageValues, locale: string, count: number): string {
  if (node.kind === 'text') return node.text
  if (node.kind === 'pound') return formatNumber(count, locale)

  const value = Object.hasOwn(values, node.name) ? values[node.name] : undefined
  if (node.kind === 'argument') {
    if (value === undefined || value === null) return `{${node.name}}`
    const isNumber = typeof value === 'number' || node.format === 'number'
    return isNumber ? formatNumber(Number(value), locale) : isolateFor(locale, value)
  }

  const other = node.cases.get('other') ?? []
  if (node.kind === 'select') return render(node.cases.get(String(value ?? 'other')) ?? other, values, locale, count)

  const amount = Number(value ?? 0)
  const body = node.cases.get(`=${amount}`) ?? node.cases.get(pluralRulesOf(locale).select(amount)) ?? other
  return render(body, values, locale, amount)
}

function parseOrKeep(message: string): MessageNode[] {
  try {
    return parseMessage(message)
  } catch {
    return [{ kind: 'text', text: message }]
  }
}

function remembered<Value>(make: (key: string) => Value): (key: string) => Value {
  const made = new Map<string, Value>()
  return (key) => {
    const value = made.get(key) ?? make(key)
    made.set(key, value)
    return value
  }
}
