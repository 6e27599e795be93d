import type { Push } from '@bridge/operations'
import { getShell } from '@main/shell'
import type { ShellPage, ShellWindow } from '@shell/api'

/** The only way to push to a page. A page that is gone is no error: it returns false. */
export function safeSend<Payload extends unknown[]>(
  target: ShellWindow | ShellPage | null | undefined,
  push: Push<Payload>,
  ...payload: NoInfer<Payload>
): boolean {
  if (!target || target.isDestroyed()) return false
  const page = 'page' in target ? target.page : target
  return page.push(push.channel, payload)
}

/** Pushes to every window that shows an application page. */
export function broadcast<Payload extends unknown[]>(push: Push<Payload>, ...payload: NoInfer<Payload>): void {
  for (const window of getShell().windows.all()) {
    if (window.page.hasBridge) safeSend(window, push, ...payload)
  }
}
