import { defineWords } from '@renderer/lib/i18n/define'

export const afterStopWords = defineWords('desktop', {
  afterStopNotifyTitle: 'Your summary is ready',
  afterStopNotifyUntitled: 'Your recording',

  afterStopProgress: 'Finishing this recording',
  afterStopAudio: 'Audio',
  afterStopAudioSaved: 'Audio saved',
  afterStopTranscript: 'Transcript',
  afterStopSpeakers: 'Speakers',
  afterStopSummary: 'Summary',
  afterStopChapters: 'Chapters',
  afterStopCloudCheck: 'Cloud check',
  afterStopDone: 'done',
  afterStopWorking: 'in progress',
  afterStopNext: 'next',
  afterStopFailed: 'failed',
  afterStopSkipped: 'skipped',
  afterStopTooShort: 'too short',
  afterStopFewSeconds: 'a few seconds',
  afterStopAboutMinutes: 'about {count} min',
  afterStopOptions: 'Options',
  afterStopSkipSummary: 'Skip the summary',
  afterStopSkipFailed: 'The summary could not be skipped.',
  afterStopCloudInstead: 'Write it with cloud AI instead',
  afterStopSavedLocal: 'Saved',
  afterStopSavedCloud: 'Saved',
})
