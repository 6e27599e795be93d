import { planned } from '../../operations'

export const offlineMedia = {
  silenceMap: planned.request('offline:media:silence-map'),
  exportCut: planned.request('offline:media:export-cut'),
}
