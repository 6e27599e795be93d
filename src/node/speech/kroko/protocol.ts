/** A worker serves one live session with a streaming speech model. Times are seconds of the audio that it was sent. */
import { defineWorker } from '@node/processes/worker-protocol'
import * as z from 'zod'

export const KROKO_SAMPLE_RATE = 16_000

const modelPaths = z.object({ encoder: z.string(), decoder: z.string(), joiner: z.string(), tokens: z.string() })
const utterance = z.object({ text: z.string(), start: z.number(), end: z.number() })

const requests = z.discriminatedUnion('type', [
  z.object({ type: z.literal('load'), modelPaths, numThreads: z.number() }),
  // Mono, signed 16-bit, little-endian.
  z.object({ type: z.literal('pcm'), pcm: z.instanceof(Uint8Array) }),
  z.object({ type: z.literal('finish') }),
])

const replies = z.discriminatedUnion('type', [
  z.object({ type: z.literal('loaded'), loadMs: z.number() }),
  utterance.extend({ type: z.literal('partial') }),
  utterance.extend({ type: z.literal('final') }),
  z.object({ type: z.literal('finished'), audioSeconds: z.number() }),
  z.object({ type: z.literal('error'), message: z.string() }),
])

export const krokoWorker = defineWorker({ name: 'kroko-captions', requests, replies })

export type KrokoModelPaths = z.infer<typeof modelPaths>
export type Utterance = z.infer<typeof utterance>
export type KrokoRequest = z.infer<typeof requests>
export type KrokoReply = z.infer<typeof replies>
