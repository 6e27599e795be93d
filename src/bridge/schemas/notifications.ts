import { lenientPartial } from '@shared/schemas'
import * as z from 'zod'

export const type = z.enum(['recordingSaved', 'uploadComplete', 'updateAvailable'])

export const options = z.object({
  /** The route that a click opens. */
  navigate: z.string().optional(),
  /** A notification without one is always shown. */
  type: type.optional(),
})

export const preferences = z.object({
  recordingSaved: z.boolean(),
  uploadComplete: z.boolean(),
  updateAvailable: z.boolean(),
  soundEnabled: z.boolean(),
})

export const preferenceChanges = lenientPartial(preferences)
