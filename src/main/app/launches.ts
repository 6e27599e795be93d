import { getShell } from '../shell'
import { installUpdateOnReopen } from '../updates'
import { showMainWindowAt } from '../window/main-window'
import { handleDeepLink, isDeepLink } from './deep-links'
import { isQuitting } from './lifecycle'

/** Follows the link that this launch came with, and folds every later launch into this one. */
export function handleLaunches(): void {
  const { app } = getShell()
  followLinkIn(app.argv)
  app.on('second-instance', (argv) => {
    if (isQuitting()) return
    followLinkIn(argv)
    if (!installUpdateOnReopen({ hasDeepLink: argv.some(isDeepLink) })) showMainWindowAt()
  })
}

function followLinkIn(argv: string[]): void {
  const link = argv.find(isDeepLink)
  if (link) handleDeepLink(link)
}
