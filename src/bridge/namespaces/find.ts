import type { Rectangle } from '@shared/geometry'
import { push, request } from '../operations'

export interface FindResult {
  requestId: number
  activeMatchOrdinal: number
  matches: number
  finalUpdate: boolean
  selectionArea: Rectangle | null
}

export const find = {
  start: request<(search: { text: string; forward: boolean; findNext: boolean }) => number | null>('find:start'),
  stop: request<() => void>('find:stop'),
  onResult: push.disposer<[result: FindResult]>('find:result'),
}
