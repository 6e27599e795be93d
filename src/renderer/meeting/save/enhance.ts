/** Has a language model write a meeting's enhanced notes: the one on this computer, or the cloud's where that is allowed. */
import { cloudAiDecision } from '@renderer/lib/ai/cloud-ai-gate'
import { parseRateLimitResponse } from '@renderer/lib/ai/rate-limit'
import { type WhoAnswers, whoAnswers } from '@renderer/lib/ai/who-answers'
import { APIError } from '@renderer/lib/cloud/client'
import { postForText } from '@renderer/lib/cloud/event-stream'
import { apiPath } from '@renderer/lib/cloud/path'
import { ensureAIConsent, getAIConsentState } from '@renderer/lib/consent'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { explainError, inOwnLanguage } from '@renderer/lib/errors'
import { statusOf } from '@renderer/lib/errors/friendly'
import { getT } from '@renderer/lib/i18n'
import { loadLocalStagingAsTranscriptDetail } from '@renderer/lib/library/local-detail'
import { isLocalAiModel } from '@renderer/lib/local-mode/default-ai-model'
import { findLocalLlmId } from '@renderer/lib/local-mode/language-models'
import { getTranscriptionStatus } from '@renderer/lib/transcript/media-requests'
import { getTranscript } from '@renderer/lib/transcript/requests'
import { getLiveUnsentRanges } from '@renderer/lib/upload/unsent-ranges'
import { resolveLocalAiFailureReason } from '@renderer/meeting/ai/failure-reason'
import { isMeetingLive } from '@renderer/meeting/state/meeting-store'
import { NO_LANGUAGE_MODEL } from '@shared/cloud/ai'
import type { EnhanceRequest } from '@shared/cloud/meetings'
import { isTranscribing } from '@shared/cloud/sessions'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { errorMessage } from '@shared/errors'
import { copiesOf } from '@shared/recordings/copies'
import { isUntranscribedMarker } from '@shared/recordings/untranscribed-marker'
import { blueprintOf, type SummaryBlueprint } from '@shared/summary/blueprint'
import { mergeWriteUp, type NotesRequest, readNotesAnswer } from '@shared/summary/enhanced-notes'
import { namedTranscriptText } from '@shared/summary/transcript-text'
import { ownNotesForSummary } from '@shared/summary/write-up'
import { delay } from '@shared/time/delay'
import { SECOND } from '@shared/time/durations'
import type { EnhanceFailure } from './events'
import type { SavePipelineInput } from './input'
import { LOG_TAG } from './log'
import { type OnDeviceOptions, writeNotesOnDevice } from './on-device-notes'
import { isOffline, onceConnected } from './save-to-cloud'
import { namedTranscriptOf } from './speakers'
import { saveWords } from './words'

/**
 * Time between two looks at a transcript that is still being worked on.
 */
const WORDS_POLL_MS = 5 * SECOND

/**
 * Callers tell the two apart with `'failure' in result`.
 */
export type EnhanceResult = { markdown: string } | { failure: EnhanceFailure }

interface EnhanceOptions {
  /** The person has just asked for the notes, and not only saved a meeting. */
  isRequested?: boolean
}

/** Stores nothing. Rejects only without a connection, when the person has asked for the notes and words are missing. */
export async function enhanceNotes(
  input: SavePipelineInput,
  transcriptId: string,
  signal: AbortSignal,
  { isRequested = false }: EnhanceOptions = {},
): Promise<EnhanceResult> {
  const { t } = getT(saveWords)
  // An empty named transcript falls back to the plain text, since `||` treats an empty string as
  // missing.
  const liveText = namedTranscriptOf(input) || input.transcriptText
  const hasGap = input.transcriptTurns.some(({ text }) => isUntranscribedMarker(text))
  // The live words suffice only if there are some, no turn is a marker for untranscribed sound,
  // and no unsent ranges are stored. The stored ranges are read last, and only if the first two
  // checks pass.
  const isComplete = liveText.trim() !== '' && !hasGap && !(await hadOutage(input))
  // The empty text means that nothing later has to be read, and the fallback below then takes the
  // live words. After an outage the final text replaces the live words as a whole; the two are
  // never joined.
  const late = isComplete ? { text: '' } : await readFinalText(transcriptId, signal, isRequested)
  if ('failure' in late) return late
  const transcriptText = late.text || liveText
  if (!transcriptText.trim()) return { failure: { error: t('meetingSaveNothingToEnhance'), isFinal: true } }
  const blueprint = await findBlueprint(input.templateId)
  const request = { title: input.title, notes: ownNotesForSummary(input.notes), transcriptText, blueprint }
  // The way of asking is chosen here and handed down: a direct request may put the question to the
  // person, while an ordinary save goes through `askOnceForConsent`, which stays silent during a
  // live meeting.
  const writer = await findWriter(input, transcriptId, isRequested ? ensureAIConsent : askOnceForConsent)
  if (writer.by === 'nobody') return { failure: { error: t('meetingSaveCloudAiOff'), skippedByChoice: true } }
  const result =
    writer.by === 'here'
      ? await writeOnDevice(request, writer.model, {
          stagingId: copiesOf({ id: transcriptId }).here,
          language: input.offlineLanguage,
          signal,
        })
      : await writeInCloud(request, input, transcriptId, signal)
  // The model's text is merged with the notes as they came in, not with the prepared ones that
  // went into the request.
  return 'failure' in result ? result : { markdown: mergeWriteUp(input.notes, result.markdown) }
}

/** Loads the model while the recording is being saved. Never rejects. */
export async function prefetchLocalLlmWarmup(input: SavePipelineInput): Promise<void> {
  // With `skipEnhance` no notes will be written, so no model is loaded.
  const llmModelId = input.skipEnhance ? null : await findLocalLlmId(localModelOf(input))
  if (!llmModelId) return
  const reply = await desktop.offline.transcribe
    .llmWarmup({ llmModelId })
    .catch(logFailure(`${LOG_TAG} warmup prefetch failed (non-fatal):`))
  // If the call itself failed there is no reply, and this logs `failed` without a time.
  console.info(`${LOG_TAG} warm-up of ${llmModelId}:`, reply?.ok ? 'ready' : 'failed', reply?.elapsedMs)
}

/**
 * The first value that names a local model wins, the offline choice before the general one. With
 * no offline choice and a `modelId` starting with `local-`, that `modelId` is used; with a cloud
 * model in both, the result is undefined. Warm-up and `findWriter` share this, so a model set for
 * the meeting is also the one that was loaded early.
 */
function localModelOf({ offlineLlmModelId, modelId }: SavePipelineInput): string | undefined {
  return [offlineLlmModelId, modelId ?? undefined].find(isLocalAiModel)
}

/** The model that the meeting was set to, else the one that may read it. */
async function findWriter(
  input: SavePipelineInput,
  transcriptId: string,
  askConsent: (reason: string) => Promise<boolean>,
): Promise<WhoAnswers> {
  // A local model settles the matter before cloud access is looked up, so no consent question can
  // come up.
  const model = localModelOf(input)
  if (model) return { by: 'here', model }
  const { meetingSessionId, modelId } = input
  const { allowed } = await cloudAiDecision({ meetingSessionId, transcriptId }, 'enhance')
  // Whoever prefers cloud AI, and keeps this meeting from it, gets no notes; whoever has declined it prefers this computer.
  if (!allowed && (await getAIConsentState(true)).status !== 'denied') return { by: 'nobody', why: 'no-consent' }
  const reason = getT(saveWords).t('meetingSaveConsentReason')
  // `isPrivate` can be true here only for someone who has declined cloud AI, because the check
  // above has already returned for the others.
  return whoAnswers({ model: modelId, isPrivate: !allowed, reason, askConsent })
}

/** The cloud transcribes after the save what was said meanwhile. */
async function hadOutage({ streamingSessionId }: SavePipelineInput): Promise<boolean> {
  // A meeting without a streaming session counts as having no outage, and the store is not read.
  return Boolean(streamingSessionId && (await getLiveUnsentRanges(streamingSessionId)))
}

/**
 * What did not come live is transcribed after the save. Empty when that cannot be read. Without a connection a save waits
 * for one, and whoever has asked for the notes is told.
 */
async function readFinalText(
  transcriptId: string,
  signal: AbortSignal,
  isRequested: boolean,
): Promise<{ text: string } | { failure: EnhanceFailure }> {
  try {
    const { inAccount } = copiesOf({ id: transcriptId })
    // An account copy is read from the cloud, any other from this computer, and each reader waits
    // until its own side has finished.
    const detail = await (inAccount
      ? readOnceHeard(inAccount, signal, isRequested)
      : readOnceChecked(transcriptId, signal))
    return { text: namedTranscriptText(detail) }
  } catch (error) {
    // This has to come before the fallback below, or a person who asked while offline would get
    // notes from incomplete words instead of being told.
    if (isRequested && (await isOffline(error))) throw error
    // The next sign-in can read it, and the notes are written then.
    if (statusOf(error) === 401) return { failure: { error: explainError(error) } }
    // The empty text makes `enhanceNotes` fall back on the live words, so a failed read does not
    // by itself cost the meeting its notes.
    console.warn(`${LOG_TAG} the notes are written from the live words alone:`, error)
    return { text: '' }
  }
}

async function readOnceHeard(
  transcriptId: string,
  signal: AbortSignal,
  isRequested: boolean,
): Promise<TranscriptDetail> {
  // Each request is wrapped by itself, so a save can also wait out a connection that drops between
  // two polls.
  const ask = <Reply>(request: () => Promise<Reply>) => (isRequested ? request() : onceConnected(request, signal))
  const read = () => ask(() => getTranscript(transcriptId))
  const { mediaId } = await read()
  const isBeingHeard = async () => isTranscribing((await getTranscriptionStatus(mediaId)).status)
  while (await ask(isBeingHeard)) await pause(signal)
  // The transcript is read again because the first copy, needed for its `mediaId`, may date from
  // before the last words arrived.
  return read()
}

/** With its speakers, who are found after the words. */
async function readOnceChecked(transcriptId: string, signal: AbortSignal): Promise<TranscriptDetail> {
  for (;;) {
    const detail = await loadLocalStagingAsTranscriptDetail(transcriptId)
    // Enrichment alone does not hold the notes back: it must still be finding speakers or checking
    // the transcript. A detail without `local` is returned at once. The loop has no time limit, so
    // a state that never clears ends only through the signal.
    const isBeingChecked = detail.local?.isEnriching && (detail.speakersPending || detail.local.transcriptCheck)
    if (!isBeingChecked) return detail
    await pause(signal)
  }
}

async function pause(signal: AbortSignal): Promise<void> {
  await delay(WORDS_POLL_MS, signal)
  // An abort must leave the polling loops as a rejection, or they would go on to read once more.
  signal.throwIfAborted()
}

async function writeOnDevice(
  request: NotesRequest,
  pickerValue: string,
  options: OnDeviceOptions,
): Promise<EnhanceResult> {
  const { t } = getT(saveWords)
  const llmModelId = await findLocalLlmId(pickerValue)
  // Final, because another try would find no model either. The failure further down is not marked
  // so, since a model that stumbled once may work the next time.
  if (!llmModelId) return { failure: { error: t('meetingSaveNoModel'), isFinal: true } }
  try {
    return { markdown: (await writeNotesOnDevice(request, llmModelId, options)).text }
  } catch (error) {
    console.warn(`${LOG_TAG} the on-device model wrote no notes:`, error)
    const reason = await resolveLocalAiFailureReason(errorMessage(error))
    return { failure: { error: t('meetingSaveOnDeviceFailed', { reason }) } }
  }
}

async function writeInCloud(
  request: NotesRequest,
  { modelId }: SavePipelineInput,
  transcriptId: string,
  signal: AbortSignal,
): Promise<EnhanceResult> {
  try {
    const { inAccount } = copiesOf({ id: transcriptId })
    // A null or empty model becomes undefined, and so does the id of a meeting that has no copy in
    // the account.
    const body: EnhanceRequest = { ...request, model: modelId || undefined, transcriptId: inAccount ?? undefined }
    const { text } = await postForText(apiPath`/meetings/enhance-stream`, body, { signal })
    // Stays inside the `try`, so that an answer that makes it throw is reported as a failure too.
    return { markdown: readNotesAnswer(text) }
  } catch (error) {
    console.warn(`${LOG_TAG} the cloud wrote no notes:`, error)
    return { failure: await describeCloudFailure(error) }
  }
}

/** Nobody is asked again after each meeting, nor in the middle of the next one. The recording's page can write the notes. */
async function askOnceForConsent(reason: string): Promise<boolean> {
  const { status } = await getAIConsentState(true)
  // An earlier answer stands, whether yes or no; only `unknown` leads on to the question.
  if (status !== 'unknown') return status === 'granted'
  // During a live meeting `&&` stops at false, so the question is not opened and the answer counts
  // as no for this save alone.
  return !isMeetingLive() && ensureAIConsent(reason)
}

async function describeCloudFailure(error: unknown): Promise<EnhanceFailure> {
  if (!(error instanceof APIError)) return { error: explainError(error) }
  if (error.code === NO_LANGUAGE_MODEL) return { error: inOwnLanguage(error.message), isFinal: true }
  const { status, body = {} } = error
  // The parser takes a `Response`, so one is rebuilt from the error's body. The default `{}`
  // matters: `Response.json(undefined)` throws.
  const rateLimit = status === 429 && (await parseRateLimitResponse(Response.json(body, { status })))
  return rateLimit ? { error: rateLimit.message, rateLimit } : { error: explainError(error) }
}

/**
 * Null stands for no template chosen, templates that could not be read, and an id that is no
 * longer among them. In each case the notes are still requested, only without a blueprint.
 */
export async function findBlueprint(templateId: string | null): Promise<SummaryBlueprint | null> {
  if (!templateId) return null
  const templates = await desktop.blueprints.getCached().catch(logFailure(`${LOG_TAG} templates not read:`))
  const template = templates?.find(({ id }) => id === templateId)
  return template ? blueprintOf(template) : null
}
