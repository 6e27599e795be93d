import { oneWay, push } from '../operations'

export type HistoryDirection = 'back' | 'forward'

export const nav = {
  reportHistoryState: oneWay<(state: { canGoBack: boolean; canGoForward: boolean }) => void>('nav:history-state'),
  onHistoryStep: push.disposer<[direction: HistoryDirection]>('nav:history-step'),
  onNavigateTo: push.disposer<[route: string]>('navigate:to'),
}
