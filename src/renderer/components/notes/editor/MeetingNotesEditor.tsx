import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingNotes, setMeetingNotes } from '@renderer/meeting/state/notes'
import { parseNoteLineTimes, serializeNoteLineTimes } from '@shared/notes/line-times'
import { type Milliseconds, toMilliseconds } from '@shared/time/durations'
import type { EditorState } from '@tiptap/pm/state'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type MeetingNotesEditorProps, NOTES_SAVED_EVENT } from '../contract'
import { notesWords } from '../words'
import { EditorFrame } from './EditorFrame'
import { Autocorrect } from './extensions/autocorrect'
import { NoteLineTimes, type NoteLineTimesMeta, noteLineTimesKey } from './extensions/line-times'
import { getPictureFile } from './extensions/own-image'
import type { NotesEditor } from './notes-editor'
import { SentPictures } from './sent-pictures'
import { useNotesEditor } from './use-notes-editor'

/** The person's own notes beside a running meeting. It saves them on this computer by itself. */
export function MeetingNotesEditor(props: MeetingNotesEditorProps) {
  const { initialContent, meetingSessionId, lineTimesOn = false, autoFocus = false } = props
  const { t } = useT(notesWords)
  // Until the stored times are in, a save carries none, and so keeps them.
  const hasStoredTimes = useRef(false)
  const [pictures] = useState(() => new SentPictures(initialContent))

  async function saveNotes(editor: NotesEditor, state: EditorState, timesJson?: string) {
    const { doc, lengths } = pictures.nameIn(state.doc)
    await desktop.notes.save(meetingSessionId, editor.getMarkdown(state, doc), timesJson, lengths)
  }

  async function save(editor: NotesEditor) {
    const { state } = editor.tiptap
    const times = hasStoredTimes.current && noteLineTimesKey.getState(state)
    const timesJson = times ? serializeNoteLineTimes(times.entries) : undefined
    try {
      const unsent = pictures.unsentIn(state.doc)
      if (unsent.size > 0) {
        // A crash while a picture is still on its way takes no words.
        const words = pictures.leaveOut(unsent, state)
        const fileOf = (source: string) => getPictureFile(editor.tiptap, source)
        await Promise.all([words && saveNotes(editor, words), pictures.send(unsent, fileOf)])
      }
      await saveNotes(editor, state, timesJson)
      pictures.markStored(state.doc)
    } catch (error) {
      pictures.forget()
      throw error
    }
    window.dispatchEvent(new Event(NOTES_SAVED_EVENT))
  }

  // Above the editor's own effect, so that it comes first.
  useLayoutEffect(() => {
    pictures.isClosing = false
    return () => {
      pictures.isClosing = true
    }
  }, [pictures])

  const editor = useNotesEditor(props, {
    markdown: initialContent,
    label: t('notesOwn'),
    extensions: [Autocorrect, ...(lineTimesOn ? [NoteLineTimes.configure({ getNowMs: meetingClock })] : [])],
    save,
    onClosed: () => pictures.forget(),
    onLatePicture: (picture) => addToClosedNotes(meetingSessionId, picture),
  })
  const { notes } = editor
  // The parts that are still to be sent would come too late.
  useWindowEvent('beforeunload', () => {
    if (notes && pictures.isSending) void desktop.notes.save(meetingSessionId, notes.getMarkdown())
  })

  useEffect(() => {
    if (!notes || !lineTimesOn) return
    hasStoredTimes.current = false
    desktop.notes.load(meetingSessionId).then((row) => {
      if (notes.isDestroyed) return
      const meta: NoteLineTimesMeta = { stored: parseNoteLineTimes(row?.line_times_json) }
      notes.tiptap.commands.setMeta(noteLineTimesKey, meta)
      hasStoredTimes.current = true
    }, logFailure('[MeetingNotesEditor] Loading the line times failed:'))
  }, [notes, lineTimesOn, meetingSessionId])

  useEffect(() => {
    if (autoFocus) notes?.focus()
  }, [notes, autoFocus])

  return <EditorFrame {...props} {...editor} kind="own" hasTimeMargin={lineTimesOn} />
}

/** Whoever pastes a picture and leaves at once finds it at the end. */
function addToClosedNotes(meetingSessionId: string, markdown: string): void {
  if (useMeetingStore.getState().meetingSessionId !== meetingSessionId) return
  const notes = `${getMeetingNotes()}\n\n${markdown}`.trim()
  setMeetingNotes(notes)
  desktop.notes.save(meetingSessionId, notes).catch(logFailure('[MeetingNotesEditor] A late picture was not saved:'))
}

function meetingClock(): Milliseconds | null {
  const { status, duration } = useMeetingStore.getState()
  return isLiveMeetingStatus(status) ? toMilliseconds(duration) : null
}
