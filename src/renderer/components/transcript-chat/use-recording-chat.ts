import type { LocalChatMessageRow } from '@bridge/namespaces/local-chat'
import {
  appendLocalChatMessage,
  getLocalTranscriptChatHistory,
  localChatIdOf,
} from '@renderer/lib/ai/chats/local-chats'
import { createChatSession, getRecordingChat, setChatModelProfile } from '@renderer/lib/ai/chats/requests'
import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import { ensureAIConsent } from '@renderer/lib/consent'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { addBreadcrumb } from '@renderer/lib/errors/reporting'
import { getT, type MessageKey, useT } from '@renderer/lib/i18n'
import { isLocalAiModel, LOCAL_AI_MODEL_AUTO, resolveLocalLlmId } from '@renderer/lib/local-mode/default-ai-model'
import { readReadyLlmIds } from '@renderer/lib/local-mode/language-models'
import { notify } from '@renderer/lib/notify'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { useDesktopSetting } from '@renderer/lib/settings'
import { askOnDevice } from '@renderer/meeting/ai/ask/ask-on-device'
import type { Citation, RecordingChat } from '@shared/cloud/ai-chat'
import type { AskModelProfile, ChatTurn } from '@shared/cloud/meeting-chat'
import { citeMoments } from '@shared/live-ai/cited-moments'
import { timedTranscriptText } from '@shared/summary/transcript-text'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import { type ChatChoice, defaultRecordingChatChoice } from './choice'
import { isDefaultAiModelChosen, markDefaultAiModelChosen } from './local-choice'
import { readAnswer } from './read-answer'
import { recordingChatWords } from './words'

export interface ShownMessage {
  role: ChatTurn['role']
  content: string
  citations: Citation[]
  /** Milliseconds since the epoch. */
  createdAt: number
}

export interface TranscriptChat {
  messages: ShownMessage[]
  /** It is known who can answer. */
  isLoaded: boolean
  models: { value: ChatChoice; label: string }[]
  selectedModel: ChatChoice
  setModel(choice: ChatChoice): void
  /** False when the question was not taken. */
  send(text: string): boolean
  stop(): void
  isPending: boolean
  /** The answer so far. */
  streamingText: string
  error: string | null
  /** Why nobody can answer. */
  disabledReason: string | null
  /** The way out is in the settings. */
  needsModel: boolean
  notice: string | null
}

interface Pending {
  question: ShownMessage
  answer: string
  controller: AbortController
}

type Word = MessageKey<typeof recordingChatWords>

const HAS_LETTER = /[\p{L}\p{N}]/u

export function useRecordingChat(recording: OpenRecording): TranscriptChat {
  const { id, detail, kept, title } = recording
  const { t } = useT(recordingChatWords)
  const queries = useQueryClient()
  const { isOnline } = useNetworkState()
  const defaultModel = useDesktopSetting('offline_default_ai_model')
  const [picked, pick] = useState<ChatChoice | null>(null)
  const [pending, setPending] = useState<Pending | null>(null)
  const [error, setError] = useState<string | null>(null)

  const userId = getCurrentUserId()
  const mediaId = kept === 'cloud' ? detail.mediaId : ''
  const cloudKey = ['recording-chat', mediaId]
  const localKey = ['recording-chat-here', id]
  const cloud = useQuery({ queryKey: cloudKey, queryFn: () => getRecordingChat(mediaId), enabled: mediaId !== '' })
  const here = useQuery({ queryKey: localKey, queryFn: () => getLocalTranscriptChatHistory(localChatIdOf(id)) })
  const ready = useQuery({
    queryKey: ['ready-language-models'],
    queryFn: () => readReadyLlmIds().catch(() => []),
    staleTime: 0,
  })

  const pickerValue = isLocalAiModel(defaultModel) ? defaultModel : LOCAL_AI_MODEL_AUTO
  const llmModelId = resolveLocalLlmId(pickerValue, ready.data ?? [])
  const localReady = llmModelId !== null && (ready.data ?? []).includes(llmModelId)
  const cloudAvailable = userId !== null && isOnline && mediaId !== ''
  const selected =
    picked ??
    defaultRecordingChatChoice({
      localReady,
      cloudAvailable,
      localChosen: isLocalAiModel(defaultModel) && isDefaultAiModelChosen(),
      storedProfile: cloud.data?.session?.modelProfile ?? null,
    })

  const disabled = disabledReasonOf()
  useWarmUp(selected === 'local' && localReady ? llmModelId : null)
  const running = useRef<AbortController>(null)
  useEffect(() => () => running.current?.abort(), [])

  function disabledReasonOf(): Word | null {
    if (ready.isPending || localReady || cloudAvailable) return hasWords() ? null : 'txChatNoWords'
    if (userId === null) return 'txChatSignIn'
    return kept === 'local' ? 'txChatKeptHere' : 'txChatOffline'
  }

  function hasWords(): boolean {
    return detail.fullText.trim() !== '' || detail.segments.length > 0
  }

  const messages = [
    ...(cloud.data?.messages ?? []).map(({ createdAt, usage, ...message }) => ({
      ...message,
      citations: usage?.citations ?? [],
      createdAt: Date.parse(createdAt),
    })),
    ...(here.data ?? []).map(({ role, content, created_at }) => {
      const cited = role === 'assistant' ? citeMoments(content, { id, title }) : { content, citations: [] }
      return { role, ...cited, createdAt: created_at }
    }),
  ].sort((a, b) => a.createdAt - b.createdAt)

  function send(text: string): boolean {
    const question = text.trim()
    if (!question || pending || disabled) return false
    if (!HAS_LETTER.test(question)) {
      notify('error', t('txChatNeedsLetter'))
      return false
    }
    const controller = new AbortController()
    running.current = controller
    const asked: ShownMessage = { role: 'user', content: question, citations: [], createdAt: Date.now() }
    setPending({ question: asked, answer: '', controller })
    setError(null)
    const onText = (answer: string) => setPending((current) => current && { ...current, answer })
    const run =
      selected === 'local'
        ? askHere(question, onText, controller.signal)
        : askCloud(question, onText, controller.signal)
    run
      .catch((failure: Error) => {
        if (controller.signal.aborted) return
        console.warn('[TranscriptChat] answer failed:', failure.message)
        setError(failure.message || getT(recordingChatWords).t('txChatAnswerFailed'))
      })
      .finally(() => setPending(null))
    return true
  }

  async function askHere(question: string, onText: (answer: string) => void, signal: AbortSignal): Promise<void> {
    const chatHistory = messages.map(({ role, content }) => ({ role, text: content }))
    const request = { question, transcriptText: timedTranscriptText(detail), chatHistory }
    const answer = await askOnDevice(pickerValue, request, { signal, onChunk: onText })
    if (signal.aborted) return
    if (answer.outcome !== 'answered') throw new Error(answer.error ?? answer.text)
    const said = [
      { role: 'user' as const, content: question },
      { role: 'assistant' as const, content: answer.text },
    ]
    // They stay on screen also when they could not be stored.
    const rows = said.map((message) => ({ ...message, created_at: Date.now() }) as LocalChatMessageRow)
    queries.setQueryData<LocalChatMessageRow[]>(localKey, (earlier = []) => [...earlier, ...rows])
    const session = userId ? { userId, title, sourceTranscriptId: id, modelUsed: pickerValue } : undefined
    for (const message of said) await appendLocalChatMessage({ ...message, sessionId: localChatIdOf(id), session })
  }

  async function askCloud(question: string, onText: (answer: string) => void, signal: AbortSignal): Promise<void> {
    if (!(await ensureAIConsent(t('aiChatConsentReason')))) throw new Error(t('aiChatConsentDisabled'))
    signal.throwIfAborted()
    const profile = selected as AskModelProfile
    const chatSessionId =
      cloud.data?.session?.id ?? (await createChatSession({ transcriptIds: [id], modelProfile: profile })).chatSessionId
    if (!chatSessionId) throw new Error(t('txChatAnswerFailed'))
    try {
      await readAnswer(chatSessionId, question, onText, signal)
    } finally {
      // The service has kept the question, also without an answer.
      await queries.invalidateQueries({ queryKey: cloudKey })
    }
  }

  function setModel(choice: ChatChoice) {
    pick(choice)
    if (choice === 'local') return markDefaultAiModelChosen()
    const session = cloud.data?.session
    if (!session) return
    setChatModelProfile(session.id, choice).then(
      () =>
        queries.setQueryData<RecordingChat>(
          cloudKey,
          (chat) => chat && { ...chat, session: { ...session, modelProfile: choice } },
        ),
      () => notify('error', t('txChatModelChangeFailed')),
    )
  }

  const isAnsweredByLocalOnly = selected === 'local' && !cloudAvailable && kept === 'cloud'
  return {
    messages: pending
      ? [...messages.filter((message) => message.createdAt < pending.question.createdAt), pending.question]
      : messages,
    isLoaded: !ready.isPending && !cloud.isLoading,
    models: [
      ...(localReady ? [{ value: 'local' as const, label: t('txChatModelLocal') }] : []),
      ...(cloudAvailable
        ? [
            { value: 'fast' as const, label: t('txChatModelFast') },
            { value: 'thorough' as const, label: t('txChatModelThorough') },
          ]
        : []),
    ],
    selectedModel: selected,
    setModel,
    send,
    stop: () => pending?.controller.abort(),
    isPending: pending !== null,
    streamingText: pending?.answer ?? '',
    error,
    disabledReason: disabled && t(disabled),
    needsModel: disabled === 'txChatKeptHere' || disabled === 'txChatOffline',
    notice: isAnsweredByLocalOnly ? t('txChatLocalInstead') : null,
  }
}

/** Loads the model while the person still writes the question. */
function useWarmUp(llmModelId: string | null): void {
  useEffect(() => {
    if (!llmModelId) return
    const startedAt = Date.now()
    const report = (error: string) =>
      addBreadcrumb({
        category: 'offline-llm',
        level: 'warning',
        message: 'offline_llm_warmup_failed',
        data: { modelId: llmModelId, error, elapsedMs: Date.now() - startedAt },
      })
    desktop.offline.transcribe
      .llmWarmup({ llmModelId })
      .then((reply) => reply.ok || report(reply.error))
      .catch((error) => {
        logFailure('[TranscriptChat] warm-up:')(error)
        report(String(error))
      })
  }, [llmModelId])
}
