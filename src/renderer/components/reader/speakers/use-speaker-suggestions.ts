/*
 * Provides a React hook that gathers suggested names for the speakers of an open recording and
 * carries out the user's answers to them. Cloud recordings read suggestions stored by the service,
 * while others have their voices compared through the desktop; a question to a language model can
 * add more. The results share one entry in the query cache, which asking, hiding and refetching
 * all change, so a merge has to read that entry after its waiting is over. The prefix of a
 * suggestion's id tells where it came from and so who is told of the answer.
 */
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { whoAnswers } from '@renderer/lib/ai/who-answers'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { isLocalAiModel } from '@renderer/lib/local-mode/default-ai-model'
import { LOCAL_LLM_BLOCKED_BY_RECORDING_REASON } from '@renderer/lib/local-mode/language-models'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { renameSpeaker } from '@renderer/lib/reader/rename-speaker'
import { useDesktopSetting } from '@renderer/lib/settings'
import { speakerToName } from '@renderer/lib/transcript/speaker-labels'
import {
  decideSpeakerSuggestion,
  listStoredSpeakerSuggestions,
  suggestSpeakerNames,
} from '@renderer/lib/transcript/speaker-requests'
import { NO_MODEL_INSTALLED } from '@renderer/meeting/ai/failure-reason'
import { runOnDevice } from '@renderer/meeting/ai/run-on-device'
import { NO_LANGUAGE_MODEL } from '@shared/cloud/ai'
import type { AutoNamedSpeaker, SpeakerSuggestion, StoredSpeakerSuggestions } from '@shared/cloud/speakers'
import { AppError, errorCode } from '@shared/errors'
import { isRecord } from '@shared/json'
import { buildLocalSuggestRequest, nameSpeakersHelper } from '@shared/live-ai/name-speakers'
import { sameSpeakerLabel } from '@shared/speakers/labels'
import { SECOND } from '@shared/time/durations'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { suggestionWords } from './words'

export interface SpeakerSuggestionsView {
  suggestions: SpeakerSuggestion[]
  autoNamed: AutoNamedSpeaker[]
  /** The service still listens for voices that it knows. */
  isRecognising: boolean
  /** Names the speaker. Resolves with whether the name was saved. */
  accept(suggestion: SpeakerSuggestion): Promise<boolean>
  /**
   * Hides the suggestion at once. If the rejection cannot be recorded, that is logged and the
   * suggestion stays hidden.
   */
  dismiss(suggestion: SpeakerSuggestion): Promise<void>
  /** Takes a name back that the service gave by itself. */
  notMe(named: AutoNamedSpeaker): Promise<void>
  /**
   * The result arrives through `suggestions` and `outcome`, not through the promise.
   */
  ask(): Promise<void>
  isAsking: boolean
  /** What came of the last question, when it was no name, or why it takes long. */
  outcome: { text: string; lacksModel: boolean } | null
}

/**
 * Shared as the default by several functions, so it must be copied and never changed in place.
 */
const NOTHING: StoredSpeakerSuggestions = { suggestions: [], autoNamed: [] }
const DEFAULT_LIMIT = 30
const RECOGNITION_POLL_MS = 3 * SECOND
/** The service knows nothing of these suggestions. */
const FROM_HERE = 'here:'
/**
 * Begins with `FROM_HERE`, so a test for that prefix covers voice matches too.
 */
const FROM_VOICE = `${FROM_HERE}voice `

/** Names for the voices that have none. Null where nobody can name them. */
export function useSpeakerSuggestions(recording: OpenRecording): SpeakerSuggestionsView | null {
  const { t } = useT(suggestionWords)
  const queries = useQueryClient()
  const { id, onlyHere, savesTo, detail } = recording
  // `||` also passes over an empty display name, which `??` would keep.
  const owner = useAuthStore(({ userProfile }) => userProfile?.display_name || userProfile?.full_name || null)
  const modelId = useDesktopSetting('offline_default_ai_model')
  const [outcome, setOutcome] = useState<SpeakerSuggestionsView['outcome']>(null)
  const queryKey = queryKeys.speakerSuggestions(id)
  const { data = NOTHING } = useQuery({
    queryKey,
    queryFn: async () => {
      if (savesTo === 'cloud') return readStored()
      const voices = await matchVoices()
      // Read only now: names may have been suggested or answered meanwhile.
      return withVoices(queries.getQueryData<StoredSpeakerSuggestions>(queryKey), voices)
    },
    enabled: savesTo !== null && !detail.speakersPending,
    // Here, the voices are compared later when the computer is busy or the model is still to come.
    staleTime: savesTo === 'cloud' ? Infinity : 0,
    // An answer that no longer says `isRecognising` ends the polling.
    refetchInterval: ({ state }) => (state.data?.isRecognising ? RECOGNITION_POLL_MS : false),
  })
  // Works on the entry as it is at that moment, or on an empty one if nothing was loaded yet.
  const show = (change: (shown: StoredSpeakerSuggestions) => StoredSpeakerSuggestions) =>
    queries.setQueryData<StoredSpeakerSuggestions>(queryKey, (shown = NOTHING) => change(shown))
  const hide = (gone: SpeakerSuggestion) =>
    show((shown) => ({ ...shown, suggestions: shown.suggestions.filter((each) => each.id !== gone.id) }))

  async function record(suggestion: SpeakerSuggestion, decision: 'accepted' | 'rejected') {
    const { id: suggestionId, label, name } = suggestion
    // Comes before the wait, so the suggestion disappears without waiting for an answer.
    hide(suggestion)
    // A rejected voice match is the one local answer that is passed on. For other local
    // suggestions `answer` stays undefined and nothing is sent.
    const isRefusedVoice = decision === 'rejected' && suggestionId.startsWith(FROM_VOICE)
    let answer: Promise<unknown> | undefined
    if (!suggestionId.startsWith(FROM_HERE)) answer = decideSpeakerSuggestion(id, suggestionId, decision)
    else if (isRefusedVoice && onlyHere) answer = desktop.offline.voice.refuseMatch(onlyHere, label, name)
    await answer?.catch(logFailure('[Speakers] answer not recorded:'))
  }

  const [ask, isAsking] = useBusyAction(async () => {
    setOutcome(null)
    const isPrivate = savesTo !== 'cloud'
    // The service finds more names: it knows the account's other recordings.
    const model = isPrivate && isLocalAiModel(modelId) ? modelId : null
    const answerer = await whoAnswers({ model, isPrivate, reason: t('readerSuggestConsent') })
    // Declining consent is a choice and not a failure, so no message is shown.
    if (answerer.by === 'nobody' && answerer.why === 'no-consent') return
    try {
      // Thrown so that a missing model gets its words from the same `catch` as other refusals.
      if (answerer.by === 'nobody') throw new AppError(NO_MODEL_INSTALLED, NO_MODEL_INSTALLED)
      const { suggestions, asked } =
        answerer.by === 'cloud' ? await suggestSpeakerNames(id) : await askHere(answerer.model)
      // Removes the notice about slow processing that `askHere` may have set during the run.
      setOutcome(null)
      // The new names replace earlier ones drawn from the text, while voice matches that arrived
      // during the question are kept and win for their speaker.
      show((shown) => withVoices({ ...shown, suggestions }, shown))
      // Zero asked means that no speaker lacked a name, which is different from asking and getting
      // no names.
      if (asked === 0) setOutcome({ text: t('v2ReaderSuggestAllNamed'), lacksModel: false })
      else if (suggestions.length === 0) setOutcome({ text: t('v2ReaderSuggestNone'), lacksModel: false })
    } catch (error) {
      console.warn('[Speakers] no names suggested:', error)
      const { key, limit } = suggestRefusal(error)
      setOutcome({ text: t(key, { limit: limit ?? '' }), lacksModel: key === 'readerSuggestNoModel' })
    }
  })

  async function readStored(): Promise<StoredSpeakerSuggestions> {
    // Read before the request, because the end of recognition shows only by comparing the earlier
    // state with the new one.
    const shown = queries.getQueryData<StoredSpeakerSuggestions>(queryKey)
    const stored = await listStoredSpeakerSuggestions(id).catch(logFailure('[Speakers] suggestions:'))
    // The names stand in the transcript before the page says that nobody else was recognised.
    if (shown?.isRecognising && stored && !stored.isRecognising) {
      await queries.invalidateQueries({ queryKey: queryKeys.transcript(id) })
    }
    // A failed read keeps what was shown, including `isRecognising`, so polling goes on and can
    // recover.
    return stored ?? shown ?? NOTHING
  }

  /** Whom the speakers of a recording on this computer sound like. */
  async function matchVoices(): Promise<StoredSpeakerSuggestions> {
    const answer =
      onlyHere && (await desktop.offline.voice.matchRecording(onlyHere).catch(logFailure('[Speakers] voices:')))
    if (!answer?.ok) return NOTHING
    const { suggestions, autoNamed = [] } = answer
    // Ids are built from label and name, so the same match keeps its id when the voices are
    // compared again.
    return {
      suggestions: suggestions.map((each) => ({ ...each, id: `${FROM_VOICE}${each.label} ${each.name}`, reason: '' })),
      autoNamed: autoNamed.map((each) => ({ ...each, id: `${FROM_VOICE}${each.label}`, speakerId: each.label })),
    }
  }

  async function askHere(modelId: string) {
    const { segments, speakers, attendeeNames } = detail
    const request = buildLocalSuggestRequest({ segments, speakers, attendees: attendeeNames ?? [], owner })
    // Without a request there is nobody to name, and `ask` turns the zero into its message.
    if (!request) return { suggestions: [], asked: 0 }
    const { answer, error } = await runOnDevice(nameSpeakersHelper, request, {
      modelId,
      cannotWait: true,
      onCpuRoute: () => setOutcome({ text: t('localAiOnCpu'), lacksModel: false }),
    })
    // The error's code decides which message `ask` shows.
    if (!answer) throw new AppError(error ?? 'FAILED', error ?? 'The model wrote nothing usable')
    const suggestions = answer.suggestions.map((each) => ({ ...each, id: `${FROM_HERE}${each.label} ${each.name}` }))
    return { suggestions, asked: request.unnamed.length }
  }

  // Stands after the hooks, since React needs them to run in the same order at each render.
  if (!savesTo) return null
  return {
    ...data,
    isRecognising: data.isRecognising === true,
    isAsking,
    outcome,
    ask,
    async accept(suggestion) {
      const speaker = speakerToName(suggestion.label, detail.speakers)
      // A name that was not saved can be accepted again.
      const isSaved = await renameSpeaker(recording, speaker, suggestion.name)
      // Recording the answer hides the suggestion, so it must wait until the name is saved.
      if (isSaved) await record(suggestion, 'accepted')
      return isSaved
    },
    dismiss: (suggestion) => record(suggestion, 'rejected'),
    async notMe({ label }) {
      const speaker = speakerToName(label, detail.speakers)
      // The empty name clears the given one. Fetching again then brings the list of automatic
      // names up to date, which is needless if nothing was saved.
      if (await renameSpeaker(recording, speaker, '')) await queries.invalidateQueries({ queryKey })
    },
  }
}

/** Each speaker has one suggestion. A voice tells more than what is said. */
function withVoices(
  { suggestions } = NOTHING,
  { suggestions: known, ...shown }: StoredSpeakerSuggestions,
): StoredSpeakerSuggestions {
  // Voice matches come from the second argument alone, so one that a new comparison no longer
  // finds disappears.
  const voices = known.filter(({ id }) => id.startsWith(FROM_VOICE))
  // Labels are not compared as plain strings, because one speaker may be written `A` in one source
  // and `Speaker A` in another.
  const hasVoice = ({ label }: SpeakerSuggestion) => voices.some((voice) => sameSpeakerLabel(voice.label, label))
  const others = suggestions.filter((each) => !each.id.startsWith(FROM_VOICE) && !hasVoice(each))
  return { ...shown, suggestions: [...voices, ...others] }
}

const REFUSALS = {
  NOT_ALLOWED_PRIVATE: 'v2ReaderSuggestPrivate',
  FORBIDDEN: 'v2ReaderSuggestForbidden',
  RATE_LIMITED: 'v2ReaderSuggestLimit',
  [NO_LANGUAGE_MODEL]: 'readerSuggestNoModel',
  [NO_MODEL_INSTALLED]: 'readerSuggestNoModel',
  [LOCAL_LLM_BLOCKED_BY_RECORDING_REASON]: 'readerSuggestPaused',
} as const

/** How a question that was refused is put into words. */
function suggestRefusal(error: unknown): {
  key: (typeof REFUSALS)[keyof typeof REFUSALS] | 'v2ReaderSuggestFailed'
  limit?: number
} {
  // A code outside the table gives undefined and so the general message.
  const key = REFUSALS[errorCode(error) as keyof typeof REFUSALS] ?? 'v2ReaderSuggestFailed'
  if (key !== 'v2ReaderSuggestLimit') return { key }
  const body = isRecord(error) && isRecord(error.body) ? error.body : {}
  const limit = Number(body.limit)
  // A missing, zero, negative or unreadable limit becomes 30, whereas a body with `limit: '12'`
  // gives 12.
  return { key, limit: Number.isFinite(limit) && limit > 0 ? limit : DEFAULT_LIMIT }
}
