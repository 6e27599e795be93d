export interface ChatTurn {
  role: 'user' | 'assistant'
  text: string
}

/**
 * For `filter`. False for a question whose answer failed, was stopped, or was deleted with a recording that it quoted: it
 * stays in its chat, and no model reads it with the next one.
 */
export function isAnswered<Turn extends Pick<ChatTurn, 'role'>>(
  turn: Turn,
  index: number,
  all: readonly Turn[],
): boolean {
  return turn.role === 'assistant' || all[index + 1]?.role === 'assistant'
}

export type AskModelProfile = 'fast' | 'thorough'

/** The `purpose` of "What did I miss?". */
export const CATCH_UP_PURPOSE = 'captions_catch_up'

/** `POST /meetings/ask-stream`, answered by a text stream. Text only, and no id: the service keeps nothing of it. */
export interface MeetingQuestion {
  question: string
  transcriptText: string
  chatHistory?: ChatTurn[]
  model?: string
  modelProfile?: AskModelProfile
  /** The code of the application's language. The answer is in it, unless it is English. */
  language?: string
  purpose?: string
}

/** `POST /meetings/:streamingSessionId/chat` */
export interface MeetingChatSaveInput {
  /** By it the message is deleted: `DELETE /meetings/chat/:id`. */
  id?: string
  role: ChatTurn['role']
  content: string
  model?: string
  inputChars?: number
  outputChars?: number
}

export interface SavedChatMessage {
  id: string
  createdAt: string
}

/** Listed by `GET /transcribe/:mediaId/chat`. */
export interface TranscriptChatMessage {
  role: ChatTurn['role']
  content: string
  createdAt: string
}
