/*
 * Checks requests that name a language model; only `model` insists on one.
 */
import * as z from 'zod'
import { id } from './common'

export const model = z.object({ llmModelId: id })

export const optionalModel = z.object({ llmModelId: z.string().optional() }).optional()
