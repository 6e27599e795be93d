import { planned, push } from '../operations'

export const clip = {
  save: planned.request('clip:save'),
  cancel: planned.request('clip:cancel'),
  onProgress: push.disposer('clip:progress'),
}
