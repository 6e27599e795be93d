import type { TranscriptCheck } from '@shared/recordings/transcript'
import * as z from 'zod'

const transcriptCheck = z.object({
  state: z.enum(['waiting', 'checking']),
  mode: z.enum(['full', 'gaps']),
  startedAt: z.number().nullable().catch(null),
  estimateMs: z.number().nonnegative().catch(0),
  percent: z
    .number()
    .transform((percent) => Math.min(100, Math.max(0, percent)))
    .nullable()
    .catch(null),
})

export function parseTranscriptCheck(record: unknown): TranscriptCheck | null {
  return transcriptCheck.safeParse(record).data ?? null
}
