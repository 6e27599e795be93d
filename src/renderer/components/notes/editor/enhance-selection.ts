/*
 * Sends the selected passage to the given `request` and puts the answer where the passage stood.
 * The text read at the start links the two: when the answer comes, it is compared with the current
 * selection, or looked up in the document if that is allowed. A busy flag spans the wait and
 * refuses a second run.
 */
import { leafBlocksOf, type NotesNode } from '@shared/notes/document'
import { readNotesMarkdown } from '@shared/notes/markdown'
import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { useState } from 'react'
import type { EnhanceSelection } from '../contract'
import { findLastRange, type Range, textIn } from './text-blocks'

export function selectedText({ state }: Editor): string {
  return state.selection.empty ? '' : textIn(state.doc, state.selection)
}

/** `searchElsewhere`: when the passage is no longer selected, the answer replaces its last occurrence. */
export function useEnhanceSelection(editor: Editor, request: EnhanceSelection | undefined, searchElsewhere: boolean) {
  const [isEnhancing, setEnhancing] = useState(false)

  async function enhance() {
    const originalText = selectedText(editor)
    if (!request || isEnhancing || !originalText.trim()) return
    setEnhancing(true)
    try {
      // Whichever comes first ends the wait: the answer's callback or the end of the returned
      // promise. A request that returns nothing ends by its callback, and a rejection lands in the
      // `catch`.
      await new Promise<void>((resolve, reject) => {
        const answered = request(originalText, (newText) => {
          putAnswerInPlace(editor, originalText, newText, searchElsewhere)
          resolve()
        })
        answered?.then(resolve, reject)
      })
    } catch (error) {
      console.error('[MeetingNotesEditor] Enhance failed:', error)
    } finally {
      setEnhancing(false)
    }
  }

  return request && { enhance, isEnhancing }
}

export type SelectionEnhancer = ReturnType<typeof useEnhanceSelection>

function putAnswerInPlace(editor: Editor, originalText: string, newText: string, searchElsewhere: boolean): void {
  // The editor can be gone by the time the answer comes, and a blank answer must not wipe the
  // passage.
  if (editor.isDestroyed || !newText.trim()) return
  try {
    const { doc, selection } = editor.state
    // Compares text, not positions, so another selected passage with the same words counts as the
    // original.
    const isSelected = selectedText(editor) === originalText
    const range = isSelected ? selection : searchElsewhere && findLastRange(doc, originalText)
    if (!range) return
    // Closing the history group makes the replacement an Undo step of its own, apart from typing
    // just before it.
    editor
      .chain()
      .command(({ tr }) => Boolean(closeHistory(tr)))
      .insertContentAt({ from: range.from, to: range.to }, replacement(editor, range, newText), {
        updateSelection: isSelected,
      })
      .run()
    if (isSelected) editor.view.focus()
  } catch (error) {
    console.error('[MeetingNotesEditor] Replace failed:', error)
  }
}

/** One paragraph continues the line that it lands in. The model never saw the pictures, so they stay. */
function replacement({ state: { doc } }: Editor, { from, to }: Range, markdown: string): NotesNode[] {
  const pictures = leafBlocksOf(doc.cut(from, to).toJSON()).filter(({ type }) => type === 'image')
  const blocks = [...(readNotesMarkdown(markdown).content ?? []), ...pictures]
  const [first] = blocks
  // A lone paragraph gives up its wrapper, since inserting a block would split the sentence round
  // it. With a picture added there are two blocks, and both stay whole.
  return blocks.length === 1 && first?.type === 'paragraph' ? (first.content ?? []) : blocks
}
