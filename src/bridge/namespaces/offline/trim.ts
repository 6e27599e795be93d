import { planned, push } from '../../operations'

export const offlineTrim = {
  status: planned.request('offline:trim:status'),
  options: planned.request('offline:trim:options'),
  run: planned.request('offline:trim:run'),
  undo: planned.request('offline:trim:undo'),
  onProgress: push.disposer('offline:trim:progress'),
}
