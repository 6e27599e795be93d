import { planned, push } from '../operations'

export const liveCaptions = {
  publish: planned.oneWay('live-captions:publish'),
  toggle: planned.request('live-captions:toggle'),
  getState: planned.request('live-captions:get-state'),
  onState: push.disposer('live-captions:state'),
  onFailed: push.disposer('live-captions:failed'),
  getFrame: planned.request('live-captions:get-frame'),
  getSettings: planned.request('live-captions:get-settings'),
  setSettings: planned.oneWay('live-captions:set-settings'),
  resize: planned.oneWay('live-captions:resize'),
  close: planned.oneWay('live-captions:close'),
  onFrame: push.disposer('live-captions:frame'),
  onHover: push.disposer('live-captions:hover'),
}
