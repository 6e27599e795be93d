import { defineWords } from '@renderer/lib/i18n/define'

export const calendarWords = defineWords('desktop', {
  meetingBarRecordLocal: 'Record on This computer',
  meetingBarRecordCloud: 'Record on Cloud',
  v2HomeSeriesOn: 'This series now goes into {collection}',
  v2HomeSeriesFiled:
    '{count, plural, one {# earlier recording was} other {# earlier recordings were}} moved there as well.',
  v2HomeSeriesOff: 'This series no longer goes into a collection',
  integrationsCalendarStartFailed: 'The calendar’s page did not open. Try again.',
  integrationsCalendarConnectFailed: 'The calendar could not be connected. Check your connection, then try again.',
  integrationsCalendarDisconnectFailed: 'The calendar is still connected. Check your connection, then try again.',
  integrationsProviderDisconnected: '{provider} is disconnected',
  calendarExpired: 'Your calendar no longer shows us your meetings.',
  calendarConnectAgain: 'Connect again',
  calendarGooglePermissionMissing:
    'Google Calendar is connected, but Quorvel may not see its meetings. Connect it again and leave the tick in place.',
  calendarOutlookAccessDenied:
    'Microsoft Calendar is connected, but Quorvel may not see its meetings. Connect it again and leave the tick in place.',
  v2HomeSeriesFailed: 'That was not saved. Check your connection, then try again.',
})
