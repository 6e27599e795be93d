import { askRequest } from '@bridge/schemas/ask-all'
import { defineWorker } from '@node/processes/worker-protocol'
import { asUserId } from '@shared/ids'
import * as z from 'zod'

const userId = z.string().transform(asUserId)

const work = z.discriminatedUnion('do', [
  z.object({ do: z.literal('refresh'), userId }),
  z.object({ do: z.literal('search'), userId, query: z.string(), limit: z.number().optional() }),
  z.object({ do: z.literal('count'), userId }),
  z.object({ do: z.literal('ask'), userId, asked: askRequest }),
])

export type PassagesWork = z.infer<typeof work>

/** The one process that reads and writes the passages of the recordings on this computer. */
export const passagesWorker = defineWorker({
  name: 'passages',
  requests: z.object({ id: z.number(), work }),
  replies: z.object({ id: z.number(), result: z.unknown(), error: z.string().optional() }),
})

/** In its environment: the application's database, and the folder of the transcripts. */
export const DATABASE_VARIABLE = 'QUORVEL_PASSAGES_DATABASE'
export const TRANSCRIPTS_VARIABLE = 'QUORVEL_PASSAGES_TRANSCRIPTS'
