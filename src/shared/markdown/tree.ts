import { Lexer, type MarkedToken, type Token, type Tokens } from 'marked'
import { isOwnPicture } from '../notes/pictures'

/** What a text may become on screen or on the clipboard. There is no node for raw HTML or for a picture. */
export type MarkdownNode = string | MarkdownElement

export interface MarkdownElement {
  tag: Tag
  children: MarkdownNode[]
  /** Of a link: an address that is safe to open, and the route inside the application where there is one. */
  href?: string
  route?: string
  /** Of an ordered list. */
  start?: number
  /** Of a block of code. */
  language?: string
  /** Of a task's box. */
  checked?: boolean
  /** Of a table's cell. */
  align?: 'left' | 'center' | 'right'
}

const HEADINGS = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'] as const
type BlockTag = (typeof HEADINGS)[number] | 'p' | 'blockquote' | 'pre' | 'hr' | 'ul' | 'ol' | 'li'
type TableTag = 'table' | 'thead' | 'tbody' | 'tr' | 'th' | 'td'
type Tag = BlockTag | TableTag | 'a' | 'strong' | 'em' | 'del' | 'code' | 'br' | 'input'

interface MarkdownRules {
  /** Null for a link that must not be opened: its words stay. */
  linkTo(target: string): Pick<MarkdownElement, 'href' | 'route'> | null
  decodeEntities(text: string): string
}

/** Reads GitHub Flavored Markdown in which a single line break stays one. Never throws. */
export function readMarkdown(text: string, rules: MarkdownRules): MarkdownNode[] {
  try {
    return nodesOf(Lexer.lex(text, OPTIONS), rules, 0)
  } catch {
    // Thousands of nested quotes or lists overflow the lexer's stack.
    return [element('p', [text])]
  }
}

const OPTIONS = { gfm: true, breaks: true }

/** Deeper than any real text. Anything deeper is shown as it was written, so that drawing cannot overflow either. */
const MAX_DEPTH = 32

function nodesOf(tokens: Token[], rules: MarkdownRules, depth: number): MarkdownNode[] {
  if (depth > MAX_DEPTH) return tokens.map(({ raw }) => raw)
  return tokens.flatMap((token) => convert(token as MarkedToken, rules, (inner) => nodesOf(inner, rules, depth + 1)))
}

type Descend = (tokens: Token[]) => MarkdownNode[]

function convert(token: MarkedToken, rules: MarkdownRules, descend: Descend): MarkdownNode | MarkdownNode[] {
  const { linkTo, decodeEntities } = rules
  const link = (target: string, children: MarkdownNode[]) => {
    const address = linkTo(target)
    return address ? [{ ...element('a', children), ...address }] : children
  }
  switch (token.type) {
    case 'text':
      return token.tokens ? descend(token.tokens) : decodeEntities(token.text)
    case 'escape':
      return token.text
    case 'html':
      return rawHtml(token)
    case 'paragraph':
      return element('p', descend(token.tokens))
    case 'heading':
      return element(HEADINGS[token.depth - 1] ?? 'h6', descend(token.tokens))
    case 'blockquote':
    case 'strong':
    case 'em':
    case 'del':
      return element(token.type, descend(token.tokens))
    case 'br':
    case 'hr':
      return element(token.type, [])
    case 'codespan':
      return element('code', [token.text])
    case 'code':
      return element('pre', [{ ...element('code', [token.text]), language: token.lang?.split(/\s/)[0] }])
    case 'link':
      return token.autolink ? link(token.href, [token.text]) : link(decodeEntities(token.href), descend(token.tokens))
    case 'image': {
      // Loading a picture would send its address, and any words that a model put into it, to a stranger.
      const target = decodeEntities(token.href)
      if (isOwnPicture(target)) return decodeEntities(token.text)
      return link(target, [decodeEntities(token.text) || (linkTo(target) ? target : '')])
    }
    case 'list':
      return {
        ...element(token.ordered ? 'ol' : 'ul', descend(token.items)),
        start: token.start === '' ? undefined : token.start,
      }
    case 'list_item': {
      const children = descend(token.tokens)
      return children.every((child) => typeof child === 'string' && !child.trim()) ? [] : element('li', children)
    }
    case 'checkbox':
      return { ...element('input', []), checked: token.checked }
    case 'table':
      return table(token, descend)
    case 'def':
    case 'space':
      return []
  }
}

function element(tag: Tag, children: MarkdownNode[]): MarkdownElement {
  return { tag, children }
}

/** HTML is shown as it was written, except the line break, which a table's cell can have in no other way. */
function rawHtml({ text, block }: Tokens.HTML | Tokens.Tag): MarkdownNode {
  if (/^<br\s*\/?>$/i.test(text)) return element('br', [])
  return block ? element('p', [text]) : text
}

function table({ header, rows }: Tokens.Table, descend: Descend): MarkdownElement {
  const row = (cells: Tokens.TableCell[]) =>
    element(
      'tr',
      cells.map((cell) => ({
        ...element(cell.header ? 'th' : 'td', descend(cell.tokens)),
        align: cell.align ?? undefined,
      })),
    )
  return element('table', [element('thead', [row(header)]), element('tbody', rows.map(row))])
}
