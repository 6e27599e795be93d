import { planned, push } from '../../operations'

export const offlineStreaming = {
  prewarm: planned.request('offline:streaming:prewarm'),
  cancelPrewarm: planned.request('offline:streaming:cancel-prewarm'),
  start: planned.request('offline:streaming:start'),
  sendPcm: planned.request('offline:streaming:pcm'),
  stop: planned.request('offline:streaming:stop'),
  cancel: planned.request('offline:streaming:cancel'),
  release: planned.request('offline:streaming:release'),
  setPreviewLive: planned.request('offline:streaming:preview'),
  persist: planned.request('offline:streaming:persist'),
  onBegin: push.replace('offline:streaming:begin'),
  onTurn: push.replace('offline:streaming:turn'),
  onTermination: push.replace('offline:streaming:termination'),
  onPace: push.replace('offline:streaming:pace'),
  onError: push.replace('offline:streaming:error'),
}
