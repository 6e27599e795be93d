import { voicePointerWords } from '@renderer/components/voice/prompts/words'
import { defineWords } from '@renderer/lib/i18n/define'

export const voiceTabWords = defineWords('voiceAsk', {
  ...voicePointerWords.messages,
  youPointerTitle: 'Your voice is in People',
  youPointerBody: 'There you record it, hear it again and delete it, and see whose voices you have kept.',
})

export const voiceSettingsWords = defineWords('desktop', {
  localVoiceTitle: 'Recognize voices on this computer',
  localVoiceNote:
    'Names then also stand in recordings that stay here. For this, the computer keeps a copy of your voiceprints, and deletes it when you turn this off.',
  localVoiceNotEnrolled: 'It begins once you have recorded your voice.',
  localVoiceUnavailable: 'Your account does not offer this now.',
  localVoiceSaveFailed: 'Your choice could not be saved',

  liveVoicesTitle: 'Voices in live captions',
  liveVoicesSwitch: 'Tell voices apart in live captions',
  liveVoicesSwitchNote: 'Captions that this computer writes then show who is speaking. It is worked out here.',
  liveVoicesModel: 'Voice model',
  liveVoicesModelNote: 'Automatic uses CAM++, which did best in our measurements. It holds from the next recording.',
  liveVoicesAutomatic: 'Automatic',
})
