import { planned } from '../../operations'

export const offlineAutoEngine = {
  status: planned.request('offline:auto-engine:status'),
  prepare: planned.request('offline:auto-engine:prepare'),
  set: planned.request('offline:auto-engine:set'),
}
