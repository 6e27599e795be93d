import * as z from 'zod'

const processExclude = z.object({ kind: z.literal('process-exclude') })

const endpoint = z.object({
  kind: z.literal('endpoint'),
  role: z.enum(['communications', 'console']),
  skipIfConsole: z.boolean().catch(false),
})

export const candidate = z.discriminatedUnion('kind', [
  processExclude,
  endpoint.transform((asked) => ({ ...asked, skipIfConsole: asked.skipIfConsole && asked.role === 'communications' })),
])

export const captureId = z.string()
