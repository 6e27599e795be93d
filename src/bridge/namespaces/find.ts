/*
 * Starts and stops a search by request, while what it finds arrives separately through `onResult`.
 * A caller of `start` has to allow for null.
 */
import type { FindResult } from '@shared/find-result'
import type * as z from 'zod'
import { push, request } from '../operations'
import type * as schemas from '../schemas/find'

export type FindRequest = z.infer<typeof schemas.search>

export const find = {
  start: request<(search: FindRequest) => number | null>('find:start'),
  stop: request<() => void>('find:stop'),
  onResult: push.disposer<[result: FindResult]>('find:result'),
}
