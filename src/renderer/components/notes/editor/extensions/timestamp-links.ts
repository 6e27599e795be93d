import { getT } from '@renderer/lib/i18n'
import { parseTimestamp, TIMESTAMP } from '@shared/notes/timestamps'
import type { Seconds } from '@shared/time/durations'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { notesWords } from '../../words'
import { editedLine } from '../text-blocks'

export const timestampLinkPluginKey = new PluginKey<DecorationSet>('timestampLinks')

/** By keyboard, a link is followed with Alt+Enter at the cursor; in notes that are only read, with Tab and Enter. */
export function createTimestampLinkPlugin(onTimestampClick: (time: Seconds) => void, readOnly = false): Plugin {
  function follow(time: string | undefined): boolean {
    if (time) onTimestampClick(parseTimestamp(time))
    return Boolean(time)
  }

  return new Plugin<DecorationSet>({
    key: timestampLinkPluginKey,
    state: {
      init: (_config, { doc }) => DecorationSet.create(doc, findLinks(doc, 0, doc.content.size, readOnly)),
      apply: (tr, links) => (tr.docChanged ? followChange(tr, links, readOnly) : links),
    },
    props: {
      decorations: (state) => timestampLinkPluginKey.getState(state),
      handleClick: (_view, _position, { target }) => follow(timeOfElement(target)),
      handleDOMEvents: {
        keydown(view, event) {
          if (event.key !== 'Enter') return false
          const isFollowed = follow(event.altKey ? timeAtCursor(view) : timeOfElement(event.target))
          if (isFollowed) event.preventDefault()
          return isFollowed
        },
      },
    },
  })
}

function timeOfElement(target: EventTarget | null): string | undefined {
  return target instanceof Element ? target.closest<HTMLElement>('.timestamp-link')?.dataset.timestamp : undefined
}

function timeAtCursor({ state }: EditorView): string | undefined {
  return timestampLinkPluginKey.getState(state)?.find(state.selection.from, state.selection.to)[0]?.spec.time
}

/** This runs at every key, so after typing only the typed line is searched again. */
function followChange(tr: Transaction, before: DecorationSet, readOnly: boolean): DecorationSet {
  const line = editedLine(tr)
  if (!line) return DecorationSet.create(tr.doc, findLinks(tr.doc, 0, tr.doc.content.size, readOnly))
  const links = before.map(tr.mapping, tr.doc)
  return links.remove(links.find(line.from, line.to)).add(tr.doc, findLinks(tr.doc, line.from, line.to, readOnly))
}

function findLinks(doc: Node, from: number, to: number, readOnly: boolean): Decoration[] {
  const { t } = getT(notesWords)
  const links: Decoration[] = []
  doc.nodesBetween(from, to, ({ text }, start) => {
    if (!text?.includes('[~')) return
    for (const { 0: stamp, 1: time = '', index } of text.matchAll(TIMESTAMP)) {
      const attributes = {
        class: 'timestamp-link',
        'data-timestamp': time,
        title: t('meetingEditorTimestampJump', { time }),
        ...(readOnly && { role: 'link', tabindex: '0' }),
      }
      links.push(Decoration.inline(start + index, start + index + stamp.length, attributes, { time }))
    }
  })
  return links
}
