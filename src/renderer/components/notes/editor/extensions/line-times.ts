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
import { Plugin, PluginKey, type PluginView, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { editedLine, lineNumberAt, textBlocksOf } from '../text-blocks'

export interface NoteLineTimesMeta {
  stored?: StoredNoteLine[]
  labelled?: LineRange
}

/** By the number of the line in the document. `last` is the first one after it. */
interface LineRange {
  first: number
  last: number
}

interface LineTimesState {
  /** One for each line of the document. */
  entries: NoteLineTime[]
  /** Lines that were cut, deleted or undone, the newest last: they get their time back when they return. */
  removed: NoteLineTime[]
  /** Every label costs time at every key, so only the lines in and near view have one. */
  labelled: LineRange
  labels: LineLabels
}

interface LineLabels {
  /** On the blocks of the document itself, which are most of them. */
  outer: DecorationSet
  /** On the lines inside lists and quotes. */
  inner: DecorationSet
}

const REMOVED_LINES_KEPT = 1000
/** On either side of those in view, for scrolling. */
const MORE_LINES_LABELLED = 30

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
            labelled: { first: 0, last: 2 * MORE_LINES_LABELLED },
            labels: { outer: DecorationSet.empty, inner: DecorationSet.empty },
          }),
          apply(tr, before) {
            const meta: NoteLineTimesMeta | undefined = tr.getMeta(noteLineTimesKey)
            if (meta) {
              const { stored = [], labelled = before.labelled } = meta
              const entries = applyStoredNoteLineTimes(before.entries, stored)
              return { ...before, entries, labelled, labels: buildDecorations(tr.doc, entries, labelled) }
            }
            if (!tr.docChanged) return before

            // At a key, only the typed line is looked at. Long notes have hundreds.
            const edited = editedLine(tr)
            const first = edited ? lineNumberAt(tr.doc, edited.from) : 0
            const old = edited ? before.entries.slice(first, first + 1) : before.entries
            const blocks = edited ? textBlocksOf(tr.doc, edited) : textBlocksOf(tr.doc)
            const lines = blocks.map(({ text, heading }) => ({ text, heading }))
            const known = (text: string) => before.removed.findLast((line) => line.text === text)?.t ?? undefined
            const next = reconcileNoteLineTimes(old, lines, getNowMs(), known)
            const entries = edited ? before.entries.toSpliced(first, 1, ...next) : next
            // Moving the labels along is much cheaper than placing them all anew.
            const keepsLabels = edited && next[0]?.t === old[0]?.t
            return {
              ...before,
              entries,
              removed: rememberRemoved(before.removed, old, next),
              labels: keepsLabels ? moveLabels(before.labels, tr) : buildDecorations(tr.doc, entries, before.labelled),
            }
          },
        },
        view: labelLinesInView,
      }),
      new Plugin({ props: { decorations: (state) => noteLineTimesKey.getState(state)?.labels.inner } }),
    ]
  },
})

/** An edit that moves other lines into view changes the height, or scrolls. */
function labelLinesInView(view: EditorView): PluginView {
  const scroller = view.dom.parentElement
  if (!scroller) return {}
  const update = () => {
    const labelled = noteLineTimesKey.getState(view.state)?.labelled
    const { first, last } = findLinesInView(view.dom, scroller)
    if (!labelled || (first >= labelled.first && last <= labelled.last)) return
    // The browser reports a moved cursor only after it has scrolled there, and the labels would move the cursor back.
    document.dispatchEvent(new Event('selectionchange'))
    const meta: NoteLineTimesMeta = {
      labelled: { first: first - MORE_LINES_LABELLED, last: last + MORE_LINES_LABELLED },
    }
    view.dispatch(view.state.tr.setMeta(noteLineTimesKey, meta))
  }
  const resizing = new ResizeObserver(update)
  resizing.observe(scroller)
  resizing.observe(view.dom)
  scroller.addEventListener('scroll', update, { passive: true })
  return {
    destroy() {
      resizing.disconnect()
      scroller.removeEventListener('scroll', update)
    },
  }
}

function findLinesInView(editor: HTMLElement, scroller: HTMLElement): LineRange {
  const { top, bottom } = scroller.getBoundingClientRect()
  const lines = editor.querySelectorAll('p, h1, h2, h3, h4, h5, h6, pre')
  const countAbove = (y: number) => {
    let [low, high] = [0, lines.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if ((lines[middle]?.getBoundingClientRect().top ?? 0) < y) low = middle + 1
      else high = middle
    }
    return low
  }
  // The line that reaches into view from above counts too.
  return { first: Math.max(0, countAbove(top) - 1), last: countAbove(bottom) }
}

function rememberRemoved(removed: NoteLineTime[], old: NoteLineTime[], next: NoteLineTime[]): NoteLineTime[] {
  const start = old.findIndex((line, index) => line !== next[index])
  if (start < 0) return removed
  const [before, after] = [new Set(old.slice(start)), new Set(next.slice(start))]
  const gone = [...before].filter((line) => line.t !== null && !after.has(line))
  const changed = [...after].filter((line) => !before.has(line))
  const remembered = forgetTypingPrefixes(gone, changed)
  return remembered.length > 0 ? [...removed, ...remembered].slice(-REMOVED_LINES_KEPT) : removed
}

/** Typing "Budget" passes through "B", "Bu" and so on. A later line that begins alike must not get that time. */
function forgetTypingPrefixes(gone: NoteLineTime[], changed: NoteLineTime[]): NoteLineTime[] {
  return gone.filter((old) => !changed.some(({ text, t }) => t === old.t && text.startsWith(old.text)))
}

/**
 * The style sheet draws each label from its line's attribute. An element inside the line would appear at the line's
 * first key, and so break off a word that an input method is composing.
 */
function buildDecorations(doc: Node, entries: NoteLineTime[], { first, last }: LineRange): LineLabels {
  const outer: Decoration[] = []
  const inner: Decoration[] = []
  textBlocksOf(doc).forEach(({ start, text, isNested }, index) => {
    const time = entries[index]?.t ?? null
    if (time === null || index < first || index >= last) return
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
