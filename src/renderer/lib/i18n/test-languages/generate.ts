import { type MessageNode, parseMessage } from '@shared/messages/parse'
import type { TestLanguage } from './switch'

/** One Arabic letter for each of a to z. */
const ARABIC_LETTERS = 'ابكديفغهىجقلمنوطضرستعظوخيز'
const UMLAUTS: Record<string, string> = { a: 'ä', o: 'ö', u: 'ü' }
const GERMAN_ENDINGS = ['e', 'en', 'ung', 'keit', 'ungen', 'schaft']

const WORD_TRANSFORMS: Record<TestLanguage, (word: string) => string> = {
  ar: (word) => [...word.toLowerCase()].map((letter) => ARABIC_LETTERS[letter.charCodeAt(0) - 97]).join(''),
  // At least a third longer, and still readable to whoever tests with it.
  de: (word) =>
    word.replace(/[aou]/, (vowel) => UMLAUTS[vowel] ?? vowel) +
    (GERMAN_ENDINGS.find((ending) => ending.length >= word.length * 0.4) ?? 'schaftlich'),
}

/** Pseudo-localises a message: every word changes; arguments, plurals and selects stay as they are. */
export function generateMessage(language: TestLanguage, english: string): string {
  return write(parseMessage(english), (text) => text.replace(/[a-z]+/gi, WORD_TRANSFORMS[language]))
}

function write(nodes: MessageNode[], transform: (text: string) => string): string {
  return nodes
    .map((node) => {
      if (node.kind === 'text') return transform(node.text)
      if (node.kind === 'pound') return '#'
      if (node.kind === 'argument') return node.format === 'number' ? `{${node.name}, number}` : `{${node.name}}`
      const cases = [...node.cases].map(([selector, body]) => `${selector} {${write(body, transform)}}`)
      return `{${node.name}, ${node.kind}, ${cases.join(' ')}}`
    })
    .join('')
}
