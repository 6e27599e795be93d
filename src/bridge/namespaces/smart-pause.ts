import { planned, push } from '../operations'

/** What `subscribe` tells the main process by itself; served like a namespace. */
export const smartPauseSubscribers = {
  subscribe: planned.request('smart-pause:subscribe'),
  unsubscribe: planned.request('smart-pause:unsubscribe'),
}

export const smartPause = {
  subscribe: push.mainRegistered('smart-pause:state-changed', { registration: smartPauseSubscribers }),
  start: planned.request('smart-pause:start'),
  confirmStillThere: planned.request('smart-pause:confirm'),
  resume: planned.request('smart-pause:resume'),
  terminate: planned.request('smart-pause:terminate'),
  getState: planned.request('smart-pause:get-state'),
}
