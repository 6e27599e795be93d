import {
  applyStoredNoteLineTimes,
  formatNoteLineTime,
  type NoteLineTime,
  reconcileNoteLineTimes,
  type StoredNoteLine,
} from '@shared/notes/line-times'
import type { Milliseconds } from '@shared/time/durations'
import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { editedLine, textBlocksOf } from '../text-blocks'

export interface NoteLineTimesMeta {
  stored: StoredNoteLine[]
}

interface LineTimesState {
  /** One for each line of the document. */
  entries: NoteLineTime[]
  /** Lines that were cut, deleted or undone, the newest last: they get their time back when they return. */
  removed: NoteLineTime[]
  decorations: DecorationSet
}

const REMOVED_LINES_KEPT = 1000

export const noteLineTimesKey = new PluginKey<LineTimesState>('note-line-times')

export const NoteLineTimes = Extension.create<{ getNowMs: () => Milliseconds | null }>({
  name: 'noteLineTimes',
  addOptions: () => ({ getNowMs: () => null }),

  addProseMirrorPlugins() {
    const { getNowMs } = this.options
    return [
      new Plugin<LineTimesState>({
        key: noteLineTimesKey,
        props: { decorations: (state) => noteLineTimesKey.getState(state)?.decorations },
        state: {
          init: (_config, { doc }) => ({
            entries: textBlocksOf(doc).map(({ text, heading }) => ({ text, heading, t: null })),
            removed: [],
            decorations: DecorationSet.empty,
          }),
          apply(tr, before) {
            const meta: NoteLineTimesMeta | undefined = tr.getMeta(noteLineTimesKey)
            if (meta) {
              const entries = applyStoredNoteLineTimes(before.entries, meta.stored)
              return { ...before, entries, decorations: buildDecorations(tr.doc, entries) }
            }
            if (!tr.docChanged) return before

            const known = (text: string) => before.removed.findLast((line) => line.text === text)?.t ?? undefined
            const lines = textBlocksOf(tr.doc).map(({ text, heading }) => ({ text, heading }))
            const entries = reconcileNoteLineTimes(before.entries, lines, getNowMs(), known)
            // Moving the labels along is much cheaper than placing them all anew.
            const keepsLabels = editedLine(tr) && entries.every(({ t }, index) => t === before.entries[index]?.t)
            return {
              entries,
              removed: rememberRemoved(before, entries),
              decorations: keepsLabels ? before.decorations.map(tr.mapping, tr.doc) : buildDecorations(tr.doc, entries),
            }
          },
        },
      }),
    ]
  },
})

function rememberRemoved({ entries, removed }: LineTimesState, next: NoteLineTime[]): NoteLineTime[] {
  const [before, after] = [new Set(entries), new Set(next)]
  const gone = entries.filter((line) => line.t !== null && !after.has(line))
  const changed = next.filter((line) => !before.has(line))
  return [...removed, ...forgetTypingPrefixes(gone, changed)].slice(-REMOVED_LINES_KEPT)
}

/** Typing "Budget" passes through "B", "Bu" and so on. A later line that begins alike must not get that time. */
function forgetTypingPrefixes(gone: NoteLineTime[], changed: NoteLineTime[]): NoteLineTime[] {
  return gone.filter((old) => !changed.some(({ text, t }) => t === old.t && text.startsWith(old.text)))
}

/**
 * The style sheet draws each label from its line's attribute. An element inside the line would appear at the line's
 * first key, and so break off a word that an input method is composing.
 */
export function buildDecorations(doc: Node, entries: NoteLineTime[]): DecorationSet {
  const labels = textBlocksOf(doc).flatMap(({ start, text }, index) => {
    const time = entries[index]?.t ?? null
    if (time === null) return []
    return Decoration.node(start - 1, start + text.length + 1, {
      class: 'note-line-time',
      'data-note-line-time': String(time),
      'data-label': formatNoteLineTime(time),
    })
  })
  return DecorationSet.create(doc, labels)
}
