import { defineWords } from '@renderer/lib/i18n/define'
import { afterStopWords } from '@renderer/meeting/after-stop/words'

export const readerProcessingWords = defineWords('desktop', {
  ...afterStopWords.messages,

  v2ReaderSummaryComing: 'The summary is on its way',

  redoSection: 'Redo on this computer',
  redoSummary: 'Summary…',
  redoSpeakers: 'Speakers…',
  redoTranscript: 'Transcript…',
  redoUndoSummary: 'Bring the earlier summary back',
  redoUndoSpeakers: 'Bring the earlier speakers back',
  redoUndoTranscript: 'Bring the earlier transcript back',
  redoUndo: 'Undo',

  redoSummaryFirstTitle: 'Write a summary?',
  redoSummaryFirstBody: 'The AI on this computer writes it from what was said and from your notes.',
  redoSummaryTitle: 'Write the summary again?',
  redoSummaryBody: 'The present summary stays until the new one is written, and can be brought back.',
  redoSummaryTemplate: 'Template',
  redoSpeakersTitle: 'Find the speakers again?',
  redoSpeakersBody: 'The sound is listened to anew. What was said stays as it is.',
  redoSpeakersCount: 'How many people speak?',
  redoSpeakersAutomatic: 'Automatic',
  redoSpeakersCountHint: 'From 1 to 20. Leave it empty to have them counted.',
  redoTranscriptTitle: 'Transcribe this recording again?',
  redoTranscriptBody: 'The present text is replaced, with your corrections in it. You can bring it back afterwards.',
  redoTranscriptLanguage: 'Language spoken',
  redoTranscriptAccurate: 'Use the most accurate model on this computer. It takes longer.',
  redoKeepNames: 'Keep the names of the speakers',
  redoStart: 'Start',

  redoSummaryRunning: 'Writing the summary again. You can read on meanwhile.',
  redoSpeakersRunning: 'Finding the speakers again. You can read on meanwhile.',
  redoTranscriptRunning: 'Transcribing again. You can read on meanwhile.',
  redoQueued: 'Waiting for other work on this computer to end.',
  redoSummaryDone: 'The new summary is here',
  redoSummaryFailed: 'The summary was not written again. The present one stays.',
  redoSpeakersDone: 'The speakers were found again',
  redoTranscriptDone: 'The new transcript is here',
  redoUndone: 'The earlier version is back',
  redoFailed: 'It did not work. Nothing has changed.',

  redoRefusedBusy: 'Something else is being done with this recording. Try again when it has ended.',
  redoRefusedNoAudio: 'The sound of this recording is not on this computer.',
  redoRefusedNoTranscript: 'This recording has no words yet.',
  redoRefusedNoModel: 'The model for this is not on this computer. Download it in Settings, Local Mode.',
  redoRefusedInCloud: 'This recording is in the cloud, so only its summary can be redone here.',
  redoRefusedNothing: 'There is nothing to bring back any more.',

  improveAccuracy: 'Improve accuracy…',
  improveAccuracyTitle: 'Transcribe this recording again?',
  improveAccuracyBody:
    'The cloud listens to the whole recording once more. Names and notes stay, and the first transcript can be brought back from this menu.',
  improveAccuracyTakes: 'This takes about {count} min.',
  improveAccuracyRunning: 'It is being transcribed. You can read on: the new transcript appears by itself.',
  improveAccuracyProcessing: 'This recording is still being processed. Try again when it has ended.',
  improveAccuracyStartFailed: 'It could not be started. Try again in a moment.',
  readerRetranscribeInFlight: 'This recording is being transcribed right now.',
  readerRetranscribeNoAudio: 'The cloud has no sound of this recording.',
  readerRetranscribeUnavailable: 'This recording cannot be transcribed again.',
})
