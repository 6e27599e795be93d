import type { Citation } from '@shared/cloud/ai-chat'
import type { ChatTurn } from '@shared/cloud/meeting-chat'

export interface ShownMessage {
  role: ChatTurn['role']
  content: string
  citations: Citation[]
  /** Milliseconds since the epoch. */
  createdAt: number
}

export interface AskOptions {
  signal: AbortSignal
  onText(answerSoFar: string): void
}

/** Never before the last message: the service's clock may be ahead of this computer's. */
export function nextTime(messages: readonly Pick<ShownMessage, 'createdAt'>[]): number {
  return Math.max(Date.now(), (messages.at(-1)?.createdAt ?? 0) + 1)
}
