import { planned } from '../operations'

export const notes = {
  save: planned.request('notes:save'),
  load: planned.request('notes:load'),
  lineTimes: planned.request('notes:line-times'),
  saveEnhanced: planned.request('notes:save-enhanced'),
  listSessionsWithContent: planned.request<(keys: string[]) => string[]>('notes:list-sessions-with-content'),
  delete: planned.request('notes:delete'),
}
