import { useT } from '@renderer/lib/i18n'
import { mergeNotes } from '@shared/notes/merge'
import { useEffect, useRef } from 'react'
import type { EnhancedNotesEditorProps } from '../contract'
import { notesWords } from '../words'
import { EditorFrame } from './EditorFrame'
import { getEditorMarkdown } from './editor-markdown'
import { getAiDecorationState } from './extensions/ai-decoration'
import type { NotesEditor } from './notes-editor'
import { useNotesEditor } from './use-notes-editor'

/** Notes that a model worked out, with its text shaded. The host saves them. */
export function EnhancedNotesEditor(props: EnhancedNotesEditorProps) {
  const { content, readOnly = false, onSave } = props
  const { t } = useT(notesWords)
  const loaded = useRef(content)
  // A host may hand back what was saved, by when the person has typed on.
  const lastSaved = useRef<string[]>([])

  function save(editor: NotesEditor) {
    const markdown = editor.getMarkdown()
    lastSaved.current = [...lastSaved.current.slice(-1), markdown]
    return onSave?.(markdown, getAiDecorationState(editor.tiptap)?.claimedIds ?? [])
  }

  const keep = (editor: NotesEditor) => props.onKeep?.(editor.getMarkdown())

  const label = props.label ?? t('notesEnhanced')
  const editor = useNotesEditor(props, { markdown: content, label, readOnly, save, keep })
  const { notes } = editor

  useEffect(() => {
    if (!notes || notes.isDestroyed || content === loaded.current) return
    const base = lastSaved.current.at(-1) ?? loaded.current
    loaded.current = content
    const isOwnText =
      lastSaved.current.includes(content) ||
      content === getEditorMarkdown(notes.tiptap.state.doc) ||
      content === notes.getMarkdown()
    if (isOwnText) return
    lastSaved.current = []
    if (!notes.hasUnsaved) return notes.setMarkdown(content, { isFromHost: true })
    // Nobody else has what was typed since.
    notes.setMarkdown(mergeNotes({ base, mine: notes.getMarkdown(), theirs: content }))
  }, [notes, content])

  return <EditorFrame {...props} {...editor} kind="enhanced" showsSaveStatus={Boolean(onSave)} />
}
