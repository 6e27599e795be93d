/** Shades what a model wrote, until the person edits it: then it is theirs, and is saved without markers. */
import { isLeafBlock, leafBlocksOf, type NotesNode } from '@shared/notes/document'
import { writeNotesMarkdown } from '@shared/notes/markdown'
import { Extension } from '@tiptap/core'
import { isHistoryTransaction, undoDepth } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { toNotesNode } from '../editor-markdown'
import type { Range } from '../text-blocks'

interface AiRange extends Range {
  id: string
}

interface AiMarks {
  /** The ranges that are not claimed. */
  ranges: AiRange[]
  /**
   * The ids whose text was edited. Such an id has no entry in `ranges` any more.
   */
  claimedIds: string[]
}

interface AiDecorationState extends AiMarks {
  /** The last notes at each depth of the undo history: Undo and Redo lead back to them. */
  earlier: (AiMarks & { doc: Node })[]
  decorations: DecorationSet
}

/** As a transaction's meta it takes the `NotesNode` that replaces the whole document. */
export const aiDecorationKey = new PluginKey<AiDecorationState>('ai-decoration')

export function getAiDecorationState({ state }: { state: EditorState }): AiDecorationState | undefined {
  return aiDecorationKey.getState(state)
}

export function createAiDecoration(initial: NotesNode): Extension {
  const plugin = new Plugin<AiDecorationState>({
    key: aiDecorationKey,
    props: { decorations: (state) => aiDecorationKey.getState(state)?.decorations },
    state: {
      init(_config, { doc }) {
        const ranges = findAiRanges(initial, doc)
        return { ranges, claimedIds: [], earlier: [], decorations: createDecorations(doc, ranges) }
      },
      apply(tr, before, state) {
        if (!tr.docChanged) return before
        // Undo can bring back claimed text, but a claimed id has no range left to map. So the
        // marks come from the remembered notes whose document equals the result; if there are
        // none, the change is followed like an ordinary edit.
        const restored = isHistoryTransaction(tr) && before.earlier.find(({ doc }) => doc.eq(tr.doc))
        const { ranges, claimedIds } = restored || followChange(tr, before)
        // `state` is the one before the transaction, so the notes being left are filed under their
        // own undo depth. After a first edit the depth is 1, and further typing in the same Undo
        // step keeps replacing entry 1. Undo then finds the original in entry 0, and Redo finds
        // the typed text in entry 1.
        const left = { doc: tr.before, ranges: before.ranges, claimedIds: before.claimedIds }
        return {
          ranges,
          claimedIds,
          earlier: before.earlier.toSpliced(undoDepth(state), 1, left),
          decorations: createDecorations(tr.doc, ranges),
        }
      },
    },
  })
  return Extension.create({ name: 'aiDecoration', addProseMirrorPlugins: () => [plugin] })
}

function followChange(tr: Transaction, { ranges, claimedIds }: AiMarks): AiMarks {
  const loaded: NotesNode | undefined = tr.getMeta(aiDecorationKey)
  if (loaded) return { ranges: findAiRanges(loaded, tr.doc), claimedIds: [] }
  const touched = findModifiedRanges(tr, ranges)
  // Ranges keep to their own text when mapped: for 5 to 10, three letters inserted at 5 give 8 to
  // 13, and inserted at 10 they leave 5 to 10. What is typed at a border stays outside.
  return {
    claimedIds: [...new Set([...claimedIds, ...touched])],
    ranges: ranges
      .filter(({ id }) => !touched.includes(id))
      .map(({ id, from, to }) => ({ id, from: tr.mapping.map(from, 1), to: tr.mapping.map(to, -1) })),
  }
}

/** An insertion exactly at an end of a range does not touch it. */
function findModifiedRanges(tr: Transaction, ranges: AiRange[]): string[] {
  const isTouched = ({ from, to }: Range) => {
    let overlaps = false
    // Each map speaks of the document as its own step found it, so the range must move along
    // before the next map is compared.
    for (const map of tr.mapping.maps) {
      map.forEach((start, end) => {
        overlaps ||= start < to && end > from
      })
      ;[from, to] = [map.map(from, 1), map.map(to, -1)]
    }
    return overlaps
  }
  return ranges.filter(isTouched).map(({ id }) => id)
}

function createDecorations(doc: Node, ranges: AiRange[]): DecorationSet {
  const decorations: Decoration[] = []
  for (const range of ranges) {
    const [from, to] = [Math.max(0, range.from), Math.min(doc.content.size, range.to)]
    if (from >= to) continue
    doc.nodesBetween(from, to, (node, start) => {
      const end = start + node.nodeSize
      // Goes down until a block lies wholly inside the range, then shades that one and skips its
      // children. A list that reaches beyond the range is opened and its items are tried. Blocks
      // without content get no shade.
      if (!node.isBlock || node.content.size === 0 || start < from || end > to) return true
      decorations.push(Decoration.node(start, end, { class: 'ai-generated-text', 'data-ai-range-id': range.id }))
      return false
    })
  }
  return DecorationSet.create(doc, decorations)
}

/** `doc` was made from `loaded`, so both have the same leaf blocks in the same order. */
function findAiRanges(loaded: NotesNode, doc: Node): AiRange[] {
  const leaves = leafBlocksOf(loaded).values()
  const ranges = new Map<string, AiRange>()
  doc.descendants((node, start) => {
    if (!isLeafBlock(node.type.name)) return true
    // Advances at each leaf block, with or without an id, or the two sequences would drift apart.
    const id = leaves.next().value?.aiBlock
    // The first block with an id sets the start, and later ones move the end: blocks at 0 and 7
    // with sizes 7 and 5 give 0 to 12.
    if (id) ranges.set(id, { id, from: ranges.get(id)?.from ?? start, to: start + node.nodeSize })
    return false
  })
  return [...ranges.values()]
}

/** The document's Markdown, with markers round these ranges. */
export function reinsertAiMarkers(doc: Node, ranges: AiRange[]): string {
  function tag(node: Node, start: number): NotesNode {
    const notesNode = toNotesNode(node)
    const range = ranges.find(({ from, to }) => from < start + node.nodeSize && to > start)
    if (!range) return notesNode
    // A copy, because `toNotesNode` hands out the same object for this node again, and an id
    // written into it would leak into later conversions.
    if (isLeafBlock(notesNode.type)) return { ...notesNode, aiBlock: range.id }
    const content: NotesNode[] = []
    node.forEach((child, offset) => {
      content.push(tag(child, start + 1 + offset))
    })
    return { ...notesNode, content }
  }
  // Children start at `start + 1 + offset`, so -1 puts the document's first block at position 0.
  return writeNotesMarkdown(tag(doc, -1))
}
