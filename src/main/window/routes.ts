import { nav } from '@bridge/namespaces/nav'
import type { ShellWindow } from '@shell/api'
import { safeSend } from './push'

export function sendRoute(window: ShellWindow | null, route: string): void {
  safeSend(window, nav.onNavigateTo, route)
}
