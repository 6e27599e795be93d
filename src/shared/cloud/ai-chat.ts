import type { Milliseconds } from '../time/durations'
import type { AskModelProfile, ChatTurn } from './meeting-chat'

/** A moment of a recording that an answer refers to, as "[1]" in its text. */
export interface Citation {
  transcriptId: string
  transcriptTitle: string
  startMs: Milliseconds
  endMs: Milliseconds
  refNumber: number
  quoteSnippet?: string
  /** The quote of older answers. */
  text?: string
  /** Set where nobody said it: it is read there. */
  tab?: 'summary' | 'notes'
}

export interface ChatMessage {
  id: string
  role: ChatTurn['role']
  /** Markdown. */
  content: string
  createdAt: string
  usage?: { citations: Citation[] } | null
}

export type ChatScope = 'single_transcript' | 'multi_transcript' | 'cross_meeting'

/** An item of `GET /ai-chat/sessions`, newest first. */
export interface ChatSession {
  id: string
  title: string | null
  scopeType: ChatScope
  modelProfile: AskModelProfile
  contextMode: 'auto'
  sourceCount: number
  messageCount: number
  hasNotes: boolean
  isShared: boolean
  isOwner: boolean
  isLinkShared: boolean
  recipientCount: number
  canEdit: boolean
  sources: { sourceId: string; sourceTitle: string }[]
  createdAt: string
  updatedAt: string
  projectId?: string | null
}

export interface ChatSessionsPage {
  sessions: ChatSession[]
  nextCursor?: string
}

/** `POST /ai-chat/sessions`: about these recordings, a collection, or everything in the account. */
export type NewChatSession = { modelProfile: AskModelProfile; contextMode?: 'auto' } & (
  | { transcriptIds: string[] }
  | { projectId: string; title?: string }
  | { scopeType: 'cross_meeting' }
)

/** `GET /ai-chat/sessions/:id` */
export interface ChatSessionDetail extends ChatSession {
  messages: ChatMessage[]
}

/** `GET /ai-chat/sessions/:id/notes`, and `PUT` with the text alone. */
export interface ChatNotesReply {
  notes: { contentMarkdown: string } | null
}

export interface CreatedChatSession {
  chatSessionId: string
  title: string | null
  sources: ChatSession['sources']
}

/** `GET /transcribe/:mediaId/chat`. `session` is null until the recording's first question. */
export interface RecordingChat {
  session: { id: string; modelProfile?: AskModelProfile } | null
  messages: Omit<ChatMessage, 'id'>[]
}

/** `POST /ai-chat/sessions/:id/messages/stream`: events without a name, the last of them `done` or `error`. */
export type ChatStreamEvent =
  | { type: 'content'; content: string }
  | { type: 'done'; assistantMessage: ChatMessage; userMessage: { id: string } }
  | { type: 'error'; error: string }
