import { hubOptions } from '@bridge/schemas/transcription-jobs'
import * as z from 'zod'

/** Where a recording came from, and the panel that shows its job. */
export const PANEL_OF_SURFACE = { 'pick-file': 'upload', 'social-media': 'social', 'cloud-import': 'cloud' } as const

export type HubSurface = keyof typeof PANEL_OF_SURFACE

export type HubOptions = z.infer<typeof hubOptions>

/** What a job of the hub keeps in its row. */
export const jobOptions = hubOptions.extend({ surface: z.enum(['pick-file', 'social-media', 'cloud-import']) })

export type JobOptions = z.infer<typeof jobOptions>
