import type { MarkedToken, Token } from 'marked'
import { decodeEntities } from '../../text/entities'
import type { NotesMark, NotesNode } from '../document'
import { isOwnPicture } from '../pictures'
import type { RestorePictures } from './lexer'

const MARK_OF_TOKEN = { strong: 'bold', em: 'italic', del: 'strike' } as const

/** Other schemes can start programs. */
export function isSafeLink(address: string): boolean {
  return /^(?:https?:\/\/|mailto:)/i.test(address)
}

/** Text, line breaks and pictures. */
export function readInline(tokens: Token[], restore: RestorePictures): NotesNode[] {
  const readAll = (inner: Token[], marks: NotesMark[]) => inner.flatMap((token) => read(token as MarkedToken, marks))

  function read(token: MarkedToken, marks: NotesMark[]): NotesNode[] {
    const text = (words: string, all = marks): NotesNode[] => [{ type: 'text', text: restore(words), marks: all }]
    // A mark replaces an outer one of its type, so no text has the same type twice.
    const adding = (mark: NotesMark) => [...marks.filter(({ type }) => type !== mark.type), mark]
    const linkTo = (href: string) => adding({ type: 'link', attrs: { href } })
    switch (token.type) {
      case 'text':
        return text(decodeEntities(token.text))
      case 'escape':
        // Not decoded: `\&amp;` arrives as the escape `&` and the text `amp;`, which stay those
        // words when joined.
        return text(token.text)
      case 'codespan':
        // In the editor, code carries no other mark.
        return text(token.text, [{ type: 'code' }])
      case 'br':
      // The tokenizer lets no inline tag but `<br>` through.
      case 'html':
        return [{ type: 'hardBreak' }]
      case 'strong':
      case 'em':
      case 'del':
        return readAll(token.tokens, adding({ type: MARK_OF_TOKEN[token.type] }))
      case 'link':
        if (!isSafeLink(token.href)) return text(token.raw)
        return token.autolink ? text(token.text, linkTo(token.href)) : readAll(token.tokens, linkTo(token.href))
      case 'image':
        if (isOwnPicture(token.href)) {
          return [{ type: 'image', attrs: { src: restore(token.href), alt: token.text, title: token.title } }]
        }
        // A picture from elsewhere becomes a link, named by its alternative text or else its
        // address.
        return isSafeLink(token.href) ? text(token.text || token.href, linkTo(token.href)) : text(token.raw)
      // The block reader takes the tick from the list item.
      case 'checkbox':
        return []
      default:
        return text(token.raw)
    }
  }

  return joinTexts(readAll(tokens, []))
}

/** Names a set of marks, whatever their order. */
export function marksKey({ marks = [] }: NotesNode): string {
  return marks
    .map(({ type, attrs }) => type + (attrs?.href ?? ''))
    .sort()
    .join()
}

/** Neighbours with the same marks become one node, and empty texts go. */
export function joinTexts(nodes: NotesNode[]): NotesNode[] {
  const joined: NotesNode[] = []
  for (const node of nodes) {
    const last = joined.at(-1)
    if (node.type === 'text' && !node.text) continue
    // Line breaks have no text, so two in a row stay two.
    if (last?.text && node.text && marksKey(last) === marksKey(node)) {
      joined[joined.length - 1] = { ...last, text: last.text + node.text }
    } else joined.push(node)
  }
  return joined
}

/** Without the spaces and line breaks at both ends, which Markdown does not keep. */
export function trimInline(nodes: NotesNode[]): NotesNode[] {
  const hasWords = ({ text }: NotesNode) => Boolean(text?.trim())
  // Without any words both searches give -1, and `slice(-1, 0)` is empty.
  const kept = nodes.slice(nodes.findIndex(hasWords), nodes.findLastIndex(hasWords) + 1)
  return kept.map((node, index) => {
    const text = index === 0 ? node.text?.trimStart() : node.text
    return { ...node, text: index === kept.length - 1 ? text?.trimEnd() : text }
  })
}
