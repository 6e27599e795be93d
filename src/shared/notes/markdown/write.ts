import { AI_END, AI_START } from '../ai-markers'
import { isLeafBlock, type NotesNode } from '../document'
import { escapeAddress, longestBacktickRun, writeInline } from './write-inline'

/** A quote or a list item round the block that is being written. */
interface Container {
  /** Before its first line, until that is written. */
  opening: string | null
  /** Before every other line. */
  indent: string
  /** Its first line follows the line above without an empty one between. */
  isTight: boolean
}

/** What would start another kind of block, were it not escaped. */
const BLOCK_START =
  /^(?=(?:#{1,6}|[-+*]|\[[ xX]\])(?:\s|$)|>|(?:=+|-+) *$|([-*_])(?:[ \t]*\1){2,} *$|`{3,}[^`\n]*$|~{3})/gm
const NUMBER_OR_LABEL = /^(\d{1,9}(?=[.)](?:\s|$))|\[[^\]\n]+\](?=:))/gm

const writtenLeaves = new WeakMap<NotesNode, string[]>()

/**
 * Runs at every key. So each block is written once and remembered, and the text is put together with `+`, which does
 * not copy a picture's megabytes as `join` would. Empty list items are left out, and so are empty lines under a heading
 * or a picture and at the end, which the editor adds for writing on.
 */
export function writeNotesMarkdown(doc: NotesNode): string {
  const containers: Container[] = []
  let markdown = ''
  let aiBlock: string | undefined
  let emptyLines = 0
  let isLineToWriteOn = true

  function writeLeaf(leaf: NotesNode) {
    const lines = linesOf(leaf)
    if (lines.length === 0) {
      if (containers.length === 0 && !isLineToWriteOn) emptyLines++
      return
    }
    if (aiBlock && aiBlock !== leaf.aiBlock) markdown += `\n${AI_END}`
    if (markdown) markdown += separator(containers) + '\n\n'.repeat(emptyLines)
    if (leaf.aiBlock && leaf.aiBlock !== aiBlock) markdown += `${AI_START}\n`
    aiBlock = leaf.aiBlock
    emptyLines = 0
    isLineToWriteOn = containers.length === 0 && (leaf.type === 'heading' || leaf.type === 'image')
    lines.forEach((line, index) => {
      markdown += (index > 0 ? '\n' : '') + takePrefix(containers) + line
    })
  }

  function writeInside(container: Container, node: NotesNode) {
    containers.push(container)
    writeChildren(node)
    containers.pop()
  }

  function writeList(list: NotesNode, isNested: boolean) {
    let number = list.attrs?.start ?? 1
    // Only a list that starts at 1 may follow a paragraph directly.
    let isTight = isNested && number === 1
    for (const item of list.content ?? []) {
      const bullet = list.type === 'orderedList' ? `${number}. ` : '- '
      const container: Container = { opening: bullet + boxOf(item), indent: ' '.repeat(bullet.length), isTight }
      writeInside(container, item)
      if (container.opening !== null) continue
      number++
      isTight = true
    }
  }

  function writeChildren(parent: NotesNode) {
    for (const node of parent.content ?? []) {
      if (isLeafBlock(node.type)) writeLeaf(node)
      else if (node.type === 'blockquote') writeInside({ opening: '> ', indent: '> ', isTight: false }, node)
      else writeList(node, parent.type.endsWith('Item'))
    }
  }

  writeChildren(doc)
  return aiBlock ? `${markdown}\n${AI_END}` : markdown
}

/** Markdown has a box only in front of words or a picture. A task whose own words were deleted may begin with a list. */
function boxOf({ type, attrs, content = [] }: NotesNode): string {
  const first = content.find((block) => !isLeafBlock(block.type) || linesOf(block).length > 0)
  const canHaveBox = type === 'taskItem' && (first?.type === 'paragraph' || first?.type === 'image')
  return canHaveBox ? `[${attrs?.checked ? 'x' : ' '}] ` : ''
}

function separator(containers: Container[]): string {
  if (containers.find(({ opening }) => opening !== null)?.isTight) return '\n'
  const indent = containers.map(({ opening, indent }) => (opening === null ? indent : '')).join('')
  return `\n${indent.trimEnd()}\n`
}

function takePrefix(containers: Container[]): string {
  let prefix = ''
  for (const container of containers) {
    prefix += container.opening ?? container.indent
    container.opening = null
  }
  return prefix
}

function linesOf(leaf: NotesNode): string[] {
  const lines = writtenLeaves.get(leaf) ?? writeLines(leaf)
  writtenLeaves.set(leaf, lines)
  return lines
}

function writeLines({ type, attrs = {}, content = [] }: NotesNode): string[] {
  if (type === 'horizontalRule') return ['***']
  if (type === 'image') return attrs.src ? [writeImage(attrs.src, attrs.alt ?? '', attrs.title)] : []
  if (type === 'codeBlock') {
    const code = content.map(({ text }) => text).join('')
    const fence = '`'.repeat(Math.max(3, longestBacktickRun(code) + 1))
    return [fence + (attrs.language ?? ''), ...code.split('\n'), fence]
  }
  const text = writeInline(content)
  if (!text) return []
  if (type === 'heading') {
    return [`${'#'.repeat(attrs.level ?? 1)} ${text.replace(/\s*\n/g, ' ').replace(/(^| )(#+)$/, '$1\\$2')}`]
  }
  return text.replace(BLOCK_START, '\\').replace(NUMBER_OR_LABEL, '$1\\').split('\n')
}

function writeImage(source: string, alt: string, title: string | null | undefined): string {
  const address = source.slice(0, 64).includes(';base64,') ? source : escapeAddress(source)
  const quotedTitle = title ? ` "${title.replace(/["\\\s]+/g, ' ')}"` : ''
  return `![${alt.replace(/[[\]\\`\s]+/g, ' ')}](${address}${quotedTitle})`
}
