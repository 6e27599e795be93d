import { DAY } from '@shared/time/durations'
import * as z from 'zod'
import { id, stagingId } from './common'

export const runRequest = z.object({
  llmModelId: id,
  op: z.enum(['complete', 'enhance', 'ask', 'refine']),
  transcript: z.string().optional(),
  question: z.string().optional(),
  prompt: z.string().optional(),
  system: z.string().optional(),
  jobId: z.string().optional(),
  runBudgetMs: z.number().nonnegative().max(DAY).optional(),
  priority: z.enum(['background', 'question', 'summary']).optional(),
  /** Of the recording that it reads. When that is deleted, the job and its texts go too. */
  clientStagingId: stagingId.optional(),
  /** For the list of local work: the kind of work, and its title. */
  task: z.enum(['names', 'decisions']).optional(),
  subject: z.string().optional(),
})

export const jobToCancel = z.union([id, z.object({ jobId: id })])
