import { type MarkdownElement, type MarkdownNode, parseMarkdown } from './tree'

export type CopyFormat = 'formatted' | 'markdown'

/** Rejects when the clipboard cannot be written. */
export async function copyMarkdownAs(markdown: string, format: CopyFormat = 'formatted'): Promise<void> {
  if (format === 'markdown') return navigator.clipboard.writeText(markdown.trim())

  const nodes = parseMarkdown(markdown)
  const plainText = readAll(nodes)
    .replace(/\n{3,}/g, '\n\n')
    .trim()
  try {
    await navigator.clipboard.write([new ClipboardItem({ 'text/html': toHtml(nodes), 'text/plain': plainText })])
  } catch {
    await navigator.clipboard.writeText(plainText)
  }
}

function toHtml(nodes: MarkdownNode[]): string {
  const holder = document.createElement('div')
  holder.append(...nodes.map(toDomNode))
  return holder.innerHTML
}

function toDomNode(node: MarkdownNode): Node | string {
  if (typeof node === 'string' || node.tag === 'input') return read(node)
  const element = document.createElement(node.tag)
  if (node.href) element.setAttribute('href', node.href)
  if (node.start !== undefined) element.setAttribute('start', String(node.start))
  element.append(...node.children.map(toDomNode))
  return element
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
    case 'a': {
      const text = readAll(node.children)
      return node.href?.endsWith(text) ? text : `${text} (${node.href})`
    }
    case 'ul':
    case 'ol':
      return `\n${node.children.map((item, index) => readItem(node, item, index)).join('\n')}\n\n`
    case 'tr':
      return `${node.children.map(read).join('\t')}\n`
    default:
      return readAll(node.children) + (/^(p|pre|table|h\d)$/.test(node.tag) ? '\n\n' : '')
  }
}

function readItem(list: MarkdownElement, item: MarkdownNode, index: number): string {
  const marker = list.tag === 'ol' ? `${(list.start ?? 1) + index}.` : '•'
  return `${marker} ${read(item).trim().replace(/\n+/g, '\n  ')}`
}
