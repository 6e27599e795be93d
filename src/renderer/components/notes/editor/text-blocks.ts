import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'

export interface Range {
  from: number
  to: number
}

/** One line of the notes. Each character of `text` is one position of the document, counted from `start`. */
interface TextBlock {
  start: number
  text: string
  heading: boolean
  /** In a list or a quote. */
  isNested: boolean
}

const texts = new WeakMap<Node, string>()
const lineCounts = new WeakMap<Node, number>()

/** By default all of them. */
export function textBlocksOf(doc: Node, { from, to }: Range = { from: 0, to: doc.content.size }): TextBlock[] {
  const blocks: TextBlock[] = []
  doc.nodesBetween(from, to, (node, position, parent) => {
    if (!node.isTextblock) return true
    const text = texts.get(node) ?? node.textBetween(0, node.content.size, '', '\n')
    texts.set(node, text)
    blocks.push({ start: position + 1, text, heading: node.type.name === 'heading', isNested: parent !== doc })
    return false
  })
  return blocks
}

/** Counted from 0. The position lies in a line. */
export function lineNumberAt(doc: Node, position: number): number {
  const place = doc.resolve(position)
  let lines = 0
  for (let depth = 0; depth < place.depth; depth++) {
    for (let index = 0; index < place.index(depth); index++) lines += countLines(place.node(depth).child(index))
  }
  return lines
}

/** A node never changes, so only the edited ones are counted again. */
function countLines(node: Node): number {
  if (node.isTextblock) return 1
  let lines = lineCounts.get(node)
  if (lines === undefined) {
    lines = 0
    for (const child of node.children) lines += countLines(child)
    lineCounts.set(node, lines)
  }
  return lines
}

/** The content of the one line that a transaction changed, as a key does. Null for any larger change. */
export function editedLine({ steps, before, doc }: Transaction): Range | null {
  const [step, another] = steps
  if (another || !(step instanceof ReplaceStep) || step.slice.content.firstChild?.isBlock) return null
  const start = before.resolve(step.from)
  if (!start.parent.isTextblock || step.to > start.end()) return null
  return { from: start.start(), to: doc.resolve(step.from).end() }
}

/** With a line break between two blocks. */
export function textIn(doc: Node, { from, to }: Range): string {
  return textBlocksOf(doc)
    .filter(({ start, text }) => start <= to && start + text.length >= from)
    .map(({ start, text }) => text.slice(Math.max(0, from - start), to - start))
    .join('\n')
}

/** The last place at which `textIn` gives this text. */
export function findLastRange(doc: Node, wanted: string): Range | null {
  const blocks = textBlocksOf(doc)
  const offset = blocks
    .map(({ text }) => text)
    .join('\n')
    .lastIndexOf(wanted)
  return offset < 0 ? null : { from: positionAt(blocks, offset), to: positionAt(blocks, offset + wanted.length) }
}

function positionAt(blocks: TextBlock[], offset: number): number {
  let rest = offset
  for (const { start, text } of blocks) {
    if (rest <= text.length) return start + rest
    rest -= text.length + 1
  }
  throw new RangeError(`The notes have no character ${offset}`)
}

/** Matches of a global pattern. None reaches over two blocks. */
export function findMatches(doc: Node, pattern: RegExp): Range[] {
  return textBlocksOf(doc).flatMap(({ start, text }) =>
    Array.from(text.matchAll(pattern), (match) => ({
      from: start + match.index,
      to: start + match.index + match[0].length,
    })),
  )
}
