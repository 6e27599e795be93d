import type { MarkedToken, Token, Tokens } from 'marked'
import { AI_START, stripAiMarkers } from '../ai-markers'
import { type NotesNode, paragraph } from '../document'
import { createLexer, type RestorePictures, takePicturesOut } from './lexer'
import { isolateMarkers } from './marker-lines'
import { readInline, trimInline } from './read-inline'

/** Far deeper than any real notes. */
const MAX_DEPTH = 32

interface ReadOptions {
  /** For showing the notes as they were typed: more than one empty line between two blocks are lines of their own. */
  keepEmptyLines?: boolean
}

/** Never throws. What the notes have no node for, such as HTML or a table, stays the text that it was. */
export function readNotesMarkdown(markdown: string, { keepEmptyLines = false }: ReadOptions = {}): NotesNode {
  const { text, restore } = takePicturesOut(markdown)
  let content: NotesNode[]
  try {
    const tokens = createLexer().lex(isolateMarkers(text.replace(/\r\n?/g, '\n')))
    content = new BlockReader(restore, keepEmptyLines).readAll(tokens, 0)
  } catch {
    // Thousands of nested quotes or lists overflow the lexer's stack.
    content = stripAiMarkers(markdown).split('\n').map(paragraph)
  }
  return { type: 'doc', content: content.length > 0 ? content : [paragraph()] }
}

class BlockReader {
  private aiBlocks = 0
  private aiBlock: string | undefined

  constructor(
    private readonly restore: RestorePictures,
    private readonly keepEmptyLines: boolean,
  ) {}

  readAll(tokens: Token[], depth: number): NotesNode[] {
    if (depth > MAX_DEPTH) return tokens.map(({ raw }) => this.leaf(paragraph(this.restore(raw))))
    return joinLists(tokens.flatMap((token) => this.read(token as MarkedToken, depth + 1)))
  }

  private read(token: MarkedToken, depth: number): NotesNode[] {
    switch (token.type) {
      case 'html':
        this.aiBlock = token.text === AI_START ? `ai-${++this.aiBlocks}` : undefined
        return []
      case 'paragraph':
      case 'text':
        return this.textBlocks({ type: 'paragraph' }, token.tokens ?? [token])
      case 'heading':
        return this.textBlocks({ type: 'heading', attrs: { level: token.depth } }, token.tokens)
      case 'code': {
        // The lexer ends an empty last line with one more line break.
        const { content } = paragraph(this.restore(stripAiMarkers(token.text.replace(/\n$/, ''))))
        return [this.leaf({ type: 'codeBlock', attrs: { language: this.restore(token.lang ?? '') || null }, content })]
      }
      case 'space':
        return this.emptyLines(token.raw, depth)
      case 'hr':
        return [this.leaf({ type: 'horizontalRule' })]
      case 'blockquote': {
        const content = this.readAll(token.tokens, depth)
        return content.length > 0 ? [{ type: 'blockquote', content }] : []
      }
      case 'list':
        // To the lexer, two lists of one kind with empty lines between them are one list.
        return token.items.flatMap((item) => [
          this.listOfOne(token, item, depth),
          ...this.emptyLines(item.raw.slice(item.raw.trimEnd().length), depth),
        ])
      default:
        return []
    }
  }

  private emptyLines(space: string, depth: number): NotesNode[] {
    const count = this.keepEmptyLines && depth === 1 ? Math.floor(space.split('\n').length / 2 - 1.5) : 0
    return Array.from({ length: Math.max(0, count) }, () => this.leaf(paragraph()))
  }

  private listOfOne(list: Tokens.List, item: Tokens.ListItem, depth: number): NotesNode {
    const blocks = this.readAll(item.tokens, depth)
    const content = blocks[0]?.type === 'paragraph' ? blocks : [paragraph(), ...blocks]
    if (item.task) {
      return { type: 'taskList', content: [{ type: 'taskItem', attrs: { checked: Boolean(item.checked) }, content }] }
    }
    const items: NotesNode[] = [{ type: 'listItem', content }]
    return list.ordered
      ? { type: 'orderedList', attrs: { start: Number.parseInt(item.raw, 10) }, content: items }
      : { type: 'bulletList', content: items }
  }

  /** A picture is a block of its own, so it cuts the text round it in two. */
  private textBlocks(block: NotesNode, tokens: Token[]): NotesNode[] {
    const blocks: NotesNode[] = []
    let run: NotesNode[] = []
    const endRun = () => {
      const content = trimInline(run)
      if (content.length > 0) blocks.push({ ...block, content })
      run = []
    }
    for (const node of readInline(tokens, this.restore)) {
      if (node.type === 'image') {
        endRun()
        blocks.push(node)
      } else run.push(node)
    }
    endRun()
    return blocks.map((node) => this.leaf(node))
  }

  private leaf(node: NotesNode): NotesNode {
    return this.aiBlock ? { ...node, aiBlock: this.aiBlock } : node
  }
}

/** Lists are read item by item, and a marker cuts a list in two: neighbours of one kind are one list. */
function joinLists(blocks: NotesNode[]): NotesNode[] {
  const joined: NotesNode[] = []
  for (const block of blocks) {
    const last = joined.at(-1)
    if (last?.type === block.type && block.type.endsWith('List')) last.content?.push(...(block.content ?? []))
    else joined.push(block)
  }
  return joined
}
