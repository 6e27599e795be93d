/*
 * Starts a plain browser on the virtual display and finds its window by title over X11. The caller
 * waits for `shown`, measures the process, and ends it with `close`.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { findBrowser } from '@node/browser/find-browser'
import { becomesTrueWithin } from '@node/waiting'
import { MINUTE } from '@shared/time/durations'
import { readAtoms } from '@shell/x11/atoms'
import { connectX11 } from '@shell/x11/connection'
import { listWindows } from '@shell/x11/window-list'
import type { VirtualDisplay } from '@test/fixtures/virtual-display'

/** The baseline of our start time and memory: the same browser with one empty window. */
export function openBareWindow(folder: string, display: VirtualDisplay) {
  const page = join(folder, 'empty.html')
  writeFileSync(page, '<title>Bare window</title>')
  // A profile folder of its own keeps this browser from handing the page to one that already runs.
  // Chromium refuses to start as root with its sandbox, hence the two extra switches for user 0.
  const switches = [
    `--user-data-dir=${join(folder, 'bare')}`,
    `--app=file://${page}`,
    '--no-first-run',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--password-store=basic',
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ]
  const env = { HOME: folder, PATH: process.env.PATH, DISPLAY: display.name }
  const browser = spawn(findBrowser('linux', process.env), switches, { env, stdio: 'ignore' })
  return {
    process: browser,
    // Must match the title in empty.html, as must the name given to `wmctrl`.
    shown: () => windowTitled(display, 'Bare window'),
    // Resolves after the process has exited, not merely when the window was asked to close. The
    // listener is added in the same turn as the request, so the exit cannot be missed.
    close: () => Promise.all([display.run('wmctrl', '-c', 'Bare window'), once(browser, 'exit')]),
  }
}

/** A window has its title once its page has loaded. */
export async function windowTitled(display: VirtualDisplay, title: string): Promise<void> {
  const x11 = await connectX11(display.name)
  if (!x11) throw new Error(`Nothing answers at ${display.name}`)
  const atoms = await readAtoms(x11)
  const isThere = async () => (await listWindows(x11, atoms)).some((window) => window.title === title)
  // Asks for the list of windows again and again for up to a minute, then gives up with an error.
  if (!(await becomesTrueWithin(MINUTE, isThere))) throw new Error(`Waited in vain for ${title}`)
  x11.close()
}
