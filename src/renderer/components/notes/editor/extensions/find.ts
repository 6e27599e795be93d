/*
 * Keeps the search in a ProseMirror plugin: the query, its matches, the current one and their
 * highlights. Requests arrive as a transaction's meta, and a changed document is searched anew
 * with the same query. Which match is current follows from a position, not from a stored number,
 * so stepping, replacing and edits work by choosing or moving that position.
 */
import { type Editor, Extension, escapeForRegEx } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { findMatches, type Range } from '../text-blocks'

interface Search {
  query: string
  /** The current match is the first one from this position on. */
  from: number
}

interface FindState extends Search {
  matches: Range[]
  index: number
  decorations: DecorationSet
}

const NOTHING_FOUND: FindState = { query: '', from: 0, matches: [], index: 0, decorations: DecorationSet.empty }
const findKey = new PluginKey<FindState>('find')

/** Finds the words as they are shown, whatever their case: never Markdown's marks or a picture's data. */
export const Find = Extension.create({
  name: 'find',
  addProseMirrorPlugins: () => [
    new Plugin<FindState>({
      key: findKey,
      props: { decorations: (state) => findKey.getState(state)?.decorations },
      state: {
        init: () => NOTHING_FOUND,
        apply(tr, before) {
          const asked: Search | undefined = tr.getMeta(findKey)
          if (asked) return runSearch(tr.doc, asked)
          return tr.docChanged ? runSearch(tr.doc, { query: before.query, from: tr.mapping.map(before.from) }) : before
        },
      },
    }),
  ],
})

function runSearch(doc: Node, { query, from }: Search): FindState {
  if (!query) return NOTHING_FOUND
  const matches = findMatches(doc, new RegExp(escapeForRegEx(query), 'gi'))
  // Past the last match the search wraps: with matches at 3 and 20 and `from` at 25, `findIndex`
  // gives -1 and the first becomes current. Without matches the index is 0 too, so callers must
  // check that `matches[index]` exists.
  const index = Math.max(
    0,
    matches.findIndex((match) => match.from >= from),
  )
  const marks = matches.map((match, at) =>
    Decoration.inline(match.from, match.to, { class: at === index ? 'find-match find-match-current' : 'find-match' }),
  )
  return { query, from, matches, index, decorations: DecorationSet.create(doc, marks) }
}

export function getFindState({ state }: Editor): FindState {
  return findKey.getState(state) ?? NOTHING_FOUND
}

export function search(editor: Editor, query: string, from = editor.state.selection.from): void {
  editor.view.dispatch(editor.state.tr.setMeta(findKey, { query, from } satisfies Search))
  // The dispatch has already updated the page, so the new current match can be looked up there.
  editor.view.dom.querySelector('.find-match-current')?.scrollIntoView({ block: 'nearest' })
}

export function stepToMatch(editor: Editor, step: 1 | -1): void {
  const { query, matches, index } = getFindState(editor)
  // With three matches, 2 + 1 wraps to 0, and 0 - 1 gives -1, which `at` reads as the last. With
  // none, the remainder is NaN and `at` returns undefined.
  const match = matches.at((index + step) % matches.length)
  if (match) search(editor, query, match.from)
}

/** One step of Undo, also for all matches. */
export function replaceMatches(editor: Editor, replacement: string, all: boolean): void {
  const { query, matches, index } = getFindState(editor)
  const current = matches[index]
  if (!current) return
  const { tr } = editor.state
  // Goes from last to first, so a replacement does not shift the positions still to come.
  for (const { from, to } of all ? matches.toReversed() : [current]) tr.insertText(replacement, from, to)
  editor.view.dispatch(tr)
  // Goes on behind the replacement: after "cat" becomes "cats", the next match is current and not
  // the same word, as long as another one follows.
  search(editor, query, tr.mapping.map(current.to))
}

/** Leaves the current match selected. */
export function endSearch(editor: Editor): void {
  // Read first, because the empty search below clears the matches.
  const { matches, index } = getFindState(editor)
  const current = matches[index]
  search(editor, '')
  if (current) editor.commands.setTextSelection(current)
  editor.view.focus()
}
