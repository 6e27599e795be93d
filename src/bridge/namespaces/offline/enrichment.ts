import { planned } from '../../operations'

export const offlineEnrichment = {
  get: planned.request('offline:enrichment:get'),
}
