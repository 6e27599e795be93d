/**
 * A process that an installer or an updater started can lack rights that a new process has, and then cannot create
 * the data folder. So an installed copy tries once more before it gives up.
 */
import { isUserDataDirCreateError } from '@main/database/user-data-folder'
import { getShell, getUserDataDir } from '@main/shell'

/** Marks the second process, which never starts a third. */
export const USERDATA_RETRY_FLAG = '--userdata-retry'

/** Returns true when this process now quits into a new one. */
export function relaunchOnceForUserDataDir(error: unknown): boolean {
  if (!shouldRelaunchForUserDataDir(error)) return false
  const { app } = getShell()
  app.relaunchAfterQuit([...app.command, ...relaunchArgs(app.argv)])
  app.quit()
  return true
}

/** Not in a development or headless run: the new process is detached, so its message and its exit code would be lost. */
function shouldRelaunchForUserDataDir(error: unknown): boolean {
  const { isPackaged, argv } = getShell().app
  if (!isPackaged || argv.includes('--headless') || argv.includes(USERDATA_RETRY_FLAG)) return false
  return error instanceof Error && isUserDataDirCreateError(error.cause, getUserDataDir())
}

function relaunchArgs(argv: string[]): string[] {
  return [...argv, USERDATA_RETRY_FLAG]
}
