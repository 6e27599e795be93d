import { defineWords } from '@renderer/lib/i18n/define'

export const textWords = defineWords('desktop', {
  readerTranscript: 'Transcript',
  readerNoWords: 'No words were heard in this recording.',
  readerNotTranscribed: 'This recording could not be transcribed.',
  readerCopyTranscript: 'Copy the transcript',
  readerTranscriptCopied: 'The transcript is copied',
  readerTranscriptNotCopied: 'The transcript was not copied',
  readerPlayFrom: 'Play from {time}',
  readerRenameSpeaker: 'Rename {name} everywhere',
  v2ReaderSpeakerInMeeting: 'In this meeting',
  v2ReaderNameSpeakerAs: 'Name this speaker {name} {email}',
  readerSpeakerName: 'Name of the speaker',
  readerSaveName: 'Save the name',
  readerRenameFailed: 'The name was not saved.',
})
