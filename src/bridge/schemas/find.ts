/*
 * Checks a text search, which by default runs forward as a new one.
 */
import * as z from 'zod'

const MAX_FIND_LENGTH = 1000

export const search = z.object({
  text: z.string().min(1).max(MAX_FIND_LENGTH),
  forward: z.boolean().default(true),
  findNext: z.boolean().default(false),
})
