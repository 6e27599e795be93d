import type * as z from 'zod'
import { push, request } from '../operations'
import type * as schemas from '../schemas/calendar'

export type CalendarEvent = z.infer<typeof schemas.event>

export const calendar = {
  /** `isWhole`: what they leave out is not in the calendar. So it is without any event. */
  cacheEvents: request<(events: CalendarEvent[], isWhole?: boolean) => { cached: number }>('calendar:cache-events'),
  getEvents: request<(from: number, to: number) => CalendarEvent[]>('calendar:get-events'),
  onReminder: push.disposer<[reminder: { eventId: string; title: string; startTime: number }]>('calendar:reminder'),
}
