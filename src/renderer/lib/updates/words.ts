import { defineWords } from '@renderer/lib/i18n/define'

export const updateWords = defineWords('desktop', {
  updateAfterMeetingTitle: 'Version {version} is ready',
  updateAfterMeetingBody: 'Your meeting has ended. A restart takes a moment.',
  updateAfterMeetingRestart: 'Restart',
  updateAfterMeetingLater: 'Later',
})
