/** Questions that this computer answers. Neither they nor their answers leave it. */
import type { SearchedRecordings } from '@bridge/namespaces/offline/ask-all'
import { getMyName } from '@renderer/lib/account/use-my-name'
import { type AskComputerMeta, decodeAnswer, encodeAnswer } from '@renderer/lib/ai/answer-meta'
import { appendLocalChatMessage, getLocalTranscriptChatHistory } from '@renderer/lib/ai/chats/local-chats'
import { CHAT_SESSIONS_KEY } from '@renderer/lib/ai/chats/sessions'
import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { LOCAL_AI_MODEL_AUTO } from '@renderer/lib/local-mode/default-ai-model'
import { findLocalLlmId } from '@renderer/lib/local-mode/language-models'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { answerOnDevice } from '@renderer/meeting/ai/ask/ask-on-device'
import type { AskPassage } from '@shared/ask/choose'
import { citePassages, passagesPrompt, withForgottenMarkers } from '@shared/ask/prompt'
import { type ChatTurn, isAnswered } from '@shared/cloud/meeting-chat'
import { cutShort } from '@shared/live-ai/cited-moments'
import { askedInMessage } from '@shared/text/prompt-template'
import { useQuery } from '@tanstack/react-query'
import { type AnswerOptions, type AnswerQuestion, NoModelError } from './runs'
import type { AskMessage } from './Thread'
import { askWords } from './words'

const MOST_READ = 5
const TITLE_CHARS = 80

const turnsKey = (chatId: string) => ['ask-turns-here', chatId, getCurrentUserId()]

/** What was asked and answered here, under the id of a chat of this computer or of the cloud. */
export function useTurnsHere(chatId: string) {
  return useQuery({ queryKey: turnsKey(chatId), queryFn: () => readTurns(chatId) })
}

export async function readTurns(chatId: string): Promise<AskMessage[]> {
  const rows = await getLocalTranscriptChatHistory(chatId)
  return rows.map(({ id, role, content, created_at }) => {
    const { text, meta } = decodeAnswer(content)
    return { id, role, content: text, createdAt: created_at, citations: meta?.citations ?? [], meta, by: 'local' }
  })
}

/** Over everything that this computer has the words of. */
export function answerOverComputer(chatId: string): AnswerQuestion {
  return async (question, options) => {
    const earlier = (await readTurns(chatId)).filter(isAnswered)
    const isAsked = await storeQuestion(chatId, question)
    const llmModelId = await requireModel()
    const previousQuestion = earlier.findLast(({ role }) => role === 'user')?.content
    const found = await desktop.offline.askAll.search({ question, previousQuestion, llmModelId })
    if (!found.ok) throw new Error(getT(askWords).t('v2AskNotSearched'))
    const { passages, searched } = found
    await answerFromPassages(chatId, question, { passages, searched, history: earlier, options, isAsked })
  }
}

interface PassagesToAnswerFrom {
  passages: AskPassage[]
  searched: SearchedRecordings
  history: readonly AskMessage[]
  options: AnswerOptions
  /** The question is stored already. */
  isAsked: boolean
}

export async function answerFromPassages(
  chatId: string,
  question: string,
  { passages, searched, history, options, isAsked }: PassagesToAnswerFrom,
): Promise<void> {
  const { t } = getT(askWords)
  const { signal, onText, onCpuRoute } = options
  const titleOf = ({ title, kind }: AskPassage) => {
    const name = title || t('v2AskUntitled')
    if (kind === 'transcript') return name
    return t(kind === 'summary' ? 'v2AskSummaryOf' : 'v2AskNotesOf', { title: name })
  }
  const userId = getCurrentUserId()
  const store = async (text: string, meta: AskComputerMeta) => {
    // A sign-out stops the answer, and the next person may be there before it ends.
    if (getCurrentUserId() === userId) await storeAnswer(chatId, question, { text, meta }, isAsked)
  }
  // A model would only guess.
  if (passages.length === 0) return store(t('v2AskNothingSaid'), { v: 1, citations: [], read: [], searched })

  const turns = history.map(({ role, content }): ChatTurn => ({ role, text: content }))
  const prompt = passagesPrompt(question, passages, { history: turns, titleOf, askedBy: getMyName() })
  const onChunk = (text: string) => onText(citePassages(text, passages, titleOf).content)
  const { outcome, text, error } = await answerOnDevice(LOCAL_AI_MODEL_AUTO, prompt, { signal, onChunk, onCpuRoute })
  if (outcome === 'failed' || outcome === 'notice') throw new Error(error ?? text)
  // Stopped before its first word.
  if (!text) return signal.throwIfAborted()
  const { content, citations } = citePassages(withForgottenMarkers(text, passages), passages, titleOf)
  const cited = citations.flatMap(({ refNumber }) => passages[refNumber - 1] ?? [])
  await store(outcome === 'stopped' ? cutShort(content) : content, {
    v: 1,
    citations,
    read: recordingsOf(cited.length > 0 ? cited : passages, titleOf),
    searched,
  })
}

export async function requireModel(): Promise<string> {
  const llmModelId = await findLocalLlmId(LOCAL_AI_MODEL_AUTO)
  if (!llmModelId) throw new NoModelError(getT(askWords).t('v2AskLocalNotReady'))
  return llmModelId
}

function recordingsOf(passages: AskPassage[], titleOf: (passage: AskPassage) => string): AskComputerMeta['read'] {
  const first = new Map<string, AskPassage>()
  for (const passage of passages) if (!first.has(passage.recordingId)) first.set(passage.recordingId, passage)
  return [...first.values()].slice(0, MOST_READ).map((passage) => ({
    id: passage.recordingId,
    title: titleOf({ ...passage, kind: 'transcript' }),
    startMs: passage.startMs ?? 0,
    ...(passage.kind !== 'transcript' && { tab: passage.kind }),
  }))
}

/** Before its answer, so that it is not lost with it. Returns whether it worked. */
export function storeQuestion(chatId: string, question: string, sourceId?: string): Promise<boolean> {
  const userId = getCurrentUserId()
  const title = askedInMessage(question).slice(0, TITLE_CHARS)
  const session = userId ? { userId, title, sourceTranscriptId: sourceId, modelUsed: LOCAL_AI_MODEL_AUTO } : undefined
  return storeTurn({ sessionId: chatId, role: 'user', content: question, session })
}

async function storeTurn(turn: Parameters<typeof appendLocalChatMessage>[0]): Promise<boolean> {
  const { sessionId: chatId } = turn
  const { ok } = await appendLocalChatMessage(turn)
  // A read that began earlier lacks it, and as the chat's first one it would stand for the next.
  await queryClient.cancelQueries({ queryKey: turnsKey(chatId) })
  if (ok) await queryClient.invalidateQueries({ queryKey: turnsKey(chatId) })
  void queryClient.invalidateQueries({ queryKey: CHAT_SESSIONS_KEY })
  return ok
}

/** Both stay on screen also when they can't be stored. */
async function storeAnswer(
  chatId: string,
  question: string,
  { text, meta }: { text: string; meta: AskComputerMeta },
  isAsked: boolean,
): Promise<void> {
  const isStored =
    (isAsked || (await storeQuestion(chatId, question))) &&
    (await storeTurn({ sessionId: chatId, role: 'assistant', content: encodeAnswer(text, meta) }))
  if (isStored) return
  const now = Date.now()
  const asked = { id: `unsaved-q-${now}`, content: question, createdAt: now, citations: [], meta: null }
  const answer = { id: `unsaved-a-${now}`, content: text, createdAt: now + 1, citations: meta.citations, meta }
  queryClient.setQueryData<AskMessage[]>(turnsKey(chatId), (turns = []) => [
    ...turns,
    { ...asked, role: 'user', by: 'local' },
    { ...answer, role: 'assistant', by: 'local' },
  ])
  notify('warning', getT(askWords).t('v2AskLocalSaveFailed'))
}

/** Each time that the question was asked without getting an answer. */
export function findUnanswered<Message extends Pick<AskMessage, 'role' | 'content'>>(
  messages: readonly Message[],
  question: string,
): Message[] {
  return messages.filter((message, index) => message.content === question && !isAnswered(message, index, messages))
}

export async function removeQuestionHere(chatId: string, question: string): Promise<void> {
  const asked = findUnanswered(await readTurns(chatId), question)
  await Promise.all(asked.map(({ id }) => desktop.localChat.deleteMessage(id)))
  await queryClient.invalidateQueries({ queryKey: turnsKey(chatId) })
  void queryClient.invalidateQueries({ queryKey: CHAT_SESSIONS_KEY })
}
