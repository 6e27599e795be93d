import * as z from 'zod'

/** Without a `templateId` the stored template holds; null means no template. */
export const rerunOptions = z.object({ templateId: z.string().nullish() }).optional()
