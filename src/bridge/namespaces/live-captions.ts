import { planned, push } from '../operations'

export interface LiveCaptionsState {
  /** A recording is publishing captions. */
  available: boolean
  open: boolean
}

export const liveCaptions = {
  publish: planned.oneWay<(source: string, frame: unknown) => void>('live-captions:publish'),
  toggle: planned.request<() => { ok: true; open: boolean } | { ok: false; reason: string }>('live-captions:toggle'),
  getState: planned.request<() => LiveCaptionsState>('live-captions:get-state'),
  onState: push.disposer<[state: LiveCaptionsState]>('live-captions:state'),
  onFailed: push.disposer('live-captions:failed'),
  getFrame: planned.request('live-captions:get-frame'),
  getSettings: planned.request('live-captions:get-settings'),
  setSettings: planned.oneWay('live-captions:set-settings'),
  resize: planned.oneWay('live-captions:resize'),
  close: planned.oneWay('live-captions:close'),
  onFrame: push.disposer('live-captions:frame'),
  onHover: push.disposer('live-captions:hover'),
}
