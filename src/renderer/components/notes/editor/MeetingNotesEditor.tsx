import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { isFocusUnplaced } from '@renderer/lib/navigation/page-focus'
import { storePicture } from '@renderer/lib/note-pictures'
import { takeEarlyNotes } from '@renderer/meeting/state/early-notes'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { addComingPicture, addToClosedNotes } from '@renderer/meeting/state/notes'
import { parseNoteLineTimes, serializeNoteLineTimes } from '@shared/notes/line-times'
import { type Milliseconds, toMilliseconds } from '@shared/time/durations'
import { useEffect, useRef } from 'react'
import { type MeetingNotesEditorProps, NOTES_SAVED_EVENT } from '../contract'
import { notesWords } from '../words'
import { EditorFrame } from './EditorFrame'
import { Autocorrect } from './extensions/autocorrect'
import { NoteLineTimes, type NoteLineTimesMeta, noteLineTimesKey } from './extensions/line-times'
import type { NotesEditor } from './notes-editor'
import { storeEmbeddedPictures } from './stored-pictures'
import { useNotesEditor } from './use-notes-editor'

/** For whoever comes back, or goes to the other page of the meeting and types on at once. */
let lastClosed = { meetingSessionId: '', cursor: 0, times: '' }

/** The person's own notes beside a running meeting. It saves them on this computer by itself. */
export function MeetingNotesEditor(props: MeetingNotesEditorProps) {
  const { initialContent, meetingSessionId, lineTimesOn = false } = props
  const { t } = useT(notesWords)
  // Until the stored times are in, a save carries none, and so keeps them.
  const hasStoredTimes = useRef(false)
  const wasSavedWithoutTimes = useRef(false)

  async function save(editor: NotesEditor) {
    const { tiptap } = editor
    const times = hasStoredTimes.current && noteLineTimesKey.getState(tiptap.state)
    wasSavedWithoutTimes.current = !times
    const timesJson = times ? serializeNoteLineTimes(times.entries) : undefined
    await desktop.notes.save(meetingSessionId, editor.getMarkdown(), timesJson)
    window.dispatchEvent(new Event(NOTES_SAVED_EVENT))
    const stillEmbedded = logFailure('[MeetingNotesEditor] a picture stays in the text for now:')
    if (!tiptap.isDestroyed) await storeEmbeddedPictures(meetingSessionId, tiptap).catch(stillEmbedded)
  }

  const editor = useNotesEditor(props, {
    markdown: initialContent,
    label: t('notesOwn'),
    extensions: [Autocorrect, ...(lineTimesOn ? [NoteLineTimes.configure({ getNowMs: meetingClock })] : [])],
    save,
    storePicture: (file) => storePicture(meetingSessionId, file.type, file),
    onPictureComing: addComingPicture,
    // Whoever pastes a picture and leaves at once finds it at the end.
    onLatePicture(picture) {
      if (useMeetingStore.getState().meetingSessionId === meetingSessionId) addToClosedNotes(picture)
    },
  })
  const { notes } = editor

  useEffect(() => {
    if (!notes || !lineTimesOn) return
    hasStoredTimes.current = wasSavedWithoutTimes.current = false
    desktop.notes.load(meetingSessionId).then((row) => {
      if (notes.isDestroyed) return
      const meta: NoteLineTimesMeta = { stored: parseNoteLineTimes(row?.line_times_json) }
      notes.tiptap.commands.setMeta(noteLineTimesKey, meta)
      hasStoredTimes.current = true
      // Whoever has typed their only line by then would never get its time.
      if (wasSavedWithoutTimes.current) notes.saveSoon()
    }, logFailure('[MeetingNotesEditor] Loading the line times failed:'))
  }, [notes, lineTimesOn, meetingSessionId])

  useEffect(() => {
    if (!notes) return
    const { tiptap } = notes
    if (lastClosed.meetingSessionId === meetingSessionId) {
      const meta: NoteLineTimesMeta = { stored: parseNoteLineTimes(lastClosed.times) }
      tiptap.chain().setMeta(noteLineTimesKey, meta).setTextSelection(lastClosed.cursor).scrollIntoView().run()
    }
    return () => {
      const { state } = tiptap
      const times = serializeNoteLineTimes(noteLineTimesKey.getState(state)?.entries ?? [])
      lastClosed = { meetingSessionId, cursor: state.selection.head, times }
    }
  }, [notes, meetingSessionId])

  useEffect(() => {
    if (!notes) return
    // The editor may arrive late, when the person is already typing the title.
    if (isFocusUnplaced()) notes.focus()
    return takeEarlyNotes((text, hasFocus) => {
      notes.typeAtEnd(text)
      if (hasFocus) notes.focus()
    })
  }, [notes])

  return <EditorFrame {...props} {...editor} kind="own" hasTimeMargin={lineTimesOn} />
}

function meetingClock(): Milliseconds | null {
  const { status, duration } = useMeetingStore.getState()
  return isLiveMeetingStatus(status) ? toMilliseconds(duration) : null
}
