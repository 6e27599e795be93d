import { defineWords } from '@renderer/lib/i18n/define'

export const screenWords = defineWords('desktop', {
  screenRecRecordingError: 'The recording stopped because of an error. Everything up to that moment is kept.',
  screenRecPictureEnded:
    'The recording ended because its screen or window is no longer there. Everything up to that moment is kept.',
  screenRecNothingRecorded: 'Nothing was recorded. Start the recording again.',
  screenRecProcessFailed:
    'The recording could not be finished. It is kept on this computer; open it from Recent Sessions to try again.',
  screenShotNotSaved: 'The screenshot was not saved. Check that there is room on the disk.',
  screenRecWindowMinimised: 'The recorded window is minimised. Bring it back, or the film shows a still picture.',
  screenRecWindowClosed: 'The recorded window was closed. Nothing more of it is recorded.',
})
