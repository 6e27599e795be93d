/*
 * Builds the word set that both states of the meeting prompt read through `useT`. The shared
 * calendar messages are spread first, so a key given in both places would take the text written
 * here. The card fills `{minutes}` with the same value it stores as the setting.
 */
import { calendarWords } from '@renderer/lib/calendar/words'
import { defineWords } from '@renderer/lib/i18n/define'

export const nextMeetingWords = defineWords('desktop', {
  ...calendarWords.messages,

  nextMeetingTitle: 'Record your next meeting',
  nextMeetingConnect: 'Connect your calendar to be reminded of it.',
  nextMeetingOneTap: 'Click the reminder to start recording on this computer.',
  nextMeetingReady: 'Click the reminder to open the meeting, ready to record.',
  nextMeetingNotNow: 'Not now',
  nextMeetingConnected: 'Your calendar is connected',
  nextMeetingAutoRecord:
    'Meetings can also record themselves: pick one in the calendar and turn on “Record by itself”.',
  nextMeetingReminderOpens: 'The reminder opens the meeting, ready to record.',
  nextMeetingReminderOff: 'Quorvel can remind you of meetings. The reminder opens the meeting, ready to record.',
  nextMeetingRemind: 'Remind me {minutes} minutes before',
  nextMeetingRemindFailed: 'This computer could not store that. Try again.',
  nextMeetingOpenCalendar: 'Open calendar',
  nextMeetingDone: 'Done',
})
