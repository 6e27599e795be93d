/** Between the editor's document and the notes' Markdown. */
import { isLeafBlock, type NotesNode, paragraph } from '@shared/notes/document'
import { readNotesMarkdown, writeNotesMarkdown } from '@shared/notes/markdown'
import type { Node } from '@tiptap/pm/model'

const converted = new WeakMap<Node, NotesNode>()

/** An edit leaves all other nodes as they are, so only the edited block is converted and written anew. */
export function toNotesNode(node: Node): NotesNode {
  const notesNode: NotesNode =
    converted.get(node) ??
    (isLeafBlock(node.type.name)
      ? node.toJSON()
      : { type: node.type.name, attrs: node.attrs, content: node.children.map(toNotesNode) })
  converted.set(node, notesNode)
  return notesNode
}

/** Without AI markers. */
export function getEditorMarkdown(doc: Node): string {
  return writeNotesMarkdown(toNotesNode(doc))
}

export function readForReading(markdown: string): NotesNode {
  return readNotesMarkdown(markdown, { keepEmptyLines: true })
}

/** Adds an empty line to write on in each empty section and at the end. Such lines are not part of the Markdown. */
export function readForEditing(markdown: string): NotesNode {
  const blocks = readForReading(markdown).content ?? []
  const content = blocks.flatMap((block, index) => {
    const next = blocks[index + 1]
    const needsLine = next ? isEmptySection(block, next) : block.type !== 'paragraph'
    return needsLine ? [block, paragraph()] : block
  })
  return { type: 'doc', content }
}

function isEmptySection(block: NotesNode, next: NotesNode): boolean {
  return block.type === 'heading' && next.type === 'heading' && Number(next.attrs?.level) <= Number(block.attrs?.level)
}
