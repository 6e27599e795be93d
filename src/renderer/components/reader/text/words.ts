import { defineWords } from '@renderer/lib/i18n/define'

export const textWords = defineWords('desktop', {
  readerTranscript: 'Transcript',
  readerNoWords: 'This recording has no words yet.',
  readerPlayFrom: 'Play from {time}',
  readerRenameSpeaker: 'Rename {name} everywhere',
  readerSpeakerName: 'Name of the speaker',
  readerSaveName: 'Save the name',
  readerRenameFailed: 'The name was not saved.',
})
