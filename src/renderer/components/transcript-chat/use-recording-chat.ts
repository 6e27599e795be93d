/*
 * Joins two conversations about one recording, the cloud thread and the thread on this computer,
 * into a single list with one set of controls. A question goes through `send`, which takes or
 * refuses it, and `answer`, which hands it to the thread of the selected choice and lets the
 * growing text flow into the pending state. A question that comes before the model states are
 * known waits in `early`. One abort controller, held in a ref, is shared by `answer`, `stop` and
 * unmounting. The message list, the selected choice and the reason for being disabled are worked
 * out again on each render.
 */
import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import { useAIConsentStatus } from '@renderer/lib/consent/use-consent'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { explainOrQuote } from '@renderer/lib/errors'
import { addBreadcrumb } from '@renderer/lib/errors/reporting'
import { getT, type MessageKey, useT } from '@renderer/lib/i18n'
import { isDefaultAiModelChosen, markDefaultAiModelChosen } from '@renderer/lib/local-mode/default-ai-choice'
import { isLocalAiModel, LOCAL_AI_MODEL_AUTO, resolveLocalLlmId } from '@renderer/lib/local-mode/default-ai-model'
import { readyLocalLlmIds } from '@renderer/lib/local-mode/language-models'
import { useModelStates } from '@renderer/lib/local-mode/model-states'
import { notify } from '@renderer/lib/notify'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { useDesktopSetting } from '@renderer/lib/settings'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { type ChatChoice, defaultRecordingChatChoice } from './choice'
import type { ShownMessage } from './thread'
import { useCloudThread } from './use-cloud-thread'
import { useLocalThread } from './use-local-thread'
import { recordingChatWords } from './words'

export interface TranscriptChat {
  messages: ShownMessage[]
  /** The same conversation on the Ask page. Null while nothing has been asked. */
  chatId: string | null
  /** It is known who can answer. */
  isLoaded: boolean
  /** Asks the service again for what was said before. Null unless that failed. */
  retryHistory: (() => void) | null
  models: { value: ChatChoice; label: string }[]
  /**
   * Can differ from what was passed to `setModel`: a pick that cannot answer at the moment gives
   * way to the default.
   */
  selectedModel: ChatChoice
  setModel(choice: ChatChoice): void
  /** False when the question was not taken. */
  send(text: string): boolean
  stop(): void
  pending: PendingAnswer | null
  /** The last question, when its answer failed, was stopped before its first word, or was lost with the application. */
  unanswered: { question: string; reason: string | null } | null
  /** Why nobody can answer. */
  disabledReason: string | null
  /** The way out is in the settings. */
  needsModel: boolean
  notice: string | null
}

interface PendingAnswer {
  /** Who writes it. */
  choice: ChatChoice
  /** The answer so far. */
  text: string
  /** A recording needs the graphics card, so the answer takes longer. */
  isOnCpu?: boolean
}

type Word = MessageKey<typeof recordingChatWords>

/** Stands for an answer whose words are shown when all of them are there. */
const LATE_ANSWER: PendingAnswer = { choice: 'fast', text: '' }

/**
 * One letter or digit of any script is enough: "7" passes, "?!" does not.
 */
const HAS_LETTER = /[\p{L}\p{N}]/u

export function useRecordingChat(recording: OpenRecording): TranscriptChat {
  const { detail, kept } = recording
  const { t } = useT(recordingChatWords)
  const { isOnline, isReachable } = useNetworkState()
  const defaultModel = useDesktopSetting('offline_default_ai_model')
  const isCloudDeclined = useAIConsentStatus() === 'denied'
  // Kept even while the picked one cannot answer, so the pick counts again as soon as it can.
  const [picked, pick] = useState<ChatChoice | null>(null)
  const [ownPending, setPending] = useState<PendingAnswer | null>(null)
  const [failure, setFailure] = useState<TranscriptChat['unanswered']>(null)
  /** A question that was asked before it was known who can answer. */
  const [early, setEarly] = useState<string | null>(null)
  const running = useRef<AbortController>(null)
  // Unmounting aborts the running answer, and the catch in `answer` then records no failure.
  useEffect(() => () => running.current?.abort(), [])

  const cloud = useCloudThread(recording)
  const here = useLocalThread(recording)
  const { states, loaded: areModelsKnown } = useModelStates()
  const readyIds = readyLocalLlmIds(states)

  // A default that is not a local model is read as the automatic value, so a local model can still
  // be resolved.
  const pickerValue = isLocalAiModel(defaultModel) ? defaultModel : LOCAL_AI_MODEL_AUTO
  const llmModelId = resolveLocalLlmId(pickerValue, readyIds)
  // The resolved id may name a model that is not ready, so it is checked against the ready ones.
  const localReady = llmModelId !== null && readyIds.includes(llmModelId)
  const isSignedIn = getCurrentUserId() !== null
  const cloudAvailable = isSignedIn && isOnline && cloud.isAvailable
  const canAnswer = (choice: ChatChoice) => (choice === 'local' ? localReady : cloudAvailable)
  // A pick wins as long as it can answer. The default asks more of the cloud than a pick does: it
  // must also be reachable, and consent must not be denied. With the cloud available but consent
  // denied, a picked 'fast' stays selected, while without a pick the cloud is offered to the
  // default as unavailable.
  const selected =
    (picked && canAnswer(picked) ? picked : null) ??
    defaultRecordingChatChoice({
      localReady,
      cloudAvailable: cloudAvailable && isReachable && !isCloudDeclined,
      localChosen: isLocalAiModel(defaultModel) && isDefaultAiModelChosen(),
      storedProfile: cloud.modelProfile,
    })
  const disabled = disabledReasonOf()
  const pending = ownPending ?? (here.stopLate || (early && !disabled) ? LATE_ANSWER : null)
  useWarmUp(selected === 'local' && localReady ? llmModelId : null)

  function disabledReasonOf(): Word | null {
    // Until the model states are known, only missing words disable the chat, so that a question
    // can be asked early. The reasons below are reached only when they are known and neither side
    // can answer.
    if (!areModelsKnown || localReady || cloudAvailable) return hasWords() ? null : 'txChatNoWords'
    if (!isSignedIn) return 'txChatSignIn'
    return kept === 'local' ? 'txChatKeptHere' : 'txChatOffline'
  }

  function hasWords(): boolean {
    return detail.fullText.trim() !== '' || detail.segments.length > 0
  }

  // The spread makes a new array, so sorting it and the push further down leave the lists of both
  // threads alone. The filter drops a question when the next message has the same content: "Why?",
  // "Why?", answer becomes "Why?", answer.
  const messages = [...cloud.messages, ...here.messages]
    .sort((a, b) => a.createdAt - b.createdAt)
    // One that was asked again after a failure, maybe of somebody else, stands there once.
    .filter(({ role, content }, index, all) => role === 'assistant' || all[index + 1]?.content !== content)

  function send(text: string): boolean {
    const question = text.trim()
    // These three refusals are silent, while a question without a letter or digit is explained in
    // a notification.
    if (!question || pending || disabled) return false
    if (!HAS_LETTER.test(question)) {
      notify('error', t('txChatNeedsLetter'))
      return false
    }
    if (areModelsKnown) answer(question)
    else setEarly(question)
    return true
  }

  // As an effect event it reads `early`, `disabled` and the selected choice of the latest render,
  // although the effect below runs only when `areModelsKnown` changes.
  const answerEarly = useEffectEvent(() => {
    if (!early) return
    setEarly(null)
    // Now that the models are known it can turn out that nobody can answer. The question is then
    // kept as a failure instead of being lost.
    if (disabled) setFailure({ question: early, reason: null })
    else answer(early)
  })
  useEffect(() => {
    if (areModelsKnown) answerEarly()
  }, [areModelsKnown])

  function answer(question: string): void {
    const controller = new AbortController()
    running.current = controller
    setPending({ choice: selected, text: '' })
    setFailure(null)
    const options = {
      signal: controller.signal,
      // Text that arrives after the pending answer was cleared is dropped, because `current` is
      // null by then.
      onText: (text: string) => setPending((current) => current && { ...current, text }),
    }
    // `earlier` is the list of this render. It lacks the new question but holds a failed one that
    // was pushed onto it below.
    const answered =
      selected === 'local'
        ? here.ask(question, {
            ...options,
            pickerValue,
            earlier: messages,
            onCpuRoute: () => setPending((current) => current && { ...current, isOnCpu: true }),
          })
        : cloud.ask(question, { ...options, modelProfile: selected })
    // Pending is cleared however the answer ends, and only an error without an abort becomes a
    // failure.
    answered
      .catch((error: Error) => {
        if (controller.signal.aborted) return
        console.warn('[TranscriptChat] answer failed:', error.message)
        setFailure({
          question,
          reason: explainOrQuote(error, 'chat') || getT(recordingChatWords).t('txChatAnswerFailed'),
        })
      })
      .finally(() => setPending(null))
  }

  // The pick takes effect at once and stays even when the cloud does not save it. Choosing 'local'
  // is marked as a deliberate choice, which feeds `localChosen` above.
  function setModel(choice: ChatChoice) {
    pick(choice)
    if (choice === 'local') markDefaultAiModelChosen()
    else cloud.setModelProfile(choice).catch(() => notify('error', t('txChatModelChangeFailed')))
  }

  // Read before the push, so `unanswered` below judges by the last message of the threads and not
  // by the added one.
  const last = messages.at(-1)
  // One that the service never got is not there any more once the chat is read again.
  if (failure && (last?.role !== 'user' || last.content !== failure.question)) {
    // One more than the last time keeps the question at the end: 1000 gives 1001, an empty list
    // gives 1.
    const createdAt = (last?.createdAt ?? 0) + 1
    messages.push({ role: 'user', content: failure.question, citations: [], createdAt })
  }
  const unanswered = last?.role === 'user' ? { question: last.content, reason: null } : null
  const isLocalInstead = selected === 'local' && kept === 'cloud' && !(cloudAvailable && isReachable)
  return {
    messages,
    // What this computer answered is shown there together with what the cloud did.
    chatId: here.chatId ?? (cloud.messages.length > 0 ? cloud.chatId : null),
    isLoaded: areModelsKnown && !cloud.isLoading,
    retryHistory: cloud.hasFailed ? cloud.retry : null,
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
    // An early question has no controller yet, so it is moved to the failures by hand, without a
    // reason, and stays visible. Aborting a controller whose answer is already finished changes
    // nothing.
    stop() {
      if (early) setFailure({ question: early, reason: null })
      setEarly(null)
      running.current?.abort()
      here.stopLate?.()
    },
    pending,
    unanswered: pending || disabled ? null : (failure ?? unanswered),
    disabledReason: disabled && t(disabled),
    needsModel: disabled === 'txChatKeptHere' || disabled === 'txChatOffline',
    notice: isLocalInstead ? t('txChatLocalInstead') : null,
  }
}

/** Loads the model while the person still writes the question. */
function useWarmUp(llmModelId: string | null): void {
  // Runs again when another model id comes, and does nothing for null. A failure is only reported
  // and does not disable the chat.
  useEffect(() => {
    if (!llmModelId) return
    const startedAt = performance.now()
    const report = (error: string) =>
      addBreadcrumb({
        category: 'offline-llm',
        level: 'warning',
        message: 'offline_llm_warmup_failed',
        data: { modelId: llmModelId, error, elapsedMs: Math.round(performance.now() - startedAt) },
      })
    // It can fail in two ways: a reply whose `ok` is false, or a rejected call. Both leave a
    // breadcrumb with the elapsed time, and the rejection is logged as well.
    desktop.offline.transcribe
      .llmWarmup({ llmModelId })
      .then((reply) => reply.ok || report(reply.error))
      .catch((error) => {
        logFailure('[TranscriptChat] warm-up:')(error)
        report(String(error))
      })
  }, [llmModelId])
}
