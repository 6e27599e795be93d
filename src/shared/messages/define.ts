/** The English messages of one area. In the other languages' catalogues each has the id `namespace.key`. */
export interface Words<Key extends string = string> {
  namespace: string
  messages: Record<Key, string>
}

export type MessageKey<Area extends Words> = keyof Area['messages'] & string

/**
 * Declares an area's English messages, in its `words.ts`. Pages pass the result to `useT` or `getT`, so the messages are
 * bundled with the code that shows them. Several areas may share a namespace; to reuse the messages of an earlier one,
 * spread its `messages`.
 */
export function defineWords<Key extends string>(namespace: string, messages: Record<Key, string>): Words<Key> {
  return { namespace, messages }
}
