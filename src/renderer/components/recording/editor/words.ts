/*
 * Holds the English texts for the controls of the recording editor and the meeting video bar.
 * Components pass the table to useT and look up a text by its key, giving values for the
 * placeholders in braces.
 */
import { playbackWords } from '@renderer/components/playback/words'
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * Placeholder names have to match what callers pass, such as length, start and end for
 * screenTrimKeeps. In the plural forms # prints the count and =0 matches zero exactly: 2 gives "2
 * screenshots" and 0 gives "no screenshots". screenExportShotsBody needs no =0 form, as its row is
 * drawn only for counts above zero.
 */
export const editorControlWords = defineWords('desktop', {
  readerTimeOf: playbackWords.messages.readerTimeOf,

  screenSteps: 'Steps',
  screenStepPreview: 'Preview',
  screenStepTrim: 'Trim',
  screenStepScreenshots: 'Screenshots',
  screenStepSend: 'Save or send',
  screenStepOptional: 'optional',

  screenTranscript: 'What was said',

  screenTrimStart: 'Start of what you keep',
  screenTrimEnd: 'End of what you keep',
  screenTrimWhole: 'Drag the ends to keep only a part.',
  screenTrimKeeps: 'Keeps {length}, from {start} to {end}',
  screenTrimStartHere: 'Start here',
  screenTrimEndHere: 'End here',
  screenTrimReset: 'Reset',

  screenExportTitle: 'Save or send',
  screenExportFacts:
    '{duration}, {count, plural, =0 {no screenshots} one {# screenshot} other {# screenshots}}. Save it as files, or have it transcribed.',
  screenExportVideo: 'Video',
  screenExportVideoBody: 'A file that any player opens',
  screenExportShots: 'Screenshots',
  screenExportShotsBody: '{count, plural, one {# picture} other {# pictures}}, in a folder of your choice',
  screenExportSave: 'Save',
  screenExportSaved: 'Saved',
  screenExportSendButton: 'Send',
  screenExportSent: 'On its way',
  screenExportSaveFailed: 'The video was not saved. Check that there is room on the disk, then try again.',
  screenExportScreenshotsFailed:
    'The screenshots were not saved. Check that there is room on the disk, then try again.',
  screenExportQueueFailed: 'The recording was not sent. It is still here; try again.',

  meetingVideoSave: 'Save video',
  meetingVideoSaveShots: 'Save screenshots',
  meetingVideoDone: 'Done',
  meetingVideoAttach: 'Attach',
  meetingVideoMore: 'More',
  meetingVideoDiscard: 'Discard video',
})
