import type { LiveSpeakerPersonView, LiveSpeakerSampleResult, LiveSpeakerStatus } from '@shared/live-speakers/types'
import type { LiveSpeakerUpdate } from '@shared/speakers/live-update'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import { planned, push } from '../../operations'

/** A final turn of a cloud meeting, with the label that its stream gave it. */
export interface CloudSpeakerTurn {
  turnOrder: number
  startMs: Milliseconds
  endMs: Milliseconds
  speaker: string
  text?: string
}

type Started = { ok: true; id: string; sessionId: string } | { ok: false; code: 'NO_SESSION' }

/** Sound is 16 kHz mono PCM of 16 bits. */
export const offlineSpeakers = {
  status: planned.request<() => LiveSpeakerStatus>('offline:speakers:status'),
  download: planned.request<() => { ok: true } | { ok: false; error: string }>('offline:speakers:download'),

  // The people of the running conversation
  people: planned.request<() => LiveSpeakerPersonView[]>('offline:speakers:people'),
  sample: planned.request<(sound: { pcm: Uint8Array }) => LiveSpeakerSampleResult>('offline:speakers:sample'),
  addPerson:
    planned.request<
      (
        sampleId: string,
        name: string,
        you?: boolean,
      ) => { ok: true; people: LiveSpeakerPersonView[] } | { ok: false; code: 'NO_SAMPLE' | 'FULL' }
    >('offline:speakers:add-person'),
  removePerson: planned.request<(personId: string) => LiveSpeakerPersonView[]>('offline:speakers:remove-person'),
  answerLikely:
    planned.request<(answer: { label: string; profileId: string; accept: boolean }) => { ok: boolean }>(
      'offline:speakers:likely',
    ),

  // Its sound and words, for the cards that save a voice
  voiceClip:
    planned.request<
      (
        label: string,
      ) =>
        | { ok: true; pcm: Uint8Array; seconds: Seconds }
        | { ok: false; code: 'NO_SESSION' | 'MIXED' | 'TOO_SHORT'; seconds?: Seconds }
    >('offline:speakers:voice-clip'),
  listenStart: planned.request<() => Started>('offline:speakers:listen-start'),
  listenText:
    planned.request<(id: string) => { ok: true; text: string; language: string | null } | { ok: false }>(
      'offline:speakers:listen-text',
    ),
  listenStop: planned.request<(id: string) => { ok: boolean }>('offline:speakers:listen-stop'),
  captureStart: planned.request<(maxMs?: Milliseconds) => Started>('offline:speakers:capture-start'),
  captureProgress: planned.request<
    (
      id: string,
    ) =>
      | { ok: true; voicedMs: Milliseconds; quietMs: Milliseconds; totalMs: Milliseconds; full: boolean }
      | { ok: false }
  >('offline:speakers:capture-progress'),
  /** Hands its sound over once. */
  captureTake: planned.request<(id: string) => { ok: true; pcm: Uint8Array } | { ok: false; code: 'NO_CAPTURE' }>(
    'offline:speakers:capture-take',
  ),
  captureCancel: planned.request<(id: string) => { ok: boolean }>('offline:speakers:capture-cancel'),

  // A meeting that the cloud transcribes
  cloudStart:
    planned.request<(sessionId: string, language?: string) => { ok: boolean }>('offline:speakers:cloud-start'),
  cloudPcm: planned.oneWay<(sessionId: string, pcm: Uint8Array) => void>('offline:speakers:cloud-pcm'),
  cloudTurns: planned.oneWay<(sessionId: string, turns: CloudSpeakerTurn[]) => void>('offline:speakers:cloud-turns'),
  cloudStop: planned.request<(sessionId: string) => { ok: true }>('offline:speakers:cloud-stop'),
  onUpdate: push.disposer<[update: LiveSpeakerUpdate]>('offline:speakers:update'),
}
