import { defineWords } from '@renderer/lib/i18n/define'

export const autoRecordWords = defineWords('desktop', {
  calendarAutoRecordSoon: '“{title}” is about to be recorded on this computer',
  calendarAutoRecordSeconds: 'In {count, plural, one {# second} other {# seconds}}',
  calendarAutoRecordCancel: 'Don’t record',
  calendarAutoRecordMissed: '“{title}” was not recorded by itself',
  calendarAutoRecordMissedBody: 'Another recording was still running when it began.',
  calendarAutoRecordGone: '“{title}” was cancelled or moved, so it is not being recorded.',
  calendarStopReminderTitle: '“{title}” is over. Still recording.',
  calendarStopReminderBody: 'Nothing has been heard for two minutes. Stop when you are done.',
  calendarStopReminderGo: 'Show the recording',
})
