/** `quorvel://` links. Any web page can open one, so nothing of a link is passed on that this table does not name. */
import { receiveCallbackAddress } from '@main/sign-in/attempt'
import { showMainWindowAt } from '@main/window/main-window'

const ACTIONS = new Map<string, (link: URL) => void>([
  ['record', () => showMainWindowAt('/record')],
  ['auth/callback', receiveCallbackAddress],
])

export function handleDeepLink(text: string): void {
  const link = URL.parse(text)
  if (link) ACTIONS.get((link.host + link.pathname).replace(/\/$/, ''))?.(link)
}
