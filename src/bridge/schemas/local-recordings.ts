import * as z from 'zod'
import { stagingId } from './common'

const LOCAL_ACTION_ITEM_FIELD_MAX = 200

const clientStagingId = z.string().trim().pipe(stagingId)

/** Empty clears the field. */
const actionItemField = z
  .string()
  .transform((text) => text.replace(/\s+/g, ' ').trim())
  .pipe(z.string().max(LOCAL_ACTION_ITEM_FIELD_MAX))

export const rename = z.object({ clientStagingId, title: z.string().trim().min(1) })

export const actionItemChange = z
  .object({
    clientStagingId,
    key: z.string().regex(/^local-\d{1,3}$/),
    /** As the page read it. */
    action: z.string().trim().min(1),
    done: z.boolean().optional(),
    owner: actionItemField.optional(),
    due: actionItemField.optional(),
  })
  .refine(({ done, owner, due }) => [done, owner, due].some((field) => field !== undefined))
