import type * as z from 'zod'
import { push, request } from '../operations'
import type * as schemas from '../schemas/calendar'

export type CalendarEvent = z.infer<typeof schemas.event>

export const calendar = {
  cacheEvents: request<(events: CalendarEvent[]) => { cached: number }>('calendar:cache-events'),
  getEvents: request<(from: number, to: number) => CalendarEvent[]>('calendar:get-events'),
  onReminder: push.disposer<[reminder: { eventId: string; title: string; startTime: number }]>('calendar:reminder'),
}
