import { Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { NodeSelection, Plugin, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/** Somebody who types without a pause would else lose all of it at one Undo, and what was typed before a paste with it. */
export const UndoSteps = Extension.create({
  name: 'undoSteps',
  priority: 1000,
  addKeyboardShortcuts: () => ({
    Enter({ editor: { view } }) {
      beginUndoStep(view)
      return false
    },
  }),
  addProseMirrorPlugins: () => [
    new Plugin({ props: { handleDOMEvents: { paste: isOwnStep, cut: isOwnStep, drop: isOwnStep } } }),
  ],
})

/** The event changes the text before it returns to the browser. */
function isOwnStep(view: EditorView): void {
  beginUndoStep(view)
  queueMicrotask(() => beginUndoStep(view))
}

function beginUndoStep(view: EditorView): void {
  if (!view.isDestroyed) view.dispatch(closeHistory(view.state.tr))
}

/** The arrow keys select a picture on their way past it. A letter typed then goes below, in place of replacing it. */
export const TypingBesideBlocks = Extension.create({
  name: 'typingBesideBlocks',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput({ state, dispatch }, _from, _to, text) {
          const { selection, schema, tr } = state
          const emptyLine = schema.nodes.paragraph?.create()
          if (!(selection instanceof NodeSelection) || !emptyLine) return false
          if (!selection.$to.nodeAfter?.eq(emptyLine)) tr.insert(selection.to, emptyLine)
          tr.insertText(text, selection.to + 1)
          dispatch(tr.setSelection(TextSelection.create(tr.doc, selection.to + 1 + text.length)).scrollIntoView())
          return true
        },
      },
    }),
  ],
})
