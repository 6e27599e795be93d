import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { CalendarProvider } from '@shared/cloud/calendar'
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { CALENDAR_CONNECTIONS_QUERY_KEY, CALENDAR_EVENTS_KEY } from './home-data'
import { disconnectCalendar, startCalendarConnect } from './requests'
import { calendarWords } from './words'

/** Product names, which no language changes. */
export const CALENDAR_NAMES: Record<CalendarProvider, string> = {
  google: 'Google Calendar',
  outlook: 'Microsoft Calendar',
}

/** Both tell the person when they fail. A new connection shows when the window has the focus again. */
export function useConnectCalendar() {
  const { t } = useT(calendarWords)
  const queries = useQueryClient()
  const [connecting, setConnecting] = useState<CalendarProvider | null>(null)
  const [disconnecting, setDisconnecting] = useState<CalendarProvider | null>(null)

  async function connect(provider: CalendarProvider): Promise<void> {
    setConnecting(provider)
    try {
      const started = await startCalendarConnect(provider)
      if (!started.ok) notify('error', started.error ?? t('integrationsCalendarStartFailed'))
    } catch (error) {
      console.warn('[Integrations] Failed to start calendar OAuth:', error)
      notify('error', t('integrationsCalendarConnectFailed'))
    } finally {
      setConnecting(null)
    }
  }

  async function disconnect(provider: CalendarProvider): Promise<void> {
    setDisconnecting(provider)
    try {
      await disconnectCalendar(provider)
      await queries.invalidateQueries({ queryKey: CALENDAR_CONNECTIONS_QUERY_KEY })
      void queries.invalidateQueries({ queryKey: CALENDAR_EVENTS_KEY })
      notify('success', t('integrationsProviderDisconnected', { provider: CALENDAR_NAMES[provider] }))
    } catch (error) {
      console.warn('[Integrations] Failed to disconnect calendar:', error)
      notify('error', t('integrationsCalendarDisconnectFailed'))
    } finally {
      setDisconnecting(null)
    }
  }

  return { connect, disconnect, connecting, disconnecting }
}
