/*
 * Ties the life of a `NotesEditor` to a React component. A layout effect builds the editor once
 * the element of `surface` exists, and builds another when `readOnly` changes. What else may
 * change reaches the editor through the `latest` ref, which its callbacks read at the moment of
 * the call. The other effects depend on the `notes` state, so they run again for a new editor:
 * they label it, add the timestamp links and hand it to `onReady`.
 */
import { useT } from '@renderer/lib/i18n'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { NotesEditorProps } from '../contract'
import { notesWords } from '../words'
import type { SaveStatus } from './autosave'
import { createTimestampLinkPlugin, timestampLinkPluginKey } from './extensions/timestamp-links'
import { NotesEditor, type NotesEditorOptions } from './notes-editor'

declare global {
  interface WindowEventMap {
    /** The application is about to quit, and waits a moment for these. */
    quitting: CustomEvent<Promise<unknown>[]>
  }
}

type Setup = Omit<NotesEditorOptions, 'onChange' | 'onSaveStatus'>

/** Creates the editor in the element that gets `surface`. Of `setup`, `label`, `save`, `keep` and `readOnly` may change later. */
export function useNotesEditor(props: NotesEditorProps, setup: Setup) {
  const surface = useRef<HTMLDivElement>(null)
  const [notes, setNotes] = useState<NotesEditor | null>(null)
  const [saveStatus, setSaveStatus] = useState<SaveStatus>('idle')
  const latest = useRef({ ...props, ...setup })
  // Runs after every render, and stands before the effect that creates the editor: layout effects
  // run in their order, so a callback during creation already finds the props of this render.
  useLayoutEffect(() => {
    latest.current = { ...props, ...setup }
  })

  const { readOnly } = setup
  // When `readOnly` changes, `notes` is still the previous editor, and its text goes into the new
  // one.
  const create = useEffectEvent(
    (element: HTMLElement) =>
      new NotesEditor(element, {
        ...setup,
        markdown: notes?.getMarkdown() ?? setup.markdown,
        save: (editor) => latest.current.save(editor),
        keep: (editor) => latest.current.keep?.(editor),
        onChange: (readMarkdown) => latest.current.onChange?.(readMarkdown),
        onSaveStatus: setSaveStatus,
      }),
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: an editor for reading and one for writing are set up differently
  useLayoutEffect(() => {
    if (!surface.current) return
    const editor = create(surface.current)
    setNotes(editor)
    setSaveStatus('idle')
    return () => void editor.destroy()
  }, [readOnly])

  const { t } = useT(notesWords)
  const { label } = setup
  useEffect(() => notes?.relabel(label, t('notesLeaveByKey')), [notes, label, t])

  const hasTimestampLinks = Boolean(props.onTimestampClick)
  useEffect(() => {
    // If the links are switched on in the render that also changes `readOnly`, `notes` is the
    // destroyed editor here. The run for the new one follows.
    if (!notes || notes.isDestroyed || !hasTimestampLinks) return
    const { tiptap } = notes
    tiptap.registerPlugin(
      createTimestampLinkPlugin((time) => latest.current.onTimestampClick?.(time), !tiptap.isEditable),
    )
    return () => void tiptap.unregisterPlugin(timestampLinkPluginKey)
  }, [notes, hasTimestampLinks])

  useEffect(() => {
    if (!notes) return
    latest.current.onReady?.(notes)
    return () => latest.current.onReady?.(null)
  }, [notes])

  useWindowEvent('beforeunload', () => notes?.flush())
  useWindowEvent('quitting', ({ detail }) => notes && detail.push(notes.flush()))
  return { surface, notes, saveStatus }
}
