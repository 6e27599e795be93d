import { defineWords } from '@renderer/lib/i18n/define'

export const calendarWords = defineWords('desktop', {
  meetingBarRecordLocal: 'Record on This computer',
  meetingBarRecordCloud: 'Record on Cloud',
})
