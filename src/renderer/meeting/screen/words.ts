import { defineWords } from '@renderer/lib/i18n/define'

export const meetingScreenWords = defineWords('desktop', {
  meetingScreenMeetingWindow: '{app} window',
  meetingScreenEntireScreen: 'Entire screen (Display {n})',
  meetingScreenChooseSource: 'Choose a screen or a window',
  meetingScreenSourceChip: 'Screen: {source}',

  meetingScreenStartFailed: 'The screen is not being recorded',
  meetingScreenStartFailedBody: 'The meeting is. You can add the screen again.',
  meetingScreenEnded: 'The screen is no longer being recorded',
  meetingScreenEndedBody: 'The meeting goes on. The video up to this moment is kept with it.',
  meetingScreenDiskFullBody:
    'The disk is almost full, and the meeting needs the rest. The video up to this moment is kept with it.',
  meetingScreenFinishFailed: 'The meeting’s screen video could not be finished',
  meetingScreenRecoverNotJoined: 'The meeting was recovered without its screen video',
  meetingScreenRecoverNotJoinedBody: 'The video is kept on this computer, among the recent screen recordings.',
})
