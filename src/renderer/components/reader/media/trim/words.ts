import { defineWords } from '@renderer/lib/i18n/define'

export const trimWords = defineWords('desktop', {
  v2TrimMenu: 'Trim recording...',
  v2TrimUndoMenu: 'Undo trim',

  v2TrimTitle: 'Trim the recording',
  v2TrimBody: 'What lies outside is cut off: sound, words, chapters and notes. You can undo this for 30 days.',
  v2TrimBodyVideo: 'What lies outside is cut off: video, words, chapters and notes. You can undo this for 30 days.',
  v2TrimBodyCloud:
    'What lies outside is left out, for everyone who can open the recording. You can undo this at any time.',
  v2TrimSilence:
    '{minutes, plural, one {The last minute is silent, so it is left out.} other {The last # minutes are silent, so they are left out.}}',
  v2Trim: 'Trim',
  v2TrimWorking: 'Trimming',
  v2TrimWhole: 'This is the whole recording.',
  v2TrimBeyondEnd: 'The recording ends at {end}.',
  v2TrimDone: 'The recording is trimmed',
  v2TrimSummaryHidden: 'Others see the summary again once it is written anew.',
  v2TrimUndone: 'The recording is whole again',
  v2TrimUndoneWithoutEdits: 'Changes that you made to the words since the trim are gone.',
  v2TrimRewriteSummary: 'Write the summary again',

  v2TrimBlockedNotLocal: 'This recording is in the cloud. Open it there to trim it.',
  v2TrimBlockedProcessing: 'This recording is still being worked on. Trim it when that is done.',
  v2TrimBlockedSyncing: 'This recording is on its way to the cloud. Trim it when it has arrived.',
  v2TrimBlockedNotSaved: 'This recording is not saved yet. Try again in a moment.',
  v2TrimBlockedBusy: 'Something else is changing this recording. Try again in a moment.',
  v2TrimBlockedNoLength: 'The cloud does not know how long this recording is, so it cannot be trimmed.',
  v2TrimNoMedia: 'The sound of this recording is not on this computer.',
  v2TrimNothingToUndo: 'There is no trim to undo.',
  v2TrimFailed: 'The recording was not trimmed. It is as it was.',
  v2TrimUndoFailed: 'The trim was not undone. The recording is as it was.',
})
