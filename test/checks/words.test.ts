import { type MessageNode, parseMessage } from '@renderer/lib/i18n/messages/parse'
import { generateCatalogue } from '@renderer/lib/i18n/test-languages/generate'
import { english } from '@renderer/words'
import { expect, test } from 'vitest'

type WordFiles = Record<string, Record<string, Record<string, string>>>

const NAMESPACE_FILES = import.meta.glob(['../../src/renderer/words/*.ts', '!**/index.ts'], {
  eager: true,
}) as WordFiles
const DESKTOP_FILES = import.meta.glob(['../../src/renderer/words/desktop/*.ts', '!**/index.ts'], {
  eager: true,
}) as WordFiles

const MESSAGES = Object.entries(english).flatMap(([namespace, words]) =>
  Object.entries<string>(words).map(([key, message]) => [`${namespace}.${key}`, message] as const),
)

test('every English message parses', () => {
  for (const [key, message] of MESSAGES) expect.soft(() => parseMessage(message), key).not.toThrow()
})

test('every word file is joined in, and no two define the same key', () => {
  const fileOfKey = new Map<string, string>()
  for (const [file, exports] of Object.entries(DESKTOP_FILES)) {
    for (const key of Object.values(exports).flatMap(Object.keys)) {
      expect.soft(fileOfKey.get(key), `${key} of ${file}`).toBeUndefined()
      fileOfKey.set(key, file)
    }
  }
  expect([...fileOfKey.keys()].sort()).toEqual(Object.keys(english.desktop).sort())
  expect(Object.keys(english)).toEqual(expect.arrayContaining(Object.values(NAMESPACE_FILES).flatMap(Object.keys)))
})

test.each(['ar', 'de'] as const)('the test language %s changes the words and keeps the syntax', (language) => {
  const catalogue = generateCatalogue(language, Object.fromEntries(MESSAGES))
  for (const [key, message] of MESSAGES) {
    expect.soft(syntaxOf(parseMessage(catalogue[key] ?? '')), key).toEqual(syntaxOf(parseMessage(message)))
  }
  expect(catalogue['common.cancel']).toMatch(language === 'ar' ? /^\p{Script=Arabic}+$/u : /^.{8,}$/)
})

function syntaxOf(nodes: MessageNode[]): unknown[] {
  return nodes.map((node) => {
    if ('cases' in node)
      return { ...node, cases: [...node.cases].map(([selector, body]) => [selector, syntaxOf(body)]) }
    return node.kind === 'text' ? 'text' : node
  })
}
