import { planned } from '../../operations'
import { offlineVoiceInPerson } from './voice-in-person'

export const offlineVoice = {
  status: planned.request('offline:voice:status'),
  defaultOnNoticeShown: planned.request('offline:voice:default-on-notice-shown'),
  setOptIn: planned.request('offline:voice:set-opt-in'),
  resyncVoiceprints: planned.request('offline:voice:resync'),
  matchRecording: planned.request('offline:voice:match-recording'),
  inPerson: offlineVoiceInPerson,
}
