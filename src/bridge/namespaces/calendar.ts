import { push, request } from '../operations'

export interface CalendarEvent {
  id: string
  provider: string
  externalId: string
  title: string
  description?: string
  startTime: number
  endTime: number
  attendees: string[]
  meetingUrl?: string
  organizer?: string
}

export const calendar = {
  cacheEvents: request<(events: CalendarEvent[]) => { cached: number }>('calendar:cache-events'),
  getEvents: request<(from: number, to: number) => CalendarEvent[]>('calendar:get-events'),
  onReminder: push.disposer<[reminder: { eventId: string; title: string; startTime: number }]>('calendar:reminder'),
}
