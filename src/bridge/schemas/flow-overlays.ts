import * as z from 'zod'

export const config = z.object({
  enabled: z.boolean(),
  labels: z.object({ tray: z.record(z.string(), z.string().catch('')) }).optional(),
})
