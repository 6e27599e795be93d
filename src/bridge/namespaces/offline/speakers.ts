import type { LiveSpeakerPersonView, LiveSpeakerSampleResult, LiveSpeakerStatus } from '@shared/live-speakers/types'
import type { LiveSpeakerUpdate } from '@shared/speakers/live-update'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import { oneWay, push, request } from '../../operations'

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
  status: request<() => LiveSpeakerStatus>('offline:speakers:status'),
  download: request<() => { ok: true } | { ok: false; error: string }>('offline:speakers:download'),

  // The people of the running conversation
  people: request<() => LiveSpeakerPersonView[]>('offline:speakers:people'),
  sample: request<(sound: { pcm: Uint8Array }) => LiveSpeakerSampleResult>('offline:speakers:sample'),
  addPerson:
    request<
      (
        sampleId: string,
        name: string,
        you?: boolean,
      ) => { ok: true; people: LiveSpeakerPersonView[] } | { ok: false; code: 'NO_SAMPLE' | 'FULL' }
    >('offline:speakers:add-person'),
  removePerson: request<(personId: string) => LiveSpeakerPersonView[]>('offline:speakers:remove-person'),
  /** The user is done with naming people. If an unknown voice goes on, an update asks whether it is somebody new. */
  everybodyAdded: request<() => void>('offline:speakers:everybody-added'),
  answerLikely:
    request<(answer: { label: string; profileId: string; accept: boolean }) => { ok: boolean }>(
      'offline:speakers:likely',
    ),

  // Its sound and words, for the cards that save a voice
  voiceClip:
    request<
      (
        label: string,
      ) =>
        | { ok: true; pcm: Uint8Array; seconds: Seconds }
        | { ok: false; code: 'NO_SESSION' | 'MIXED' | 'TOO_SHORT'; seconds?: Seconds }
    >('offline:speakers:voice-clip'),
  listenStart: request<() => Started>('offline:speakers:listen-start'),
  listenText:
    request<
      (id: string) =>
        | {
            ok: true
            text: string
            language: string | null
            /** Somebody has gone on talking, and those words are still to come. */
            isBehind?: boolean
          }
        | { ok: false }
    >('offline:speakers:listen-text'),
  listenStop: request<(id: string) => { ok: boolean }>('offline:speakers:listen-stop'),
  captureStart: request<(maxMs?: Milliseconds) => Started>('offline:speakers:capture-start'),
  captureProgress: request<
    (
      id: string,
    ) =>
      | { ok: true; voicedMs: Milliseconds; quietMs: Milliseconds; totalMs: Milliseconds; full: boolean }
      | { ok: false }
  >('offline:speakers:capture-progress'),
  /** Hands its sound over once. */
  captureTake: request<(id: string) => { ok: true; pcm: Uint8Array } | { ok: false; code: 'NO_CAPTURE' }>(
    'offline:speakers:capture-take',
  ),
  captureCancel: request<(id: string) => { ok: boolean }>('offline:speakers:capture-cancel'),

  // A meeting that the cloud transcribes
  cloudStart: request<(sessionId: string, language?: string) => { ok: boolean }>('offline:speakers:cloud-start'),
  cloudPcm: oneWay<(sessionId: string, pcm: Uint8Array) => void>('offline:speakers:cloud-pcm'),
  cloudTurns: oneWay<(sessionId: string, turns: CloudSpeakerTurn[]) => void>('offline:speakers:cloud-turns'),
  cloudStop: request<(sessionId: string) => { ok: true }>('offline:speakers:cloud-stop'),
  onUpdate: push.disposer<[update: LiveSpeakerUpdate]>('offline:speakers:update'),
}
