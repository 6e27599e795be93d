import { defineWords } from '@renderer/lib/i18n/define'

export const speakerWords = defineWords('desktop', {
  txDetailSpeakerLabel: 'Speaker {label}',
  txDetailUnknownSpeaker: 'Unknown speaker',
})

export const sentNotesWords = defineWords('desktop', {
  notesPicturesSmallerTitle: 'The pictures in your notes are smaller in the cloud',
  notesPicturesSmallerBody: 'Together they were too large to send as they are.',
  notesPicturesLeftOutTitle: 'The pictures in your notes are not in the cloud',
  notesPicturesLeftOutBody: 'Together they are too large. Your words are there.',
})

export const pendingWords = defineWords('desktop', {
  transcriptWordsFollow:
    '[{count, plural, one {The words of # second follow} other {The words of # seconds follow}} after the recording]',
  transcriptWordsPending: '[{count, plural, one {# second is} other {# seconds are}} still being transcribed]',
})
