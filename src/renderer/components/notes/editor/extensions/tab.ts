/** Tab writes for somebody who is writing, and goes on to the next control for everybody else. */
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

/** After the lists, which indent their items. What is typed after Tab must not go to some button. */
export const TabIndents = Extension.create({
  name: 'tabIndents',
  priority: 1,
  addKeyboardShortcuts: () => ({
    Tab({ editor }) {
      const { empty, $from } = editor.state.selection
      const isInList = $from.depth > 1 && $from.node(-1).type.name.endsWith('Item')
      if (empty && $from.parentOffset > 0 && !isInList) editor.view.dispatch(editor.state.tr.insertText('\t'))
      return true
    },
    'Shift-Tab': () => true,
  }),
})

/** Somebody who only passes through the notes by keyboard must not change them. Escape is the way out while writing. */
export const TabPassesThrough = Extension.create({
  name: 'tabPassesThrough',
  addProseMirrorPlugins() {
    let isPassing = false
    return [
      new Plugin({
        view: () => ({
          update({ state }, before) {
            if (state.doc !== before.doc || !state.selection.eq(before.selection)) isPassing = false
          },
        }),
        props: {
          handleDOMEvents: {
            focus() {
              isPassing = true
            },
            mouseup() {
              isPassing = false
            },
            keydown(view, { key, target }) {
              if (key === 'Escape') isPassing = true
              // A task's box is a stop of its own.
              return key === 'Tab' && (isPassing || target !== view.dom)
            },
          },
        },
      }),
    ]
  },
})
