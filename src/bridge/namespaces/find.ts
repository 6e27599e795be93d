import type { FindResult } from '@shared/find-result'
import { push, request } from '../operations'

export const find = {
  start: request<(search: { text: string; forward: boolean; findNext: boolean }) => number | null>('find:start'),
  stop: request<() => void>('find:stop'),
  onResult: push.disposer<[result: FindResult]>('find:result'),
}
