/** Markdown as the paragraphs of a document: neither Word nor a printed page needs more than these. */
import { type MarkdownElement, type MarkdownNode, readMarkdown } from '../markdown/tree'
import { decodeEntities } from '../text/entities'

export interface InlineRun {
  /** May hold line breaks. */
  text: string
  bold?: true
  italic?: true
}

/**
 * Heading levels run from 1 to 6. A bullet's level counts from 0 and grows by one for each list
 * around it, numbered ones included.
 */
export type MarkdownBlock =
  | { type: 'heading'; level: number; runs: InlineRun[] }
  | { type: 'bullet'; level: number; runs: InlineRun[] }
  | { type: 'numbered'; n: number; runs: InlineRun[] }
  | { type: 'paragraph'; runs: InlineRun[] }
  /** Its first row is the header. */
  | { type: 'table'; rows: InlineRun[][][] }

/** On paper a link is only its words. */
const RULES = { linkTo: () => null, decodeEntities }

/** A line at the margin right below a list. Markdown counts it as part of the last item; whoever wrote it did not. */
const LINE_AFTER_LIST =
  /^([ \t]*(?:[-*+]|\d+[.)])[ \t].*(?:\n[ \t]+\S.*)*)\n(?=\S)(?!(?:[-*+]|\d+[.)])[ \t]|#|>|\||```|~~~)/gm

/**
 * Line ends become `\n` first, because `LINE_AFTER_LIST` matches no other kind. Then `- a\nb`
 * turns into `- a\n\nb`, which makes `b` a paragraph of its own instead of more text in the
 * bullet.
 */
export function parseMarkdownBlocks(markdown: string): MarkdownBlock[] {
  return blocksOf(readMarkdown(markdown.replace(/\r\n?/g, '\n').replace(LINE_AFTER_LIST, '$1\n\n'), RULES))
}

export function textOf(runs: InlineRun[]): string {
  return runs.map(({ text }) => text).join('')
}

function blocksOf(nodes: MarkdownNode[], depth = 0): MarkdownBlock[] {
  return nodes.flatMap((node): MarkdownBlock[] => {
    if (typeof node === 'string') return paragraphs([node])
    switch (node.tag) {
      case 'h1':
      case 'h2':
      case 'h3':
      case 'h4':
      case 'h5':
      case 'h6':
        return [{ type: 'heading', level: Number(node.tag[1]), runs: runsOf(node.children) }]
      case 'ul':
      case 'ol':
        return node.children.flatMap((item, index) => itemBlocks(node, item as MarkdownElement, index, depth))
      case 'table':
        return [{ type: 'table', rows: rowsOf(node) }]
      case 'blockquote':
        // A quote leaves no mark of its own: its contents join the blocks around it at the same
        // depth.
        return blocksOf(node.children, depth)
      case 'hr':
        return []
      default:
        return paragraphs(node.children)
    }
  })
}

/** One for each line. */
function paragraphs(children: MarkdownNode[]): MarkdownBlock[] {
  // Starts with one empty line and opens another only at a line break, so runs without a break
  // share a line. A plain `x ` followed by a bold `y\nz` gives `x y` and `z`, with `y` and `z`
  // both still bold.
  const lines: InlineRun[][] = [[]]
  for (const run of runsOf(children)) {
    for (const [index, text] of run.text.split('\n').entries()) {
      if (index > 0) lines.push([])
      if (text) lines.at(-1)?.push({ ...run, text })
    }
  }
  return lines.filter(hasWords).map((runs) => ({ type: 'paragraph', runs }))
}

/**
 * Gives the item's own words as one block, followed by the blocks nested in it, one level deeper.
 */
function itemBlocks(list: MarkdownElement, item: MarkdownElement, index: number, level: number): MarkdownBlock[] {
  const startOfRest = item.children.findIndex((child) => typeof child !== 'string' && isBlock(child))
  // In a loose list the words of an item are wrapped in a paragraph. It is unwrapped here, or they
  // would come out as a paragraph below an item without words.
  const isLoose = startOfRest === 0 && (item.children[0] as MarkdownElement).tag === 'p'
  const own = isLoose ? (item.children[0] as MarkdownElement).children : item.children.slice(0, at(startOfRest, item))
  const rest = item.children.slice(isLoose ? 1 : at(startOfRest, item))
  const runs = runsOf(own)
  // Counts on from the list's own start: the second item of a list that starts at 3 gets 4.
  const first: MarkdownBlock =
    list.tag === 'ol' ? { type: 'numbered', n: (list.start ?? 1) + index, runs } : { type: 'bullet', level, runs }
  // An item without words of its own gets no marker, but what is nested in it stays. The items
  // after it keep their numbers, as `index` counts it too.
  return [...(hasWords(runs) ? [first] : []), ...blocksOf(rest, level + 1)]
}

/**
 * Without a nested block `findIndex` gives -1, and `slice(0, -1)` would cut off the last child.
 * The full length keeps them all.
 */
function at(found: number, { children }: MarkdownElement): number {
  return found < 0 ? children.length : found
}

function isBlock({ tag }: MarkdownElement): boolean {
  return /^(?:h\d|p|ul|ol|table|blockquote|pre|hr)$/.test(tag)
}

/**
 * Drops the level between the table and its rows, so the rows of its parts follow each other in
 * one list.
 */
function rowsOf({ children }: MarkdownElement): InlineRun[][][] {
  const rows = (children as MarkdownElement[]).flatMap((part) => part.children as MarkdownElement[])
  return rows.map((row) => (row.children as MarkdownElement[]).map((cell) => runsOf(cell.children)))
}

/**
 * Joins neighbours of the same style and leaves out empty runs: `a`, a line break and `b` become
 * the single run `a\nb`. `paragraphs` splits such runs again.
 */
function runsOf(nodes: MarkdownNode[], style: Omit<InlineRun, 'text'> = {}): InlineRun[] {
  const runs: InlineRun[] = []
  for (const run of nodes.flatMap((node) => readRun(node, style))) {
    const last = runs.at(-1)
    if (last && last.bold === run.bold && last.italic === run.italic) last.text += run.text
    else if (run.text) runs.push({ ...run })
  }
  return runs
}

/**
 * The style is handed down and added to, so bold inside italic ends up with both flags. An element
 * without a case here gives only its contents, in the style around it.
 */
function readRun(node: MarkdownNode, style: Omit<InlineRun, 'text'>): InlineRun[] {
  if (typeof node === 'string') return [{ ...style, text: node }]
  switch (node.tag) {
    case 'br':
      return [{ ...style, text: '\n' }]
    case 'input':
      return [{ ...style, text: node.checked ? '☑ ' : '☐ ' }]
    case 'strong':
      return runsOf(node.children, { ...style, bold: true })
    case 'em':
      return runsOf(node.children, { ...style, italic: true })
    default:
      return runsOf(node.children, style)
  }
}

function hasWords(runs: InlineRun[]): boolean {
  return textOf(runs).trim() !== ''
}
