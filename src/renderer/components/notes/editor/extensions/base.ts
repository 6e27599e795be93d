import { getT } from '@renderer/lib/i18n'
import { isSafeLink } from '@shared/notes/markdown/read-inline'
import { Extension, type Extensions, type InputRule, type PasteRule } from '@tiptap/core'
import { TaskItem, TaskList } from '@tiptap/extension-list'
import { Placeholder } from '@tiptap/extensions'
import { Plugin } from '@tiptap/pm/state'
import { StarterKit } from '@tiptap/starter-kit'
import { notesWords } from '../../words'
import { ListTyping } from './list-typing'
import { OwnImage } from './own-image'
import { TabIndents, TabPassesThrough } from './tab'
import { TypingBesideBlocks, UndoSteps } from './typing'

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

/** The nodes and marks of `shared/notes/document.ts`, and no others: what has no Markdown would be lost at a save. */
export function baseExtensions(): Extensions {
  return [
    NotesKit.configure({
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
      a11y: { checkboxLabel: (node) => getT(notesWords).t('notesTaskDone', { task: node.textContent }) },
    }),
    OwnImage,
    OpenLinks,
    ListTyping,
    TabIndents,
    TabPassesThrough,
    TypingBesideBlocks,
    UndoSteps,
    Placeholder.configure({ placeholder: () => getT(notesWords).t('notesPlaceholder') }),
  ]
}

const EMPHASES = new Set(['bold', 'italic', 'strike'])

/** TipTap takes "2 * 3 * 4" for an emphasis and drops the stars. As in Markdown, one begins and ends with a word. */
const NotesKit = StarterKit.extend({
  addExtensions() {
    return (this.parent?.() ?? []).map((extension) =>
      EMPHASES.has(extension.name)
        ? extension.extend({
            addInputRules() {
              return (this.parent?.() ?? []).map(aroundWords)
            },
            addPasteRules() {
              return (this.parent?.() ?? []).map(aroundWords)
            },
          })
        : extension,
    )
  },
})

function aroundWords<Rule extends InputRule | PasteRule>(rule: Rule): Rule {
  const { handler } = rule
  rule.handler = (props: Parameters<Rule['handler']>[0]) =>
    /^\s|\s$/.test(props.match.at(-1) ?? '') ? undefined : handler(props as never)
  return rule
}
