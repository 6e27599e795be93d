/*
 * Joins the streamed pieces of one answer and hands on the whole text so far after each. The first
 * event that is neither an error nor content ends the reading with the service's final message.
 */
import { sendAIChatMessageStreaming } from '@renderer/lib/ai/chats/requests'
import { explainOrQuote } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import type { ChatMessage } from '@shared/cloud/ai-chat'
import { errorCode } from '@shared/errors'
import { recordingChatWords } from './words'

/** Returns the whole answer, which the service then has stored. Rejects with words for the person. */
export async function readAnswer(
  sessionId: string,
  question: string,
  onText: (answerSoFar: string) => void,
  signal: AbortSignal,
): Promise<Pick<ChatMessage, 'role' | 'content' | 'usage'>> {
  const { t } = getT(recordingChatWords)
  let answer = ''
  try {
    for await (const event of sendAIChatMessageStreaming(sessionId, question, signal)) {
      if (event.type === 'error') {
        throw new Error(event.error ? explainOrQuote(event.error, 'chat') : t('txChatAnswerFailed'))
      }
      if (event.type === 'content') {
        answer += event.content
        onText(answer)
        continue
      }
      // The final message's own content wins; the joined pieces step in only when it is empty.
      const { content, usage } = event.assistantMessage
      if (!(content || answer).trim()) throw new Error(t('txChatEmptyResponse'))
      return { role: 'assistant', content: content || answer, usage }
    }
  } catch (error) {
    const wasCut = ['TIMEOUT', 'STREAM_CUT'].includes(errorCode(error) ?? '')
    throw wasCut ? new Error(t('txChatCutOff'), { cause: error }) : error
  }
  // Reached when the stream ends without a final message, even if pieces of the answer have
  // already been shown.
  throw new Error(t('txChatCutOff'))
}
