/*
 * Holds the English texts of the question bar in one set, which its components read through useT.
 * Part of them comes from the sets for asking and for Local Mode, so that shared phrases have one
 * source.
 */
import { defineWords } from '@renderer/lib/i18n/define'
import { localModeWords } from '@renderer/lib/local-mode/words'
import { askWords } from '@renderer/meeting/ai/ask/words'

/**
 * The spread comes first, so an entry below with the same key would replace the shared one. A name
 * in braces, such as {time}, is filled in by the caller of t.
 */
export const askBarWords = defineWords('desktop', {
  ...askWords.messages,
  meetingAskBox: 'Ask about this meeting',
  meetingAskPlaceholder: 'Ask anything, or type /',
  meetingAskPlaceholderAfter: 'Ask, or say what to change in the notes',
  meetingAskSend: 'Send',
  meetingAskStop: 'Stop answering',
  meetingAskThinking: 'Thinking...',
  localAiOnCpu: localModeWords.messages.localAiOnCpu,
  meetingAskStopped: 'Stopped',
  meetingAskAnswered: 'The answer is ready.',
  meetingAskOnThisComputer: 'On this computer',
  meetingAskConversation: 'Questions and answers',
  meetingAskChips: 'Suggested questions',
  meetingAskCommands: 'Commands',
  meetingAskAddToNotes: 'Add to notes',
  meetingAskAddedToNotes: 'Added to notes',
  meetingAskDeleteQuestion: 'Delete question',
  meetingAskDeleteAnswer: 'Delete answer',
  meetingAskOpenLocalMode: 'Open Local Mode',
  meetingAskShowInTranscript: 'Show {time} in the transcript',
  meetingAskCloudChoice: 'Cloud AI for this meeting',
  meetingAskCloudChoiceReason:
    'Cloud AI reads the words and notes of this meeting, to answer questions and to help with the notes.',
  meetingAskCloudChoiceFailed: 'The choice was not saved. Try again.',
})
