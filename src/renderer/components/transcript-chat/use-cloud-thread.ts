/*
 * Keeps the cloud's chat about one recording in the query cache and sends questions to it. A
 * question is added to the cached history at once and then passes the consent and privacy checks;
 * only after them is a session made, if there is none, and the answer read. The finished answer,
 * or what was written before a stop, is added in the same way. After a finished answer the history
 * is read again, so that the service's messages replace those added here.
 */
import { createChatSession, getTranscriptChatHistory, setChatModelProfile } from '@renderer/lib/ai/chats/requests'
import { CHAT_SESSIONS_KEY } from '@renderer/lib/ai/chats/sessions'
import { assertNotPrivate } from '@renderer/lib/cloud/may-leave'
import { ensureAIConsent } from '@renderer/lib/consent'
import { statusOf } from '@renderer/lib/errors/friendly'
import { useT } from '@renderer/lib/i18n'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { RecordingChat } from '@shared/cloud/ai-chat'
import type { AskModelProfile } from '@shared/cloud/meeting-chat'
import { citeMoments, cutShort } from '@shared/live-ai/cited-moments'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { readAnswer } from './read-answer'
import { type AskOptions, nextTime, type ShownMessage } from './thread'
import { recordingChatWords } from './words'

type Said = RecordingChat['messages'][number]

/** What the cloud was asked about a recording, and keeps. Of one that is kept on this computer it knows nothing. */
export function useCloudThread({ id, kept, detail, title }: OpenRecording) {
  const { t } = useT(recordingChatWords)
  const queries = useQueryClient()
  const mediaId = kept === 'cloud' ? detail.mediaId : ''
  const history = { queryKey: ['recording-chat', mediaId], queryFn: () => getTranscriptChatHistory(mediaId) }
  const { data, isLoading, isError, refetch } = useQuery({ ...history, enabled: mediaId !== '' })

  function change(changed: (chat: RecordingChat) => Partial<RecordingChat>) {
    // Does nothing until a history has been read, so ask has to load it before it adds the
    // question.
    queries.setQueryData<RecordingChat>(history.queryKey, (chat) => chat && { ...chat, ...changed(chat) })
  }
  function add(message: Omit<Said, 'createdAt'>) {
    change(({ messages }) => {
      // If the last message is stamped 12:00:05 and the clock here says 12:00:03, the new one gets
      // 12:00:05.001.
      const createdAt = new Date(nextTime(messages.map(toShown))).toISOString()
      return { messages: [...messages, { ...message, createdAt }] }
    })
  }

  async function ask(
    question: string,
    { modelProfile, signal, onText }: AskOptions & { modelProfile: AskModelProfile },
  ): Promise<void> {
    // Only the history tells the session, and a second one would hide the first.
    const { session } = await queries.ensureQueryData(history)
    // A read that is still under way would finish without the new question and write over it.
    await queries.cancelQueries({ queryKey: history.queryKey })
    add({ role: 'user', content: question })
    if (!(await ensureAIConsent(t('aiChatConsentReason')))) throw new Error(t('aiChatConsentDisabled'))
    // Time may have passed while the person was asked for consent, and a stop in between must not
    // lead to a session.
    signal.throwIfAborted()
    await assertNotPrivate([id]).catch((error: unknown) => {
      // It was made private while it was open. The page then offers the model on this computer.
      void queries.invalidateQueries({ queryKey: queryKeys.transcript(id) })
      throw new Error(t('txChatMadePrivate'), { cause: error })
    })
    const chatSessionId = session?.id ?? (await createChatSession({ transcriptIds: [id], modelProfile })).chatSessionId
    if (!chatSessionId) throw new Error(t('txChatAnswerFailed'))
    // The next question then finds this session in the cache and does not create another.
    if (!session) change(() => ({ session: { id: chatSessionId, modelProfile } }))

    let written = ''
    try {
      const follow = (answer: string) => {
        written = answer
        onText(answer)
      }
      add(await readAnswer(chatSessionId, question, follow, signal))
      void queries.invalidateQueries({ queryKey: history.queryKey })
      void queries.invalidateQueries({ queryKey: CHAT_SESSIONS_KEY })
    } catch (error) {
      // The service keeps as much of it.
      if (signal.aborted && written.trim()) {
        // Moments such as [0:05] are turned into citations here, because the service's own come
        // only with its final message.
        const { content, citations } = citeMoments(cutShort(written), { id, title })
        add({ role: 'assistant', content, usage: { citations } })
      }
      // Somebody deleted the chat: the next question begins another.
      if (statusOf(error) === 404) void queries.invalidateQueries({ queryKey: history.queryKey })
      throw error
    }
  }

  /** For the answers to come, also after a restart. */
  async function setModelProfile(modelProfile: AskModelProfile): Promise<void> {
    const session = data?.session
    // Without a session there is nothing to change; ask passes the profile on when it creates one,
    // but not with later questions.
    if (!session) return
    await setChatModelProfile(session.id, modelProfile)
    change(() => ({ session: { ...session, modelProfile } }))
  }

  return {
    messages: data?.messages.map(toShown) ?? [],
    chatId: data?.session?.id ?? null,
    modelProfile: data?.session?.modelProfile ?? null,
    isAvailable: mediaId !== '',
    isLoading,
    hasFailed: isError && !data,
    retry: () => void refetch(),
    ask,
    setModelProfile,
  }
}

function toShown({ createdAt, usage, ...message }: Said): ShownMessage {
  // The service's date text becomes milliseconds, and a message without usage gets an empty list
  // of citations.
  return { ...message, citations: usage?.citations ?? [], createdAt: new Date(createdAt).getTime() }
}
