import { defineWords } from '@renderer/lib/i18n/define'

export const calendarWords = defineWords('desktop', {
  meetingBarRecordLocal: 'Record on This computer',
  meetingBarRecordCloud: 'Record on Cloud',
  v2HomeSeriesOn: 'This series now goes into {collection}',
  v2HomeSeriesFiled:
    '{count, plural, one {# earlier recording was} other {# earlier recordings were}} moved there as well.',
  v2HomeSeriesOff: 'This series no longer goes into a collection',
  v2HomeSeriesFailed: 'That was not saved. Check your connection, then try again.',
})
