/*
 * Holds the English texts of the voice prompts in two sets, which the components look up by key
 * through `useT`.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const voicePromptWords = defineWords('desktop', {
  deviceSampleTitle: 'Add this computer’s microphone',
  deviceSampleBody:
    'You sound a little different on every device. A sample from this microphone helps Quorvel to find your words.',
  deviceSampleRecord: 'Record a sample',
  deviceSampleNotNow: 'Not now',
  deviceSampleSaved: 'The sample is saved',

  localVoiceOptInTitle: 'Should this computer know your voice?',
  localVoiceOptInBody:
    'Your account does already. With a copy of your voiceprint here, your name also stands in recordings that stay on this computer.',
  localVoiceOptInYes: 'Yes',
  localVoiceOptInNo: 'No',

  localVoiceDefaultOnNotice: 'This computer now finds your voice in recordings that stay here',
})

/**
 * It is defined under another name than the set above, so a component that needs both calls `useT`
 * twice, as the default-on notice does.
 */
export const voicePointerWords = defineWords('voiceAsk', { youPointerOpen: 'Open your voice' })
