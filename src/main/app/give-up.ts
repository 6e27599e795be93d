import { mkdtempSync, rmSync, statfsSync } from 'node:fs'
import { join } from 'node:path'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { printError } from '@main/terminal'
import { errorCode, errorMessage } from '@shared/errors'
import type { Switches } from './environment/switches'

const HEADLINE = 'Quorvel cannot start'

/** What ends the start before the browser is asked for. Afterwards there is none that could show anything. */
const BEFORE_THE_BROWSER = ['PROFILE_NOT_WRITABLE', 'INSTANCE_NOT_ANSWERING']

/** Says why the application cannot start, and ends the process. */
export async function giveUp(error: unknown, { headless }: Switches): Promise<void> {
  const reason = errorMessage(error)
  printError(`${HEADLINE}. ${reason}`)
  process.exitCode = 1
  const { app, notifications } = getShell()
  // An installed copy is started by a click, without a terminal.
  if (app.isPackaged && !headless) {
    try {
      if (BEFORE_THE_BROWSER.includes(errorCode(error) ?? '')) return await explainInDialog(reason)
    } catch {
      // The browser may find no room for its own files either.
    }
    await notifications.show({ title: HEADLINE, body: reason, isLast: true }).catch(() => {})
  }
  process.exit()
}

async function explainInDialog(detail: string): Promise<void> {
  const { app, dialogs } = getShell()
  const folder = mkdtempSync(join(folderWithMostRoom(), 'quorvel-'))
  app.setFolder('userData', folder)
  // The browser makes temporary folders too.
  process.env.TMPDIR = folder
  app.on('will-quit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))
  // Whoever clicks the icon again has made room. The new process waits until this one is gone.
  app.on('second-instance', () => app.quit())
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

/** The folder for temporary files is often on the disk that is full. The others are in memory. */
function folderWithMostRoom(): string {
  const temp = getShell().app.getFolder('temp')
  const roomIn = (folder: string) => {
    try {
      const { bavail, bsize } = statfsSync(folder)
      return bavail * bsize
    } catch {
      return 0
    }
  }
  const [roomiest = temp] = [temp, process.env.XDG_RUNTIME_DIR ?? temp, '/dev/shm'].sort(
    (a, b) => roomIn(b) - roomIn(a),
  )
  return roomiest
}
