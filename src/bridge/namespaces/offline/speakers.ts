import type { LiveSpeakerUpdate } from '@shared/speakers/live-update'
import type { Milliseconds } from '@shared/time/durations'
import { planned, push } from '../../operations'

/** A final turn of a cloud meeting, with the label that its stream gave it. */
export interface CloudSpeakerTurn {
  turnOrder: number
  startMs: Milliseconds
  endMs: Milliseconds
  speaker: string
  text?: string
}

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
  cloudStart:
    planned.request<(sessionId: string, language?: string) => { ok: boolean }>('offline:speakers:cloud-start'),
  cloudPcm: planned.oneWay<(sessionId: string, pcm: Uint8Array) => void>('offline:speakers:cloud-pcm'),
  cloudTurns: planned.oneWay<(sessionId: string, turns: CloudSpeakerTurn[]) => void>('offline:speakers:cloud-turns'),
  cloudStop: planned.request<(sessionId: string) => { ok: true }>('offline:speakers:cloud-stop'),
  onUpdate: push.disposer<[update: LiveSpeakerUpdate]>('offline:speakers:update'),
}
