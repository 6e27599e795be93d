import { planned } from '../operations'

export const meetingSessions = {
  list: planned.request('meeting-sessions:list'),
}
