/*
 * Ties a component to the conversation of a meeting: it loads it, leaves it, passes on the options
 * and reads its state. Typed questions and slash commands both end in conversation.ask, but only
 * typed ones can be requests to edit the notes.
 */
import { type ConversationOptions, conversationOf } from '@renderer/meeting/ai/ask/conversation'
import { isEditRequest } from '@renderer/meeting/ai/ask/edit-prompt'
import { commandLabel, type SlashCommand } from '@renderer/meeting/ai/ask/slash-commands'
import { transcriptLengthOf } from '@renderer/meeting/ai/ask/transcript'
import type { AskPhase } from '@renderer/meeting/ai/ask/types'
import { attendeeDisplayName } from '@renderer/meeting/state/attendees'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { stripBase64ImagesForLLM } from '@shared/notes/pictures'
import { useEffect, useMemo } from 'react'
import { useStore } from 'zustand'

export function useConversation(meetingSessionId: string | null, phase: AskPhase, options: ConversationOptions) {
  const conversation = useMemo(() => conversationOf(meetingSessionId), [meetingSessionId])
  // Has no dependency list, so it runs after every render and the conversation sees the newest
  // callbacks. It stands before the loading effect, because effects run in order and the options
  // must be there first.
  useEffect(() => {
    conversation.options = options
  })
  useEffect(() => {
    void conversation.load()
    return () => conversation.leave()
  }, [conversation])

  // The selector reads the conversation itself; the store serves as the signal to look again.
  const isAnswering = useStore(conversation.store, () => conversation.isAnswering)
  const draft = useStore(conversation.store, (state) => state.draft)
  const isEmpty = useStore(conversation.store, ({ messages }) => messages.length === 0)
  const canEdit = phase === 'after' && options.onNotesEdited !== undefined

  // Unless the caller says otherwise, the text and the end of the conversation decide whether this
  // is an edit. Even then it counts as one only where canEdit holds.
  function ask(
    text: string,
    { catchUp = false, isEdit = isEditRequest(text, conversation.endsWithModelText) } = {},
  ): void {
    void conversation.ask({ text, catchUp, isEdit: canEdit && isEdit })
  }

  function runCommand(command: SlashCommand): void {
    // Read at the moment of the call, without subscribing, so that new words do not redraw the
    // component.
    const { transcriptTurns, title, attendees } = useMeetingStore.getState()
    const prompt = command.execute({
      transcriptLength: transcriptLengthOf(transcriptTurns),
      notesContent: stripBase64ImagesForLLM(conversation.notes.read()),
      meetingTitle: title,
      attendees: attendees.map(attendeeDisplayName),
    })
    // The conversation gets the short label as text, and the full prompt separately.
    void conversation.ask({ text: commandLabel(command), prompt })
  }

  return { conversation, isAnswering, draft, isEmpty, canEdit, ask, runCommand }
}
