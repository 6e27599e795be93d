/*
 * Reads and writes the cached blueprints; those read back carry two timestamps that the caller
 * does not supply when it writes.
 */
import type * as z from 'zod'
import { request } from '../operations'
import type * as schemas from '../schemas/blueprints'

export interface Blueprint extends NewBlueprint {
  cached_at: number
  updated_at: number
}

export type NewBlueprint = z.infer<typeof schemas.blueprint>

export const blueprints = {
  getCached: request<() => Blueprint[]>('blueprints:get-cached'),
  updateCache: request<(blueprints: NewBlueprint[]) => void>('blueprints:update-cache'),
}
