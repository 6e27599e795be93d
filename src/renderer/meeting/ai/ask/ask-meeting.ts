/** Answers a question about this window's meeting, with the model that may read it. */
import { cloudAiDecision } from '@renderer/lib/ai/cloud-ai-gate'
import { whoAnswers } from '@renderer/lib/ai/who-answers'
import { ensureAIConsent } from '@renderer/lib/consent'
import { getEffectiveUiLanguage, getT, type MessageKey } from '@renderer/lib/i18n'
import { isLocalAiModel, LOCAL_AI_MODEL_AUTO } from '@renderer/lib/local-mode/default-ai-model'
import { findLocalLlmId, probeLocalLlmForQuestion } from '@renderer/lib/local-mode/language-models'
import { isLiveMeetingStatus, type MeetingState } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { NO_LANGUAGE_MODEL } from '@shared/cloud/ai'
import { CATCH_UP_PURPOSE, type ChatTurn, type MeetingQuestion } from '@shared/cloud/meeting-chat'
import { copiesOf } from '@shared/recordings/copies'
import { askOnDevice } from './ask-on-device'
import {
  askTierForStatus,
  cloudModelOrNone,
  type MeetingAskStreamError,
  type MeetingAskStreamRequest,
  streamMeetingAnswer,
} from './stream-answer'
import { recentTurnsForCatchUp, timedTranscript, turnsSoFar } from './transcript'
import type { AskAnswer, AskOptions, AskQuestionHandler } from './types'
import { askWords } from './words'

/**
 * The store is read once, so routing, transcript and model choice all work on the same snapshot
 * even if the meeting changes during the awaits. Refusals that follow from the route come first,
 * then the check for an empty transcript, and only then is a model called.
 */
export const askAboutMeeting: AskQuestionHandler = async (question, history, options) => {
  const { t } = getT(askWords)
  const meeting: MeetingState = useMeetingStore.getState()
  const isChat = options.mode !== 'edit'
  // An edit brings the notes and nothing else: with the transcript or a language a model writes them anew.
  const request = isChat ? chatRequest(meeting, question, history, options) : { question, transcriptText: '' }

  const route = await chooseRoute(meeting)
  if (route === 'wait') return { outcome: 'notice', text: t('v2LiveLocalAskWhenItEnds') }
  if (route === 'nobody') return { outcome: 'notice', text: t('meetingAskNoConsent') }
  // An edit carries an empty transcript by design, so this check must stay limited to chat or no
  // rewrite would get through.
  if (isChat && !request.transcriptText) return { outcome: 'notice', text: t('meetingAskNoTranscript') }
  if (route === 'cloud') return answerInCloud(meeting, request, options)

  // Called before the model starts, so that the conversation can mark the running answer as coming
  // from the device.
  options.onDevice?.()
  const model = deviceModelOf(meeting)
  const clientStagingId = copiesOf({ id: meeting.transcriptId ?? '' }).here ?? undefined
  // `model` is the picker value, not the id that `findLocalLlmId` resolves it to, and it is
  // attached to notices and failures as well.
  return { ...(await askOnDevice(model, request, { ...options, clientStagingId })), model }
}

/** Why no question would be answered now. Null when they are. */
export async function findRefusal(): Promise<MessageKey<typeof askWords> | null> {
  const meeting = useMeetingStore.getState()
  // Whoever has not decided on cloud AI yet is asked with the question.
  const route = await chooseRoute(meeting, async () => true)
  if (route === 'wait') return 'v2LiveLocalAskWhenItEnds'
  // The cloud and consent outcomes count as no refusal here. Only the device route has more to
  // check, in the same order as `answerOnDevice`: first a missing model, then a paused one.
  if (route !== 'device') return null
  const llmModelId = await findLocalLlmId(deviceModelOf(meeting))
  if (!llmModelId) return 'meetingAskNoModel'
  return (await probeLocalLlmForQuestion(llmModelId)).paused ? 'meetingAskDevicePaused' : null
}

/**
 * The device route is also taken with a cloud model selected, when cloud AI is not allowed. That
 * selection cannot run here, so the automatic choice replaces it.
 */
function deviceModelOf({ selectedModelId }: MeetingState): string {
  return isLocalAiModel(selectedModelId) ? selectedModelId : LOCAL_AI_MODEL_AUTO
}

/** `wait`: the on-device model does not run while this computer transcribes the meeting, and the cloud may not read it. */
async function chooseRoute(
  meeting: MeetingState,
  askConsent?: () => Promise<boolean>,
): Promise<'cloud' | 'device' | 'wait' | 'nobody'> {
  // This case comes before the selected model is looked at: during a live offline meeting even a
  // local choice leads to the cloud or to waiting, never to the device.
  if (meeting.isOfflineMode && isLiveMeetingStatus(meeting.status)) {
    return (await cloudAiDecision(meeting, 'live-ask')).allowed ? 'cloud' : 'wait'
  }
  const isLocalChosen = isLocalAiModel(meeting.selectedModelId)
  // A local choice short-circuits, so neither the cloud decision nor the consent question is
  // reached. A refused cloud falls back to the device instead of ending the question.
  if (isLocalChosen || !(await cloudAiDecision(meeting, 'ask')).allowed) return 'device'
  const reason = getT(askWords).t('meetingAskConsentReason')
  const answerer = await whoAnswers({ model: meeting.selectedModelId, reason, askConsent })
  return answerer.by === 'here' ? 'device' : answerer.by
}

function chatRequest(
  meeting: MeetingState,
  question: string,
  history: ChatTurn[],
  { catchUp }: AskOptions,
): MeetingQuestion {
  const turns = catchUp ? recentTurnsForCatchUp(turnsSoFar(meeting)) : turnsSoFar(meeting)
  return {
    question,
    transcriptText: timedTranscript(turns, meeting.speakerNames),
    chatHistory: history.length > 0 ? history : undefined,
    language: getEffectiveUiLanguage(),
    purpose: catchUp ? CATCH_UP_PURPOSE : undefined,
  }
}

/**
 * `inputChars` leaves out the chat history: a question of 40 characters on a transcript of 5000
 * gives 5040. For an edit it is the length of the prompt alone.
 */
async function answerInCloud(meeting: MeetingState, request: MeetingQuestion, options: AskOptions): Promise<AskAnswer> {
  const { meetingSessionId, transcriptId } = meeting
  const answer = await askInCloud(
    {
      ...request,
      model: cloudModelOrNone(meeting.selectedModelId),
      modelProfile: askTierForStatus(meeting.status),
      recording: { meetingSessionId, transcriptId },
      signal: options.signal,
    },
    options.onChunk,
  )
  return { ...answer, inputChars: request.question.length + request.transcriptText.length }
}

/**
 * Turns the stream's callbacks into one promise. Reported errors resolve it as an answer, and it
 * rejects only when `streamMeetingAnswer` itself does, which `Conversation` catches.
 */
async function askInCloud(request: MeetingAskStreamRequest, onChunk: AskOptions['onChunk']): Promise<AskAnswer> {
  const { t } = getT(askWords)
  if (!(await ensureAIConsent(t('meetingAskConsentReason'))))
    return { outcome: 'notice', text: t('meetingAskNoConsent') }

  let text = ''
  return new Promise((resolve, reject) => {
    streamMeetingAnswer(request, {
      onChunk(piece) {
        text += piece
        // Listeners get the whole text so far, not the piece: "Yes" and then ", at 3" arrive as
        // "Yes" and "Yes, at 3". The conversation replaces its text each time, so a bare piece
        // would wipe what came before.
        onChunk?.(text)
      },
      onDone({ model }) {
        // An answer of nothing but whitespace counts as a failure.
        if (text.trim()) resolve({ outcome: 'answered', text: text.trim(), source: 'cloud', model })
        else resolve({ outcome: 'failed', text: '', error: t('meetingAskEmpty') })
      },
      onError: (error) => resolve(answerOfError(error, text)),
    }).catch(reject)
  })
}

/**
 * Text that arrived before the error is kept, except for `LOCAL_MODE`, where a notice takes its
 * place. The switch has no default, so under strict checks a new error code without a case fails
 * to compile.
 */
function answerOfError(error: MeetingAskStreamError, text: string): AskAnswer {
  const { t } = getT(askWords)
  switch (error.code) {
    case 'ABORTED':
      return { outcome: 'stopped', text }
    case 'LOCAL_MODE':
      return { outcome: 'notice', text: t('meetingAskStaysHere') }
    case 'RATE_LIMIT':
      return { outcome: 'failed', text, error: t('meetingAskRateLimit', { seconds: error.retryAfterSec }) }
    case 'STREAM':
      return { outcome: 'failed', text, error: error.message, needsModel: error.serviceCode === NO_LANGUAGE_MODEL }
  }
}
