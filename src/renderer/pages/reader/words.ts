import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'

export const readerWords = defineWords('desktop', {
  ...pageWords.messages,

  readerSpeaker: 'Speaker {label}',
  readerNoWords: 'This recording has no words yet.',
  readerNotFound: 'This recording is not here',
  readerNotFoundBody: 'It may have been deleted, or it belongs to another account.',
  readerFailed: 'This recording could not be opened',
  readerComing: 'The player and editing come with a later version.',
  readerTranscript: 'Transcript',
  readerToTranscript: 'Go to the transcript',
  readerWording: 'Language of the transcript',
  readerOriginal: 'Original',
  readerTranslation: 'Translation',

  readerWhoSpoke: 'Who spoke',
  readerSpeakersPending: 'Working out who speaks when',

  readerSummary: 'Summary',
  readerActionItems: 'Action items',
  readerSummaryWaiting: 'The summary comes next. You can read on meanwhile.',
  readerSummaryWriting: 'The summary is being written. You can read on meanwhile.',
  readerSummaryNoModel: 'There is no summary, because no language model is ready on this computer.',
  readerOpenLocalMode: 'Open Local Mode settings',
  readerSummaryFailed: 'The summary could not be written. Your transcript is safe.',
  readerSummaryNone: 'This recording has no summary yet.',
  readerSummaryWrite: 'Write the summary',
  afterStopCloudInstead: 'Write it with cloud AI instead',
  afterStopCloudNotAllowed: 'This recording cannot be sent to cloud AI.',
  afterStopCloudFailed: 'Cloud AI could not write the summary.',
  readerCloudTitle: 'Write the summary with cloud AI?',
  readerCloudBody: 'The text of the transcript is sent to the cloud. The audio stays on this computer.',
  readerCloudConsentReason: 'To write this summary, cloud AI needs the text of the transcript.',

  readerChapters: 'Chapters',
  readerChaptersWriting: 'Writing the chapters',
  readerChaptersFailed: 'The chapters could not be written.',

  comingReader: 'Recording',
})
