/** The notes as a tree, in the JSON form of the editor's document. Treat it as immutable: writing caches by node. */
export interface NotesNode {
  type: NotesNodeType
  attrs?: NotesAttributes
  content?: NotesNode[]
  text?: string
  marks?: NotesMark[]
  /** On a leaf block that a model wrote: the id of its AI block. */
  aiBlock?: string
}

type NotesNodeType =
  | ('doc' | 'blockquote' | 'bulletList' | 'orderedList' | 'taskList' | 'listItem' | 'taskItem')
  | ('paragraph' | 'heading' | 'codeBlock' | 'image' | 'horizontalRule')
  | ('text' | 'hardBreak')

interface NotesAttributes {
  /** Of a heading. */
  level?: number
  /** Of an ordered list. */
  start?: number
  /** Of a task. */
  checked?: boolean
  /** Of a block of code. */
  language?: string | null
  /** Of a picture. */
  src?: string
  alt?: string | null
  title?: string | null
}

export interface NotesMark {
  type: 'link' | 'bold' | 'italic' | 'strike' | 'code'
  attrs?: { href?: string }
}

const LEAF_BLOCKS = new Set<string>(['paragraph', 'heading', 'codeBlock', 'image', 'horizontalRule'])

/** A block that holds no other block. */
export function isLeafBlock(type: string): boolean {
  return LEAF_BLOCKS.has(type)
}

export function leafBlocksOf(node: NotesNode): NotesNode[] {
  return isLeafBlock(node.type) ? [node] : (node.content ?? []).flatMap(leafBlocksOf)
}

export function paragraph(text = ''): NotesNode {
  return { type: 'paragraph', content: text ? [{ type: 'text', text }] : [] }
}
