import { appendLocalChatMessage, getLocalChatOfRecording } from '@renderer/lib/ai/chats/local-chats'
import { CHAT_SESSIONS_KEY } from '@renderer/lib/ai/chats/sessions'
import { getEffectiveUiLanguage } from '@renderer/lib/i18n'
import { queryKeys } from '@renderer/lib/query-keys'
import { presentIdOf } from '@renderer/lib/reader/moved'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { askOnDevice } from '@renderer/meeting/ai/ask/ask-on-device'
import { useLateAnswers } from '@renderer/meeting/ai/ask/late-answers'
import { isAnswered } from '@shared/cloud/meeting-chat'
import { citeMoments, cutShort } from '@shared/live-ai/cited-moments'
import { localChatIdOf } from '@shared/recordings/transcript-chat-id'
import { timedTranscriptText } from '@shared/summary/transcript-text'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { type AskOptions, nextTime, type ShownMessage } from './thread'

type Said = Omit<ShownMessage, 'citations'> & { id?: string; chatId?: string }

interface LocalAskOptions extends AskOptions {
  pickerValue: string
  earlier: readonly Said[]
  onCpuRoute(): void
}

/** What the model on this computer was asked about a recording. It is kept here alone. */
export function useLocalThread({ id, here, title, detail }: OpenRecording) {
  const queries = useQueryClient()
  const userId = getCurrentUserId()
  const historyOf = (id: string) => ({
    queryKey: [...queryKeys.chatsHere, id, userId],
    queryFn: async (): Promise<Said[]> => {
      const rows = await getLocalChatOfRecording(id, userId)
      return rows.map(({ id, session_id, role, content, created_at }) => ({
        id,
        chatId: session_id,
        role,
        content,
        createdAt: created_at,
      }))
    },
  })
  const history = historyOf(id)
  const { data = [] } = useQuery(history)
  const stopLate = useLateAnswers((answers) => answers[data.at(-1)?.id ?? ''])

  /** Also shows what can't be stored. Only a question begins a chat: the recording of a late answer may be deleted. */
  async function add(role: Said['role'], content: string, modelUsed?: string): Promise<void> {
    // The recording may have got its cloud id since it was asked about.
    const sourceTranscriptId = presentIdOf(id)
    const { queryKey } = historyOf(sourceTranscriptId)
    // A read that began earlier would take the message off the screen again.
    await queries.cancelQueries({ queryKey })
    queries.setQueryData<Said[]>(queryKey, (said = []) => [...said, { role, content, createdAt: nextTime(said) }])
    const session = userId && modelUsed ? { userId, title, sourceTranscriptId, modelUsed } : undefined
    await appendLocalChatMessage({ role, content, sessionId: localChatIdOf(sourceTranscriptId, userId), session })
    void queries.invalidateQueries({ queryKey: CHAT_SESSIONS_KEY })
  }

  async function ask(
    question: string,
    { pickerValue, earlier, signal, onText, onCpuRoute }: LocalAskOptions,
  ): Promise<void> {
    await queries.ensureQueryData(history)
    await add('user', question, pickerValue)
    const request = {
      question,
      transcriptText: timedTranscriptText(detail),
      chatHistory: earlier.filter(isAnswered).map(({ role, content }) => ({ role, text: content })),
      language: getEffectiveUiLanguage(),
    }
    const { outcome, text, error } = await askOnDevice(pickerValue, request, {
      signal,
      onChunk: onText,
      onCpuRoute,
      clientStagingId: here ?? undefined,
    })
    if (outcome === 'failed' || outcome === 'notice') throw new Error(error ?? text)
    if (text) await add('assistant', outcome === 'stopped' ? cutShort(text) : text)
  }

  const messages = data.map(
    (message): ShownMessage => ({
      ...message,
      ...(message.role === 'assistant' ? citeMoments(message.content, { id, title }) : { citations: [] }),
    }),
  )
  const last = data.at(-1)
  return {
    messages,
    /** In which the last message stands: the recording's own chat, or that of its live meeting. */
    chatId: last ? (last.chatId ?? localChatIdOf(presentIdOf(id), userId)) : null,
    /** Given while the last question, from the live meeting, is still being answered. */
    stopLate,
    ask,
  }
}
