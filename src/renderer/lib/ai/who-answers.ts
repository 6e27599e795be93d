/**
 * Who answers a request about a recording: a model on this computer, or cloud AI. Everyone asks here, so that a person
 * who has declined cloud AI is not asked again where this computer can answer.
 */
import { ensureAIConsent, getAIConsentState } from '@renderer/lib/consent'
import { CLOUD_AI_MODEL, isLocalAiModel, LOCAL_AI_MODEL_AUTO } from '@renderer/lib/local-mode/default-ai-model'
import { findLocalLlmId } from '@renderer/lib/local-mode/language-models'

/** `model` is a picker's value. */
export type WhoAnswers =
  { by: 'here'; model: string } | { by: 'cloud' } | { by: 'nobody'; why: 'no-model' | 'no-consent' }

interface AiRequest {
  /** A model picker's value. Without one, any model will do, and cloud AI's is the better one. */
  model?: string | null
  /** Cloud AI may not read the recording. */
  isPrivate?: boolean
  /** The person has just asked for cloud AI itself. */
  isCloudWanted?: boolean
  /** What cloud AI would read, for a person who has not decided about it yet. */
  reason: string
  askConsent?(reason: string): Promise<boolean>
}

export async function whoAnswers(request: AiRequest): Promise<WhoAnswers> {
  const { model, isPrivate = false, isCloudWanted = false, reason, askConsent = ensureAIConsent } = request
  if (isCloudWanted) return (await askConsent(reason)) ? { by: 'cloud' } : { by: 'nobody', why: 'no-consent' }
  const isLocalChosen = isLocalAiModel(model ?? undefined)
  const here = { by: 'here', model: isLocalChosen && model ? model : LOCAL_AI_MODEL_AUTO } as const
  const localReady = (await findLocalLlmId(here.model)) !== null
  const { status } = await getAIConsentState(true)
  // Whoever picks a model of the cloud wants it now.
  const isDeclined = status === 'denied' && (!model || model === CLOUD_AI_MODEL)
  if (answersHere({ localReady, localChosen: isLocalChosen, cloudAvailable: !isPrivate && !isDeclined })) return here
  if (isPrivate || (isLocalChosen && status !== 'granted')) return { by: 'nobody', why: 'no-model' }
  if (await askConsent(reason)) return { by: 'cloud' }
  return localReady ? here : { by: 'nobody', why: 'no-consent' }
}

/** `cloudAvailable`: it can be reached, may read the recording, and was not declined. */
export function answersHere(inputs: { localReady: boolean; localChosen: boolean; cloudAvailable: boolean }): boolean {
  return inputs.localReady && (inputs.localChosen || !inputs.cloudAvailable)
}
