import * as z from 'zod'

const required = (name: string) => z.string(`${name} is required`).min(1, `${name} is required`)

const jobs = {
  /** `toggles` and `options` of a `ToggleRequest`, as JSON. */
  togglesJson: required('togglesJson'),
  /** Null unless the job translates. */
  targetLanguage: z.string().nullish(),
}

const transcriptIds = z
  .array(
    z.string('every transcriptId must be a non-empty string').min(1, 'every transcriptId must be a non-empty string'),
    'transcriptIds must be a non-empty array',
  )
  .min(1, 'transcriptIds must be a non-empty array')

export const newJob = z.object({
  transcriptId: required('transcriptId'),
  /** Must be the signed-in user. */
  userId: required('userId'),
  ...jobs,
  displayName: z.string().nullish(),
  /** The text to work on when this computer has none of the transcript. */
  sourceText: z.string().nullish(),
})

export const bulkEstimate = z.object({ transcriptIds, ...jobs })

export const bulkJobs = z.object({
  transcriptIds,
  userId: required('userId'),
  ...jobs,
  displayName: z.string().nullish(),
})

export const ofUser = z.object({ userId: required('userId') })

export const oneJob = z.object({ queueItemId: required('queueItemId') })

export const ownJob = z.object({ queueItemId: required('queueItemId'), userId: required('userId') })
