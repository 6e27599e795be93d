/*
 * Checks requests about GPU status and setup. The `kind` decides which other field is required: a
 * backend to install, a vendor whose driver page to open, or none.
 */
import type { GpuSetupAction } from '@shared/models/gpu'
import * as z from 'zod'

/**
 * The whole argument may be left out.
 */
export const statusRequest = z.object({ refresh: z.boolean().optional() }).optional()

export const setupAction: z.ZodType<GpuSetupAction> = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('auto-setup') }),
  z.object({
    kind: z.enum(['install-vulkan-runtime', 'verify-cublas', 'install-recommended-model', 'probe-backends']),
  }),
  z.object({ kind: z.literal('install-backend'), backend: z.enum(['auto', 'cuda', 'vulkan', 'metal', 'cpu']) }),
  z.object({ kind: z.literal('open-driver-url'), vendor: z.enum(['nvidia', 'amd', 'intel']) }),
])
