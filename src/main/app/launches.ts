import { runInBackground } from '@main/background'
import { isQuitting } from '@main/lifecycle'
import { getShell } from '@main/shell'
import { showMainWindowAt } from '@main/window/main-window'
import { isDeepLink } from '@shared/deep-link'
import { handleDeepLink } from './deep-links'

/** Follows the link that this launch came with, and handles every later launch in this process. */
export function handleLaunches(): void {
  const { app } = getShell()
  followLinkIn(app.argv)
  app.on('second-instance', (argv) => runInBackground('[Main] a second launch', () => takeLaunch(argv)))
}

async function takeLaunch(argv: string[]): Promise<void> {
  // A launch can come before the features have loaded.
  const { installUpdateOnReopen } = await import('@main/updates')
  if (isQuitting()) return
  followLinkIn(argv)
  if (!installUpdateOnReopen({ hasDeepLink: argv.some(isDeepLink) })) showMainWindowAt()
}

function followLinkIn(argv: string[]): void {
  const link = argv.find(isDeepLink)
  if (link) handleDeepLink(link)
}
