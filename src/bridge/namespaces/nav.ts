import { oneWay, push, request } from '../operations'

export type HistoryDirection = 'back' | 'forward'

/** What `onNavigateTo` tells the main process by itself, so that a route can wait for a page that is still loading. */
export const routeListeners = {
  subscribe: request<() => void>('navigate:subscribe'),
  unsubscribe: request<() => void>('navigate:unsubscribe'),
}

export const nav = {
  reportHistoryState: oneWay<(state: { canGoBack: boolean; canGoForward: boolean }) => void>('nav:history-state'),
  onHistoryStep: push.disposer<[direction: HistoryDirection]>('nav:history-step'),
  onNavigateTo: push.mainRegistered<[route: string]>('navigate:to', { registration: routeListeners }),
}
