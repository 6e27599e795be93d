/** The messages are written in a subset of the ICU syntax, which the web application shares: it must not grow. */
export type MessageNode =
  | { kind: 'text'; text: string }
  | { kind: 'pound' }
  | { kind: 'argument'; name: string; format: 'none' | 'number' }
  | { kind: 'plural' | 'select'; name: string; cases: Map<string, MessageNode[]> }

export class IcuSyntaxError extends Error {
  override name = 'IcuSyntaxError'
}

export function parseMessage(message: string): MessageNode[] {
  return new MessageParser(message).readNodes('top')
}

/**
 * The sticky flag makes each pattern match exactly at `lastIndex` or not at all. All four also
 * accept an empty match, so reading nothing is a normal result and not a failure.
 */
const SPACE = /\s*/y
const WORD = /[^\s,{}]*/y
const TEXT = /[^{}]*/y
const PLURAL_TEXT = /[^{}#]*/y

class MessageParser {
  #position = 0

  constructor(private readonly message: string) {}

  /**
   * The top level ends with the message, while a case's body ends at its `}`, which is consumed
   * here. Only directly inside a plural is `#` a count; elsewhere `TEXT` swallows it as an
   * ordinary character.
   */
  readNodes(within: 'top' | 'plural' | 'select'): MessageNode[] {
    const nodes: MessageNode[] = []
    while (true) {
      const text = this.#read(within === 'plural' ? PLURAL_TEXT : TEXT)
      if (text) nodes.push({ kind: 'text', text })

      if (this.#take('#')) nodes.push({ kind: 'pound' })
      else if (this.#take('{')) nodes.push(this.#readArgument())
      else break
    }
    if (within === 'top' && !this.#isAtEnd()) throw new IcuSyntaxError(`Unexpected "}" at ${this.#position}`)
    if (within !== 'top' && !this.#take('}')) throw new IcuSyntaxError('Missing "}"')
    return nodes
  }

  /**
   * The opening `{` has already been taken. In `{n, plural, one {# day} other {# days}}`, `n` is
   * the name, `plural` the type, and the rest goes to `#readCases`.
   */
  #readArgument(): MessageNode {
    const name = this.#readWord()
    if (this.#take('}')) return { kind: 'argument', name, format: 'none' }
    if (!this.#take(',')) throw new IcuSyntaxError(`Expected "," or "}" after ${name}`)

    const type = this.#readWord()
    if (type === 'number') {
      if (!this.#take('}')) throw new IcuSyntaxError(`Unsupported number style for ${name}`)
      return { kind: 'argument', name, format: 'number' }
    }
    if (type !== 'plural' && type !== 'select') throw new IcuSyntaxError(`Unsupported argument type "${type}"`)
    if (!this.#take(',')) throw new IcuSyntaxError(`Expected "," after ${type}`)
    return { kind: type, name, cases: this.#readCases(type, name) }
  }

  #readCases(type: 'plural' | 'select', name: string): Map<string, MessageNode[]> {
    const cases = new Map<string, MessageNode[]>()
    this.#read(SPACE)
    while (!this.#take('}')) {
      if (this.#isAtEnd()) throw new IcuSyntaxError(`Unclosed ${type} for ${name}`)
      const selector = this.#readWord()
      if (!this.#take('{')) throw new IcuSyntaxError(`Expected "{" after "${selector}"`)
      // Each body is read recursively, so cases can hold further arguments. A repeated selector
      // replaces the earlier one.
      cases.set(selector, this.readNodes(type))
      this.#read(SPACE)
    }
    // The renderer falls back on `other` when no case fits, so a message without it is refused.
    if (!cases.has('other')) throw new IcuSyntaxError(`${type} for ${name} needs an "other" case`)
    return cases
  }

  #readWord(): string {
    this.#read(SPACE)
    const word = this.#read(WORD)
    this.#read(SPACE)
    return word
  }

  #read(pattern: RegExp): string {
    // The patterns are shared by all parsers and remember where they stopped, so the position has
    // to be set before each match.
    pattern.lastIndex = this.#position
    const text = pattern.exec(this.message)?.[0] ?? ''
    this.#position += text.length
    return text
  }

  #take(character: string): boolean {
    if (this.message[this.#position] !== character) return false
    this.#position += 1
    return true
  }

  #isAtEnd(): boolean {
    return this.#position >= this.message.length
  }
}
