import { mkdtempSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { printError } from '@main/terminal'
import { errorCode, errorMessage } from '@shared/errors'
import type { Switches } from './environment/switches'

const HEADLINE = 'Quorvel cannot start'

/** Says why the application cannot start, and ends the process. */
export async function giveUp(error: unknown, { headless }: Switches): Promise<void> {
  const reason = errorMessage(error)
  printError(`${HEADLINE}. ${reason}`)
  process.exitCode = 1
  const { app, notifications } = getShell()
  // An installed copy is started by a click, without a terminal.
  if (app.isPackaged && !headless) {
    try {
      // After other failures there is no browser to ask.
      if (errorCode(error) === 'PROFILE_NOT_WRITABLE') return await explainInDialog(reason)
    } catch {
      // On a full disk the browser may find no room for its own files either.
    }
    await notifications.show({ title: HEADLINE, body: reason }).catch(() => {})
  }
  process.exit()
}

async function explainInDialog(detail: string): Promise<void> {
  const { app, dialogs } = getShell()
  const folder = mkdtempSync(join(app.getFolder('temp'), 'quorvel-'))
  app.setFolder('userData', folder)
  app.on('will-quit', () => rmSync(folder, { recursive: true, force: true }))
  await app.start({})
  await dialogs.showMessageBox({
    type: 'error',
    title: app.name,
    message: HEADLINE,
    detail,
    buttons: [mainText('menuQuit')],
  })
  app.quit()
}
