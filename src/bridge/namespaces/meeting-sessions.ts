/*
 * Lists meetings as the rows that `meeting` describes, with an optional limit.
 */
import { request } from '../operations'
import type { MeetingRow } from './meeting'

export const meetingSessions = {
  list: request<(limit?: number) => MeetingRow[]>('meeting-sessions:list'),
}
