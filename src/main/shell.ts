import type { Shell } from '@shell/api'

let installed: Shell | null = null

/** Called once by the entry, and by tests with the fake. */
export function installShell(shell: Shell): void {
  installed = shell
}

/** The one entry to windows, pages and the desktop for every main-process module. */
export function getShell(): Shell {
  if (!installed) throw new Error('The shell is not installed yet')
  return installed
}

/** With those of the browser, to tell them from other programs that use the same devices. */
export async function ownProcessIds(): Promise<Set<number>> {
  const metrics = await getShell()
    .app.getProcessMetrics()
    .catch(() => [])
  return new Set([process.pid, ...metrics.map(({ pid }) => pid)])
}

export function getUserDataDir(): string {
  return getShell().app.getFolder('userData')
}
