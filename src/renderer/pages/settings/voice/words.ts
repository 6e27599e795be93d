import { voicePointerWords } from '@renderer/components/voice/prompts/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { localVoiceWords } from '@renderer/lib/voice/words'

export const voiceTabWords = defineWords('voiceAsk', {
  ...voicePointerWords.messages,
  youPointerTitle: 'Your voice is in People',
  youPointerBody: 'There you record it, hear it again and delete it, and see whose voices you have kept.',
})

export const voiceSettingsWords = defineWords('desktop', {
  ...localVoiceWords.messages,
  localVoiceNote:
    'Names then also stand in recordings that stay here. For this, the computer keeps a copy of your voiceprints, and deletes it when you turn this off.',
  localVoiceUnavailable: 'Your account does not offer this now.',

  liveVoicesTitle: 'Voices in live captions',
  liveVoicesSwitch: 'Tell voices apart in live captions',
  liveVoicesSwitchNote: 'Captions that this computer writes then show who is speaking. It is worked out here.',
  liveVoicesModel: 'Voice model',
  liveVoicesModelNote:
    'Automatic uses CAM++. It did best in our measurements, and only it recognizes saved voices. A change counts from the next recording.',
  liveVoicesAutomatic: 'Automatic',
})
