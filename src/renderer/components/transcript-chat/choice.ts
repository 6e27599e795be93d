import { answersHere } from '@renderer/lib/ai/who-answers'
import type { AskModelProfile } from '@shared/cloud/meeting-chat'

/** Who answers: the model on this computer, or the cloud in one of two ways. */
export type ChatChoice = 'local' | AskModelProfile

interface ChoiceInputs {
  localReady: boolean
  cloudAvailable: boolean
  /** The person chose this computer themselves; the application may only have filled it in. */
  localChosen: boolean
  storedProfile: AskModelProfile | null
}

export function defaultRecordingChatChoice(inputs: ChoiceInputs): ChatChoice {
  const { localReady, cloudAvailable, localChosen, storedProfile } = inputs
  if (answersHere({ localReady, localChosen, cloudAvailable })) return 'local'
  return storedProfile ?? 'thorough'
}
