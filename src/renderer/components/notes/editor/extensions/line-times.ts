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
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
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
  labels: LineLabels
}

interface LineLabels {
  /** On the blocks of the document itself, which are most of them. */
  outer: DecorationSet
  /** On the lines inside lists and quotes. */
  inner: DecorationSet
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
        props: { decorations: (state) => noteLineTimesKey.getState(state)?.labels.outer },
        state: {
          init: (_config, { doc }) => ({
            entries: textBlocksOf(doc).map(({ text, heading }) => ({ text, heading, t: null })),
            removed: [],
            labels: { outer: DecorationSet.empty, inner: DecorationSet.empty },
          }),
          apply(tr, before) {
            const meta: NoteLineTimesMeta | undefined = tr.getMeta(noteLineTimesKey)
            if (meta) {
              const entries = applyStoredNoteLineTimes(before.entries, meta.stored)
              return { ...before, entries, labels: buildDecorations(tr.doc, entries) }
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
              labels: keepsLabels ? moveLabels(before.labels, tr) : buildDecorations(tr.doc, entries),
            }
          },
        },
      }),
      new Plugin({ props: { decorations: (state) => noteLineTimesKey.getState(state)?.labels.inner } }),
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
export function buildDecorations(doc: Node, entries: NoteLineTime[]): LineLabels {
  const outer: Decoration[] = []
  const inner: Decoration[] = []
  textBlocksOf(doc).forEach(({ start, text, isNested }, index) => {
    const time = entries[index]?.t ?? null
    if (time === null) return
    const label = Decoration.node(start - 1, start + text.length + 1, {
      class: 'note-line-time',
      'data-note-line-time': String(time),
      'data-label': formatNoteLineTime(time),
    })
    ;(isNested ? inner : outer).push(label)
  })
  return { outer: onWholeBlocks(DecorationSet.create(doc, outer)), inner: DecorationSet.create(doc, inner) }
}

function moveLabels({ outer, inner }: LineLabels, { mapping, doc }: Transaction): LineLabels {
  return { outer: onWholeBlocks(outer.map(mapping, doc)), inner: inner.map(mapping, doc) }
}

/**
 * At every key ProseMirror asks each set for its share inside every block, and a set then looks at all its labels: with
 * 500 lines, 250,000 times. Labels of whole blocks have none.
 */
function onWholeBlocks(labels: DecorationSet): DecorationSet {
  if (labels !== DecorationSet.empty) labels.forChild = () => DecorationSet.empty
  return labels
}
