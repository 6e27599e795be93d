import * as z from 'zod'
import { id } from './common'

export const model = z.object({ modelId: id })

export const download = model.extend({ fresh: z.boolean().optional() })
