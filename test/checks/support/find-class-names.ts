import { isRecord } from '@shared/json'
import { parseAst } from 'vite'

type Node = Record<string, unknown>

/** `className`, `iconClassName`, `SIZE_CLASSES`, `dotClasses` …, but not a class of devices */
const NAME_OF_CLASSES = /(?<!device_?)class(name|es)?$/i

/** The fields through which an expression hands on its value. A condition or a compared text is not a class. */
const VALUE_FIELDS: Record<string, string[]> = {
  JSXExpressionContainer: ['expression'],
  ParenthesizedExpression: ['expression'],
  TSAsExpression: ['expression'],
  TSSatisfiesExpression: ['expression'],
  ConditionalExpression: ['consequent', 'alternate'],
  LogicalExpression: ['right'],
  ArrayExpression: ['elements'],
  ObjectExpression: ['properties'],
  Property: ['value'],
}

/**
 * The class names in a source file: every text given to `cn` or to something named after classes, and any other
 * text most of whose words are classes.
 */
export function findClassNames(file: string, source: string, isClass: (word: string) => boolean): string[] {
  const names = new Set<string>()

  function visit(node: unknown, holdsClasses: boolean): void {
    if (Array.isArray(node)) for (const child of node) visit(child, holdsClasses)
    if (!isRecord(node)) return

    if (node.type === 'Literal' && typeof node.value === 'string') {
      const words = node.value.split(/\s+/).filter(Boolean)
      const readsAsClasses = node.value.includes('-') && words.filter(isClass).length > words.length / 2
      if (holdsClasses || readsAsClasses) for (const word of words) names.add(word)
    }
    for (const [field, child] of Object.entries(node)) {
      const handsOn = holdsClasses && VALUE_FIELDS[String(node.type)]?.includes(field)
      visit(child, handsOn || startsClasses(node, field))
    }
  }

  visit(parseAst(source, { lang: file.endsWith('.tsx') ? 'tsx' : 'ts' }), false)
  return [...names]
}

function startsClasses(node: Node, field: string): boolean {
  if (field === 'arguments') return nameOf(node.callee) === 'cn'
  return (field === 'value' || field === 'init') && NAME_OF_CLASSES.test(nameOf(node.name ?? node.key ?? node.id))
}

function nameOf(node: unknown): string {
  return isRecord(node) && typeof node.name === 'string' ? node.name : ''
}
