/** A worker serves one job. Voice vectors travel in these messages only: never log or store one. */
import { defineWorker } from '@node/processes/worker-protocol'
import * as z from 'zod'

const vector = z.array(z.number())
const window = z.object({ index: z.number(), startSec: z.number(), endSec: z.number() })

/** Times count from the start of the file. */
const clusteredSegment = z.object({ start: z.number(), end: z.number(), speaker: z.number() })
const windowCluster = z.object({ speaker: z.number(), speechSec: z.number(), embedding: vector.nullable() })
const runResult = z.object({ segments: z.array(clusteredSegment), clusters: z.array(windowCluster) })
const windowResult = runResult.extend({ window })

const speakerRanges = z.object({ id: z.string(), ranges: z.array(z.tuple([z.number(), z.number()])) })
const embeddedSpeaker = z.object({ id: z.string(), seconds: z.number(), vector: vector.nullable() })

const job = z.discriminatedUnion('type', [
  z.object({
    type: z.literal('diarize'),
    audioPath: z.string(),
    modelPaths: z.object({ segmentation: z.string(), embedding: z.string() }),
    /** Without it, the whole file. */
    window: window.optional(),
    numSpeakers: z.number().optional(),
  }),
  z.object({
    type: z.literal('label'),
    results: z.array(windowResult),
    numSpeakers: z.number().optional(),
    maxSpeakers: z.number().optional(),
  }),
  z.object({
    type: z.literal('embed'),
    audioPath: z.string(),
    embeddingPath: z.string(),
    speakers: z.array(speakerRanges),
  }),
])

const complete = z.object({
  type: z.literal('complete'),
  window: runResult.optional(),
  labelled: z.array(clusteredSegment).optional(),
  embeddings: z.array(embeddedSpeaker).optional(),
})

export const sherpaWorker = defineWorker({
  name: 'sherpa',
  requests: job,
  replies: z.discriminatedUnion('type', [complete, z.object({ type: z.literal('error'), message: z.string() })]),
})

export type DiarizeWindow = z.infer<typeof window>
export type ClusteredSegment = z.infer<typeof clusteredSegment>
export type WindowCluster = z.infer<typeof windowCluster>
export type RunResult = z.infer<typeof runResult>
export type WindowResult = z.infer<typeof windowResult>
export type SpeakerRanges = z.infer<typeof speakerRanges>
export type EmbeddedSpeaker = z.infer<typeof embeddedSpeaker>
export type SherpaWorkerJob = z.infer<typeof job>
export type SherpaWorkerResult = z.infer<typeof complete>
