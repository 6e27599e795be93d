import { defineWords } from '@renderer/lib/i18n/define'

export const sessionWords = defineWords('desktop', {
  signInNudge: 'Sign in to sync, share and use the cloud features.',

  offlineAuthBanner:
    '{days, plural, =0 {Offline. You stay signed in for less than a day.} one {Offline. You stay signed in for # more day.} other {Offline. You stay signed in for # more days.}}',
  signOutPostponedTitle: 'Your recording is safe on this computer, but your sign-in has expired.',
  signOutPostponedBody: 'You can sign in again once it has ended and is saved.',

  signOutBlockedMeetingTitle: 'Your meeting is not finished',
  signOutBlockedMeetingRecording: 'It is being recorded. Stop it first, so that it is saved to your account.',
  signOutBlockedMeetingPaused: 'It is paused. Stop it first, so that it is saved to your account.',
  signOutBlockedMeetingSaving: 'It is being saved. You can sign out as soon as that is done.',
  signOutBlockedRecordingTitle: 'Your recording is not finished',
  signOutBlockedRecording: 'Stop it first, so that it is saved to your account.',
  signOutBlockedRecordingSaving: 'It is being saved. You can sign out as soon as that is done.',
  signOutBlockedCancel: 'Stay signed in',
  signOutBlockedGoToMeeting: 'Go to the meeting',
  signOutBlockedGoToRecording: 'Go to the recording',
})
