import { planned, push } from '../../operations'

export const offlineRedo = {
  speakers: planned.request('offline:redo:speakers'),
  transcript: planned.request('offline:redo:transcript'),
  status: planned.request('offline:redo:status'),
  undo: planned.request('offline:redo:undo'),
  prepareSummary: planned.request('offline:redo:prepare-summary'),
  onChanged: push.disposer('offline:redo:changed'),
}
