import { getT } from '@renderer/lib/i18n'
import { isSafeLink } from '@shared/notes/markdown/read-inline'
import { Extension, type Extensions } from '@tiptap/core'
import { TaskItem, TaskList } from '@tiptap/extension-list'
import { Placeholder } from '@tiptap/extensions'
import { Plugin } from '@tiptap/pm/state'
import { StarterKit } from '@tiptap/starter-kit'
import { notesWords } from '../../words'
import { OwnImage } from './own-image'

/** Bullets and bars stand on the side where the words begin. */
const followingItsWords = { HTMLAttributes: { dir: 'auto' } }

/** A plain click puts the cursor into a link. */
const OpenLinks = Extension.create({
  name: 'openLinks',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleClick(view, _position, { target, ctrlKey, metaKey }) {
          const address = target instanceof Element && target.closest('a')?.href
          if (!address || !view.editable || !(ctrlKey || metaKey)) return false
          window.open(address, '_blank', 'noopener')
          return true
        },
      },
    }),
  ],
})

/** Tab indents a list item. Somebody who only passes through the notes by keyboard must not change them. */
const TabPassesThrough = Extension.create({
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
            // A task's box is a stop of its own.
            keydown: (view, { key, target }) => key === 'Tab' && (isPassing || target !== view.dom),
          },
        },
      }),
    ]
  },
})

/** The nodes and marks of `shared/notes/document.ts`, and no others: what has no Markdown would be lost at a save. */
export function baseExtensions(): Extensions {
  const { t } = getT(notesWords)
  return [
    StarterKit.configure({
      underline: false,
      blockquote: followingItsWords,
      listItem: followingItsWords,
      dropcursor: { color: 'var(--qv-acctx)' },
      link: {
        openOnClick: false,
        defaultProtocol: 'https',
        isAllowedUri: isSafeLink,
        shouldAutoLink: isSafeLink,
      },
    }),
    TaskList,
    TaskItem.configure({
      ...followingItsWords,
      nested: true,
      a11y: { checkboxLabel: (node) => t('notesTaskDone', { task: node.textContent }) },
    }),
    OwnImage,
    OpenLinks,
    TabPassesThrough,
    Placeholder.configure({ placeholder: t('notesPlaceholder') }),
  ]
}
