import { defineWords } from '@renderer/lib/i18n/define'

export const voicesWords = defineWords('desktop', {
  liveVoices: 'Voices',
  liveVoicesHeard: 'Heard so far',
  liveVoicesNone: 'Nobody has been heard yet.',
  liveVoicesYou: '{name} (you)',
  liveVoicesThisIsMe: 'This is me',
  liveVoicesSaveMine: 'Save my voice',
  liveVoicesIsPerson: 'Is {speaker} {name}?',
  liveVoicesIsYou: 'Is {speaker} you?',
  liveVoicesYes: 'Yes',
  liveVoicesNo: 'No',
  liveVoicesSomeoneNew: 'Someone new?',
  liveVoicesWhosHere: 'Who’s here?',
  liveVoicesWhosHereHint: 'Name somebody for this conversation',
  liveVoicesRemember: 'Met in person',
  liveVoicesRememberHint: 'Ask whether Quorvel may remember a voice',
})
