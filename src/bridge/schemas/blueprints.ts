/*
 * Describes a blueprint and its sections. Nothing is repaired here: one wrong field, such as a
 * negative `usage_count`, refuses the whole blueprint.
 */
import * as z from 'zod'
import { count, id } from './common'

export const section = z.object({ heading: z.string(), description: z.string() })

export const blueprint = z.object({
  id,
  user_id: z.string().nullable(),
  name: z.string(),
  emoji: z.string().nullable(),
  category: z.string(),
  meeting_context: z.string(),
  sections_json: z.array(section),
  is_builtin: z.boolean(),
  is_public: z.boolean(),
  usage_count: count,
})
