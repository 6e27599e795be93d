import type * as z from 'zod'
import { push, request } from '../operations'
import type * as schemas from '../schemas/calendar'

export type CalendarEvent = z.infer<typeof schemas.event>

export const calendar = {
  /**
   * `incomplete`: the providers whose events may be missing. What is missing of any other is not in its calendar.
   * Undefined: any provider's may be. Without events and `incomplete`, the copy of all that comes is emptied.
   */
  cacheEvents: request<(events: CalendarEvent[], incomplete?: string[]) => { cached: number }>('calendar:cache-events'),
  getEvents: request<(from: number, to: number) => CalendarEvent[]>('calendar:get-events'),
  onReminder: push.disposer<[reminder: { eventId: string; title: string; startTime: number }]>('calendar:reminder'),
}
