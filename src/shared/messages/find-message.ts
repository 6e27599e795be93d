interface FoundMessage<Key extends string> {
  key: Key
  values: Record<string, string>
}

const patternsOf = new WeakMap<Record<string, string>, [key: string, pattern: RegExp][]>()

/** Which of the messages a finished English text was made of, so that it can be shown in another language. */
export function findMessage<Key extends string>(text: string, messages: Record<Key, string>): FoundMessage<Key> | null {
  const patterns =
    patternsOf.get(messages) ?? Object.entries<string>(messages).map(([key, message]) => [key, patternOf(message)])
  patternsOf.set(messages, patterns)
  for (const [key, pattern] of patterns) {
    const match = pattern.exec(text)
    if (match) return { key: key as Key, values: { ...match.groups } }
  }
  return null
}

function patternOf(message: string): RegExp {
  const literal = message.replace(/[.*+?()|[\]\\]/g, '\\$&')
  return new RegExp(`^${literal.replace(/\{(\w+)\}/g, '(?<$1>.+)')}$`, 's')
}
