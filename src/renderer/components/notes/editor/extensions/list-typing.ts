/** Typing in lists, for people who type their Markdown in full. */
import { Extension, InputRule } from '@tiptap/core'
import { Fragment, type ResolvedPos } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'

/** The list has its bullet or number already when somebody types another one. */
const repeatedMarker = new InputRule({
  find: /^(?:[-*+]|(\d+)\.) $/,
  handler({ state, range, match: [, number] }) {
    const item = itemAt(state.doc.resolve(range.from))
    if (!item || (item.list.type.name === 'orderedList') !== Boolean(number)) return null
    state.tr.delete(range.from, range.to)
  },
})

/** "- [ ] " makes a task, also of one item among others. */
const taskBox = new InputRule({
  // Backspace would leave the cursor outside the list.
  undoable: false,
  find: /^\[([ xX]?)\] $/,
  handler({ state: { tr, doc, schema }, range, match: [, mark = ''] }) {
    const item = itemAt(doc.resolve(range.from))
    const { taskList, taskItem } = schema.nodes
    if (!item || !taskList || !taskItem || item.list.type.name === 'orderedList') return null
    const attrs = { checked: mark.trim() !== '' }
    tr.delete(range.from, range.to)
    if (item.list.type === taskList) {
      tr.setNodeMarkup(item.start, undefined, attrs)
      return
    }
    const list = tr.doc.nodeAt(item.listStart) ?? item.list
    const task = taskList.create(null, taskItem.create(attrs, list.child(item.index).content))
    const before = list.copy(Fragment.from(list.children.slice(0, item.index)))
    const after = list.copy(Fragment.from(list.children.slice(item.index + 1)))
    const lists = [before, task, after].filter(({ childCount }) => childCount > 0)
    tr.replaceWith(item.listStart, item.listStart + list.nodeSize, lists)
    const taskStart = item.listStart + (item.index > 0 ? before.nodeSize : 0)
    tr.setSelection(TextSelection.create(tr.doc, taskStart + 3))
  },
})

/** "# " ends the list with a heading, as it does in Markdown. */
const headingAfterList = new InputRule({
  find: /^(#{1,6}) $/,
  handler({ state, range, match: [, hashes = ''], chain }) {
    const $start = state.doc.resolve(range.from)
    if (!itemAt($start) || $start.parent.content.size > hashes.length + 1) return null
    chain().deleteRange(range).setNode('heading', { level: hashes.length }).run()
  },
})

/** The list item whose first line this position is in. */
function itemAt($position: ResolvedPos) {
  const depth = $position.depth - 1
  if (depth < 1 || !$position.node(depth).type.name.endsWith('Item') || $position.index(depth) > 0) return null
  return {
    start: $position.before(depth),
    list: $position.node(depth - 1),
    listStart: $position.before(depth - 1),
    index: $position.index(depth - 1),
  }
}

export const ListTyping = Extension.create({
  name: 'listTyping',
  addInputRules: () => [repeatedMarker, taskBox, headingAfterList],
})
