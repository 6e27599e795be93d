import type { LiveSpeakerUpdate } from '@shared/speakers/live-update'
import { planned, push } from '../../operations'

export const offlineSpeakers = {
  status: planned.request('offline:speakers:status'),
  download: planned.request('offline:speakers:download'),
  people: planned.request('offline:speakers:people'),
  sample: planned.request('offline:speakers:sample'),
  addPerson: planned.request('offline:speakers:add-person'),
  removePerson: planned.request('offline:speakers:remove-person'),
  answerLikely: planned.request('offline:speakers:likely'),
  voiceClip: planned.request('offline:speakers:voice-clip'),
  listenStart: planned.request('offline:speakers:listen-start'),
  listenText: planned.request('offline:speakers:listen-text'),
  listenStop: planned.request('offline:speakers:listen-stop'),
  captureStart: planned.request('offline:speakers:capture-start'),
  captureProgress: planned.request('offline:speakers:capture-progress'),
  captureTake: planned.request('offline:speakers:capture-take'),
  captureCancel: planned.request('offline:speakers:capture-cancel'),
  cloudStart: planned.request('offline:speakers:cloud-start'),
  cloudPcm: planned.oneWay('offline:speakers:cloud-pcm'),
  cloudTurns: planned.oneWay('offline:speakers:cloud-turns'),
  cloudStop: planned.request('offline:speakers:cloud-stop'),
  onUpdate: push.disposer<[update: LiveSpeakerUpdate]>('offline:speakers:update'),
}
