import { planned } from '../../operations'

export const offlineAskAll = {
  status: planned.request('offline:ask-all:status'),
  search: planned.request('offline:ask-all:search'),
}
