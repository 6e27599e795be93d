import type { NotesMark, NotesNode } from '../document'
import { createLexer, takePicturesOut } from './lexer'
import { isSafeLink, joinTexts, marksKey, readInline, trimInline } from './read-inline'

const LINE_BREAK = '  \n'
const DELIMITERS = { bold: '**', italic: '*', strike: '~~' }
const OUTERMOST_FIRST = ['link', 'strike', 'bold', 'italic']
const SPACES = /^(\s*)(.*?)(\s*)$/su
const SPACES_AND_PUNCTUATION = /^([\s\p{P}\p{S}]*)(.*?)([\s\p{P}\p{S}]*)$/su
/** A time stamp, and what would make a link of it; or a character that means something in Markdown. */
const SPECIAL = /(\[~[\d:]+\])(\(?)|[\\`*_~[\]]|<(?!!--)|(?<=<)!(?=--)|&(?=#?\w+;)|!$/g

/**
 * People and models read the notes as Markdown, so the plainest form is used that reads back as the same text. Where
 * Markdown cannot express an emphasis, as in **「重要」**です, the emphasis gives way and the words stay.
 */
export function writeInline(content: NotesNode[]): string {
  const nodes = trimInline(withTidyBreaks(content.map(withoutUnsafeLink)))
  const whole = shrinkEmphasis(nodes, SPACES)
  const plain = write(whole, (text) => text)
  if (readsBackAs(plain, whole)) return plain

  for (const candidate of [whole, shrinkEmphasis(nodes, SPACES_AND_PUNCTUATION)]) {
    const escaped = write(candidate, escapeText)
    if (readsBackAs(escaped, candidate)) return escaped
  }
  return write(joinTexts(nodes.map(withoutEmphasis)), escapeText)
}

/** For an address between the parentheses of a link or a picture. */
export function escapeAddress(address: string): string {
  return address.replace(/[\s<>]/g, encodeURIComponent).replace(/[()\\]/g, '\\$&')
}

function escapeText(text: string): string {
  return text.replace(SPECIAL, (match, stamp, parenthesis) => (stamp ? stamp + (parenthesis && '\\(') : `\\${match}`))
}

function readsBackAs(markdown: string, nodes: NotesNode[]): boolean {
  // An AI marker that somebody typed must not become a real one, nor a struck tilde a block of code.
  if (/<!--|^~~~/m.test(markdown)) return false
  const { text, restore } = takePicturesOut(markdown)
  const read = readInline(createLexer().inlineTokens(text), restore)
  const isSame = (a: NotesNode, b?: NotesNode) => a.type === b?.type && a.text === b.text && marksKey(a) === marksKey(b)
  return read.length === nodes.length && read.every((node, index) => isSame(node, nodes[index]))
}

function write(nodes: NotesNode[], escapeWith: (text: string) => string, marksOutside: string[] = []): string {
  let markdown = ''
  for (let index = 0; index < nodes.length; ) {
    const run = longestRun(nodes, index, marksOutside)
    const { type, text = '', marks } = nodes[index] as NotesNode
    if (run) markdown += wrap(run.mark, write(run.nodes, escapeWith, [...marksOutside, run.mark.type]))
    else if (type === 'hardBreak') markdown += LINE_BREAK
    else markdown += marks?.some((mark) => mark.type === 'code') ? codeSpan(text) : escapeWith(text)
    index += run?.nodes.length ?? 1
  }
  return markdown
}

/** Of the marks that open at this node, the one that reaches farthest. */
function longestRun(nodes: NotesNode[], start: number, marksOutside: string[]) {
  const runs = OUTERMOST_FIRST.flatMap((type) => {
    const mark = nodes[start]?.marks?.find((other) => other.type === type)
    if (!mark || marksOutside.includes(type)) return []
    let end = start + 1
    while (nodes[end]?.marks?.some((other) => other.type === type && other.attrs?.href === mark.attrs?.href)) end++
    return { mark, nodes: nodes.slice(start, end) }
  })
  return runs.sort((a, b) => b.nodes.length - a.nodes.length)[0]
}

function wrap({ type, attrs }: NotesMark, inner: string): string {
  if (isEmphasis(type)) return DELIMITERS[type] + inner + DELIMITERS[type]
  const href = attrs?.href ?? ''
  return inner === href && !/[\s<>]/.test(href) ? `<${href}>` : `[${inner}](${escapeAddress(href)})`
}

function codeSpan(code: string): string {
  const fence = '`'.repeat(longestBacktickRun(code) + 1)
  const padding = /^`|`$|^ .*\S.* $/.test(code) ? ' ' : ''
  return fence + padding + code + padding + fence
}

export function longestBacktickRun(code: string): number {
  return (code.match(/`+/g) ?? []).reduce((longest, run) => Math.max(longest, run.length), 0)
}

function isEmphasis(type: string): type is keyof typeof DELIMITERS {
  return type in DELIMITERS
}

function withoutEmphasis(node: NotesNode): NotesNode {
  return { ...node, marks: node.marks?.filter(({ type }) => !isEmphasis(type)) }
}

function withoutUnsafeLink(node: NotesNode): NotesNode {
  return { ...node, marks: node.marks?.filter(({ type, attrs }) => type !== 'link' || isSafeLink(attrs?.href ?? '')) }
}

/** Markdown has no empty line inside a paragraph, and no spaces beside a line break. */
function withTidyBreaks(nodes: NotesNode[]): NotesNode[] {
  const lines: NotesNode[][] = [[]]
  for (const node of nodes) {
    if (node.type === 'hardBreak') lines.push([])
    else lines.at(-1)?.push(node)
  }
  return lines.map(trimInline).flatMap((line) => (line.length > 0 ? [...line, { type: 'hardBreak' }] : []))
}

/** Takes an emphasis off the characters at its two ends that `edges` matches: "**word **" is not bold in Markdown. */
function shrinkEmphasis(nodes: NotesNode[], edges: RegExp): NotesNode[] {
  const sharing = (node: NotesNode, neighbour: NotesNode | undefined) =>
    node.marks?.filter(({ type }) => !isEmphasis(type) || neighbour?.marks?.some((other) => other.type === type))
  return joinTexts(
    nodes.flatMap((node, index) => {
      if (!node.text || !node.marks?.length) return node
      const [, before, text, after] = edges.exec(node.text) ?? []
      const leading = { ...node, text: before, marks: sharing(node, nodes[index - 1]) }
      if (!text) return { ...leading, marks: sharing(leading, nodes[index + 1]) }
      return [leading, { ...node, text }, { ...node, text: after, marks: sharing(node, nodes[index + 1]) }]
    }),
  )
}
