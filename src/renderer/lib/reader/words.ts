/*
 * Defines the English messages about recording names, action items, corrections and speakers, in
 * groups, so that a module can take just the group it needs, as the undo of a correction does
 * through getT. Names in braces mark where a value belongs.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const recordingNameWords = defineWords('desktop', {
  txNameUntitledMeeting: 'Untitled Meeting',
  txNameUntitledMeetingOf: 'Untitled Meeting, {date}',
  txNameVoiceMemo: 'Voice Memo {number}',
  txNameRecording: 'Recording - {date}',
})

export const actionItemWords = defineWords('desktop', {
  v2ReaderItemsChanged: 'The action items have changed meanwhile, and were read again.',
})

export const correctionWords = defineWords('desktop', {
  readerUndo: 'Undo',
  readerLinesChanged: 'The transcript has changed meanwhile, and was read again.',
  v2FixFailed: 'The transcript was not changed',
})

/**
 * Shares one text with correctionWords, which must stay defined above, since it is read while this
 * module loads.
 */
export const speakerNameWords = defineWords('desktop', {
  readerSpeakerNamed: '{speaker} is now {name}',
  readerSpeakerUnnamed: '{speaker} has no name any more',
  readerSpeakerUndo: 'Undo',
  readerLinesChanged: correctionWords.messages.readerLinesChanged,
  txDetailSpeakerSaveFailed: 'The speaker was not changed. You may be offline.',
  v2ReaderSpeakersStillAdding: 'The speakers are still being added. Name them when that has finished.',
})
