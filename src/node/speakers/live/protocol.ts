/**
 * The worker that hears a conversation while it runs. Sound is 16 kHz mono, signed 16-bit little-endian. Voice vectors
 * travel in these messages only: never log or store one.
 */
import { defineWorker } from '@node/processes/worker-protocol'
import { SAMPLE_RATE } from '@node/speech/wav-file'
import { SECOND } from '@shared/time/durations'
import * as z from 'zod'

export const SAMPLES_PER_MS = SAMPLE_RATE / SECOND

const pcm = z.custom<Uint8Array>((value) => value instanceof Uint8Array)
const vector = z.custom<Float32Array>((value) => value instanceof Float32Array)

const requests = z.discriminatedUnion('type', [
  z.object({ type: z.literal('load'), vadModel: z.string(), embeddingModel: z.string(), numThreads: z.number() }),
  z.object({ type: z.literal('pcm'), pcm }),
  /** Drops the sound held so far; the next sample is at this place of the conversation's clock. */
  z.object({ type: z.literal('reset'), atSamples: z.number() }),
  z.object({ type: z.literal('sample'), id: z.string(), pcm }),
])

const sample = z.object({
  voicedMs: z.number(),
  /** Of the speech, in decibels under full scale; -120 without any. */
  levelDb: z.number(),
  /** The voice of all speech together. Null when there is too little. */
  vector: vector.nullable(),
  /** The voice in each window of it. */
  windows: z.array(vector),
})

const replies = z.discriminatedUnion('type', [
  z.object({ type: z.literal('loaded'), loadMs: z.number(), dim: z.number() }),
  z.object({
    type: z.literal('hop'),
    endMs: z.number(),
    /** The share of the hop that is speech, from 0 to 1. */
    speech: z.number(),
    levelDb: z.number(),
    vector: vector.nullable(),
    costMs: z.number(),
  }),
  sample.extend({ type: z.literal('sample'), id: z.string() }),
  z.object({ type: z.literal('error'), message: z.string() }),
])

export const liveSpeakersWorker = defineWorker({ name: 'live-speakers', requests, replies })

export type VoiceSample = z.infer<typeof sample>
export type LiveSpeakerWorkerInbound = z.infer<typeof requests>
export type LiveSpeakerWorkerOutbound = z.infer<typeof replies>
