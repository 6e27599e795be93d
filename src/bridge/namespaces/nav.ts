import type * as z from 'zod'
import { oneWay, push, request } from '../operations'
import type * as schemas from '../schemas/nav'

export type HistoryDirection = 'back' | 'forward'

/** What `onNavigateTo` tells the main process by itself, so that a route can wait for a page that is still loading. */
export type HistoryState = z.infer<typeof schemas.historyState>

export const routeListeners = {
  subscribe: request<() => void>('navigate:subscribe'),
  unsubscribe: request<() => void>('navigate:unsubscribe'),
}

export const nav = {
  reportHistoryState: oneWay<(state: HistoryState) => void>('nav:history-state'),
  onHistoryStep: push.disposer<[direction: HistoryDirection]>('nav:history-step'),
  onNavigateTo: push.mainRegistered<[route: string]>('navigate:to', { registration: routeListeners }),
}
