import { withPictures } from '@renderer/lib/note-pictures'
import { type MarkdownElement, type MarkdownNode, parseMarkdown } from './tree'

export type CopyFormat = 'formatted' | 'markdown'

interface RichCopy {
  html: string
  /** Laid out as the text is on screen. */
  text: string
}

/** Mail programs and word processors read no style sheets. What is not here keeps their own style. */
const STYLES: Partial<Record<MarkdownElement['tag'], string>> = {
  p: 'margin:0 0 10px',
  h1: 'margin:16px 0 8px;font-size:20px;line-height:1.3',
  h2: 'margin:16px 0 8px;font-size:17px;line-height:1.3',
  h3: 'margin:14px 0 6px;font-size:15px;line-height:1.3',
  h4: 'margin:12px 0 6px;font-size:14px',
  h5: 'margin:12px 0 6px;font-size:14px',
  h6: 'margin:12px 0 6px;font-size:14px',
  ul: 'margin:0 0 10px;padding-left:24px',
  ol: 'margin:0 0 10px;padding-left:24px',
  li: 'margin:0 0 4px',
  blockquote: 'margin:0 0 10px;padding-left:12px;border-left:3px solid #d1d5db;color:#4b5563',
  pre: 'margin:0 0 10px;padding:10px;background:#f3f4f6;font-family:Consolas,Menlo,monospace;white-space:pre-wrap',
  code: 'padding:1px 4px;background:#f3f4f6;font-family:Consolas,Menlo,monospace',
  table: 'margin:0 0 10px;border-collapse:collapse',
  th: 'padding:4px 8px;border:1px solid #d1d5db;background:#f3f4f6;text-align:start',
  td: 'padding:4px 8px;border:1px solid #d1d5db;vertical-align:top',
  a: 'color:#1d4ed8',
}
const WRAPPER_STYLE = "font-family:Calibri,'Segoe UI',Helvetica,Arial,sans-serif;font-size:14px;line-height:1.5"

/** Rejects when the clipboard cannot be written. */
export async function copyMarkdownAs(markdown: string, format: CopyFormat = 'formatted'): Promise<void> {
  if (format === 'markdown') await navigator.clipboard.writeText(await withPictures(markdown.trim()))
  else await copyMarkdownToClipboard(markdown)
}

/** Returns which kind of text could be written. */
async function copyMarkdownToClipboard(markdown: string): Promise<'rich' | 'plain'> {
  const { html, text } = markdownToRichCopy(markdown)
  try {
    await navigator.clipboard.write([new ClipboardItem({ 'text/html': html, 'text/plain': text })])
    return 'rich'
  } catch {
    await navigator.clipboard.writeText(text)
    return 'plain'
  }
}

/** Synchronous, so that the write begins while the click that asked for it still counts. */
export function markdownToRichCopy(markdown: string): RichCopy {
  const nodes = parseMarkdown(markdown.trim())
  if (nodes.length === 0) return { html: '', text: '' }
  const wrapper = document.createElement('div')
  wrapper.style.cssText = WRAPPER_STYLE
  wrapper.append(...nodes.map(toDomNode))
  const text = blocksOf(nodes)
    .join('\n\n')
    .replace(/\n{3,}/g, '\n\n')
  return { html: `<meta charset="utf-8">${wrapper.outerHTML}`, text: text.trim() }
}

function toDomNode(node: MarkdownNode): Node | string {
  if (typeof node === 'string' || node.tag === 'input') return read(node)
  if (node.tag === 'hr') return ''
  const element = document.createElement(node.tag)
  const style = STYLES[node.tag]
  if (style) element.setAttribute('style', style)
  if (node.href) element.setAttribute('href', node.href)
  if (node.start !== undefined) element.setAttribute('start', String(node.start))
  element.append(...node.children.map(toDomNode))
  // The block's own style is enough for the code in it.
  if (node.tag === 'pre') element.firstElementChild?.removeAttribute('style')
  return element
}

function blocksOf(nodes: MarkdownNode[]): string[] {
  return nodes.flatMap(readBlock).filter((block) => block !== '')
}

function readBlock(node: MarkdownNode): string | string[] {
  if (typeof node === 'string') return node.trim()
  switch (node.tag) {
    case 'ul':
    case 'ol':
      return readList(node).join('\n')
    case 'pre':
      return readAll(node.children).trimEnd()
    case 'table':
      return node.children.flatMap((part) => childrenOf(part).map(readRow)).join('\n')
    case 'blockquote':
      return blocksOf(node.children)
    case 'hr':
      return ''
    default:
      return read(node).trim()
  }
}

/** Word processors and spreadsheets make cells of tabs. */
function readRow(row: MarkdownNode): string {
  return childrenOf(row)
    .map((cell) => read(cell).trim())
    .join('\t')
}

function readList(list: MarkdownElement, depth = 0): string[] {
  const indent = '  '.repeat(depth)
  return list.children.flatMap((item, index) => {
    const marker = list.tag === 'ol' ? `${(list.start ?? 1) + index}. ` : '- '
    const { pieces, nested } = readItem(item, depth)
    const [first = '', ...others] = pieces.flatMap((piece) => piece.split('\n'))
    const aligned = others.map((line) => indent + ' '.repeat(marker.length) + line)
    return [indent + marker + first, ...aligned, ...nested]
  })
}

/** The paragraphs of an item, and the lines of the lists inside it. */
function readItem(item: MarkdownNode, depth: number): { pieces: string[]; nested: string[] } {
  const nested: string[] = []
  const pieces = ['']
  for (const child of childrenOf(item)) {
    if (typeof child !== 'string' && (child.tag === 'ul' || child.tag === 'ol')) {
      nested.push(...readList(child, depth + 1))
      pieces.push('')
    } else if (typeof child !== 'string' && /^(?:p|pre|blockquote|table|h\d)$/.test(child.tag)) {
      pieces.push([readBlock(child)].flat().join('\n'), '')
    } else pieces.push((pieces.pop() ?? '') + read(child))
  }
  return { pieces: pieces.map((piece) => piece.trim()).filter(Boolean), nested }
}

function readAll(nodes: MarkdownNode[]): string {
  return nodes.map(read).join('')
}

function read(node: MarkdownNode): string {
  if (typeof node === 'string') return node
  switch (node.tag) {
    case 'br':
      return '\n'
    case 'input':
      return node.checked ? '☑ ' : '☐ '
    case 'a':
      return readLink(node)
    default:
      return readAll(node.children)
  }
}

/** With its address, unless that is what it says already. */
function readLink({ href = '', children }: MarkdownElement): string {
  const text = readAll(children)
  const says = text.trim()
  return [says, `mailto:${says}`, `http://${says}`].includes(href) ? text : `${text} (${href})`
}

function childrenOf(node: MarkdownNode): MarkdownNode[] {
  return typeof node === 'string' ? [] : node.children
}
