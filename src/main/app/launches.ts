import { runInBackground } from '@main/background'
import { isQuitting } from '@main/lifecycle'
import { SHOW_SWITCH } from '@main/quit'
import { getShell } from '@main/shell'
import { receiveCallbackAddress } from '@main/sign-in/attempt'
import { mainText } from '@main/strings'
import { getMainWindow, showMainWindowAt } from '@main/window/main-window'
import { isDeepLink } from '@shared/deep-link'
import { findProfileProblem } from './environment/profile'

const ACTIONS = new Map<string, (link: URL) => void>([
  ['record', () => showMainWindowAt('/record')],
  ['recordings', () => showMainWindowAt('/transcripts')],
  ['auth/callback', receiveCallbackAddress],
])

/** Follows the link that this launch came with, and handles every later launch in this process. */
export function handleLaunches(): void {
  const { app } = getShell()
  followLinkIn(app.argv)
  if (app.argv.includes(SHOW_SWITCH)) showMainWindowAt()
  app.on('second-instance', (argv) => runInBackground('[Main] a second launch', () => takeLaunch(argv)))
}

async function takeLaunch(argv: string[]): Promise<void> {
  // A launch can come before the features have loaded.
  const { installUpdateOnReopen } = await import('@main/updates')
  if (isQuitting()) return
  followLinkIn(argv)
  if (installUpdateOnReopen({ hasDeepLink: argv.some(isDeepLink) })) return
  showMainWindowAt()
  await warnOfProfileProblem()
}

/** Before the person starts a recording of which nothing could be kept. */
async function warnOfProfileProblem(): Promise<void> {
  const problem = findProfileProblem()
  if (!problem) return
  await getShell().dialogs.showMessageBox({
    parent: getMainWindow() ?? undefined,
    type: 'warning',
    title: getShell().app.name,
    message: mainText('nothingSavedMessage'),
    detail: problem.message,
    buttons: [mainText('dialogOk')],
  })
}

function followLinkIn(argv: string[]): void {
  const link = argv.find(isDeepLink)
  if (link) handleDeepLink(link)
}

/** Any web page can open a `quorvel://` link, so nothing of one is passed on that the table does not name. */
export function handleDeepLink(text: string): void {
  const link = URL.parse(text)
  if (link) ACTIONS.get((link.host + link.pathname).replace(/\/$/, ''))?.(link)
}
