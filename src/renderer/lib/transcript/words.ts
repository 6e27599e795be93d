import { defineWords } from '@renderer/lib/i18n/define'

export const speakerWords = defineWords('desktop', {
  txDetailSpeakerLabel: 'Speaker {label}',
  txDetailUnknownSpeaker: 'Unknown speaker',
})
