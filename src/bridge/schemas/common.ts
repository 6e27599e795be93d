import { asStagingId, asUserId } from '@shared/ids'
import * as z from 'zod'

export const id = z.string().min(1)

export const stagingId = id.transform(asStagingId)

export const userId = id.transform(asUserId)

/** A boolean as SQLite stores it. */
export const flag = z.literal([0, 1])

export const count = z.int().nonnegative()

/** A language tag. Any other text gives English. */
export const locale = z
  .string()
  .regex(/^[a-z]{2,3}(-[a-z\d]{2,8})*$/i)
  .catch('en')

export const bytes = z.custom<Uint8Array>((value) => value instanceof Uint8Array)
