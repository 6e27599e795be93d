import { planned } from '../operations'

export const localCollections = {
  list: planned.request('local-collections:list'),
  add: planned.request('local-collections:add'),
  remove: planned.request('local-collections:remove'),
  reconcile: planned.request('local-collections:reconcile'),
}
