/*
 * Turns a message and its values into the text for one locale. The message is parsed into nodes
 * once and kept, then the nodes are rendered recursively: a plural or select picks one of its
 * cases and renders that case's nodes in turn. The context stays the same throughout, while the
 * count travels separately, because each plural sets it anew for the `#` signs inside it.
 */
import { directionOf, safeLocale } from './locale'
import { type MessageNode, parseMessage } from './parse'

export type MessageValues = Record<string, string | number | null | undefined>

interface RenderContext {
  values: MessageValues
  locale: string
  pluralLocale: string
}

// Lists render the same few messages thousands of times, and making an Intl formatter is slow.
const nodesOf = memoized(parseOrKeep)
const numberFormatOf = memoized((locale) => new Intl.NumberFormat(safeLocale(locale)))
const pluralRulesOf = memoized((locale) => new Intl.PluralRules(safeLocale(locale)))

/** Never throws: a malformed message reads as it is written, a missing value as `{name}`. */
export function formatMessage(
  message: string,
  values: MessageValues = {},
  locale = 'en',
  pluralLocale = locale,
): string {
  return render(nodesOf(message), { values, locale, pluralLocale }, 0)
}

export function formatNumber(value: number, locale: string): string {
  return numberFormatOf(locale).format(value)
}

/** Keeps a Latin name or title from turning a right-to-left sentence around it inside out. */
export function isolateFor(locale: string, text: string): string {
  const [language = ''] = locale.split('-')
  return directionOf(language) === 'rtl' ? `\u2068${text}\u2069` : text
}

function render(nodes: MessageNode[], context: RenderContext, count: number): string {
  return nodes.map((node) => renderNode(node, context, count)).join('')
}

function renderNode(node: MessageNode, context: RenderContext, count: number): string {
  const { values, locale, pluralLocale } = context
  if (node.kind === 'text') return node.text
  if (node.kind === 'pound') return formatNumber(count, locale)

  // Own properties only, so a placeholder named `constructor` counts as missing instead of finding
  // the inherited function.
  const value = Object.hasOwn(values, node.name) ? values[node.name] : undefined
  if (node.kind === 'argument') {
    if (value === undefined || value === null) return `{${node.name}}`
    const isNumber = typeof value === 'number' || node.format === 'number'
    return isNumber ? formatNumber(Number(value), locale) : isolateFor(locale, value)
  }

  const other = node.cases.get('other') ?? []
  if (node.kind === 'select') return render(node.cases.get(String(value ?? 'other')) ?? other, context, count)

  // A missing value counts as 0 here, whereas a plain argument would show its name.
  const amount = Number(value ?? 0)
  // An exact case beats a category: in English, 1 tries `=1`, then `one`, then `other`.
  const body = node.cases.get(`=${amount}`) ?? node.cases.get(pluralRulesOf(pluralLocale).select(amount)) ?? other
  return render(body, context, amount)
}

function parseOrKeep(message: string): MessageNode[] {
  try {
    return parseMessage(message)
  } catch {
    return [{ kind: 'text', text: message }]
  }
}

function memoized<Value>(make: (key: string) => Value): (key: string) => Value {
  const made = new Map<string, Value>()
  return (key) => {
    // Entries are never dropped, so the keys should come from a limited set, as messages and
    // locales do.
    const value = made.get(key) ?? make(key)
    made.set(key, value)
    return value
  }
}
