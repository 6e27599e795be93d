import { planned } from '../operations'

export const syncScope = {
  flip: planned.request('sync-scope:flip'),
  flipBulk: planned.request('sync-scope:flip-bulk'),
  listPending: planned.request('sync-scope:list-pending'),
}
