import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { afterStopWords } from '@renderer/meeting/after-stop/words'

export const readerWords = defineWords('desktop', {
  ...pageWords.messages,
  ...afterStopWords.messages,

  readerSpeaker: 'Speaker {label}',
  readerNoWords: 'This recording has no words yet.',
  readerComing: 'The player and editing come with a later version.',
  readerTranscript: 'Transcript',
  readerNotes: 'Notes',
  readerToTranscript: 'Go to the transcript',
  readerWording: 'Language of the transcript',
  readerOriginal: 'Original',
  readerTranslation: 'Translation',

  readerWhoSpoke: 'Who spoke',
  readerSpeakersPending: 'Working out who speaks when',

  readerSummary: 'Summary',
  readerActionItems: 'Action items',
  readerSummaryWaiting:
    'The summary will be written on this computer when the speakers are done, in about {count} min.',
  readerSummaryWritingInCloud: 'The summary is being written. That takes a few seconds.',
  readerSummaryWriting: 'The summary is being written. You can read on meanwhile.',
  readerSummaryNoModel: 'There is no summary, because no language model is ready on this computer.',
  readerOpenLocalMode: 'Open Local Mode settings',
  readerSummaryFailed: 'The summary was not written.',
  readerSummaryReasonCheck: 'What came back did not read as a summary, so it was not kept.',
  readerSummaryReasonRoom: 'This computer had too little free memory for it.',
  readerSummaryReasonTooLong: 'It took too long on this computer.',
  readerSummarySkipped: 'You skipped the summary for this recording.',
  readerSummaryOff: 'The summary after a meeting is switched off in your settings.',
  readerSummaryTooShort: 'Too short to summarize',
  readerSummaryNone: 'This recording has no summary yet.',
  readerSummaryWrite: 'Write the summary',
  afterStopCloudNotAllowed: 'This recording cannot be sent to cloud AI.',
  afterStopCloudFailed: 'Cloud AI could not write the summary.',
  readerCloudTitle: 'Write the summary with cloud AI?',
  readerCloudBody: 'The text of the transcript is sent to the cloud. The audio stays on this computer.',
  readerCloudConsentReason: 'To write this summary, cloud AI needs the text of the transcript.',

  readerChapters: 'Chapters',
  readerChaptersWriting: 'Writing the chapters',
  readerChaptersFailed: 'The chapters could not be written.',
})
