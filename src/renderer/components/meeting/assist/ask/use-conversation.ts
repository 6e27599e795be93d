import { askAboutMeeting } from '@renderer/meeting/ai/ask/ask-meeting'
import { Conversation } from '@renderer/meeting/ai/ask/conversation'
import type { EditableNotes } from '@renderer/meeting/ai/ask/edit-notes'
import { isEditRequest } from '@renderer/meeting/ai/ask/edit-prompt'
import { commandLabel, type SlashCommand } from '@renderer/meeting/ai/ask/slash-commands'
import { transcriptLengthOf } from '@renderer/meeting/ai/ask/transcript'
import type { AskPhase, AskQuestionHandler } from '@renderer/meeting/ai/ask/types'
import { attendeeDisplayName } from '@renderer/meeting/state/attendees'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingNotes } from '@renderer/meeting/state/notes'
import { stripBase64ImagesForLLM } from '@shared/notes/pictures'
import { useEffect, useMemo, useRef } from 'react'
import { useStore } from 'zustand'

export interface ConversationOptions {
  /** Default: `askAboutMeeting`. */
  onAskQuestion?: AskQuestionHandler
  /** Default: what the person typed. */
  getCurrentNotes?(): string
  /** With it, the notes can be rewritten after the meeting. Replace them as one step of Undo. */
  onNotesEdited?(markdown: string): void
}

export function useConversation(meetingSessionId: string | null, phase: AskPhase, options: ConversationOptions) {
  // An answer ends many renders after its question.
  const latest = useRef(options)
  useEffect(() => {
    latest.current = options
  })
  const conversation = useMemo(
    () => new Conversation(meetingSessionId, (...args) => (latest.current.onAskQuestion ?? askAboutMeeting)(...args)),
    [meetingSessionId],
  )
  useEffect(() => {
    void conversation.load()
    return () => conversation.stop()
  }, [conversation])

  const isAnswering = useStore(conversation.store, () => conversation.isAnswering)
  const isEmpty = useStore(conversation.store, ({ messages }) => messages.length === 0)
  const canEdit = phase === 'after' && options.onNotesEdited !== undefined
  const notes: EditableNotes = {
    read: () => (latest.current.getCurrentNotes ?? getMeetingNotes)(),
    replace: (markdown) => latest.current.onNotesEdited?.(markdown),
  }

  function ask(
    text: string,
    { catchUp = false, isEdit = isEditRequest(text, conversation.endsWithModelText) } = {},
  ): void {
    void conversation.ask({ text, catchUp, notesToEdit: canEdit && isEdit ? notes : undefined })
  }

  function runCommand(command: SlashCommand): void {
    const { transcriptTurns, title, attendees } = useMeetingStore.getState()
    const prompt = command.execute({
      transcriptLength: transcriptLengthOf(transcriptTurns),
      notesContent: stripBase64ImagesForLLM(notes.read()),
      meetingTitle: title,
      attendees: attendees.map(attendeeDisplayName),
    })
    void conversation.ask({ text: commandLabel(command), prompt })
  }

  return { conversation, isAnswering, isEmpty, canEdit, ask, runCommand }
}
