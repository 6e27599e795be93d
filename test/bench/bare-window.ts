import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { findBrowser } from '@node/browser/find-browser'
import type { VirtualDisplay } from '@test/fixtures/virtual-display'
import { waitUntil } from '@test/fixtures/wait-until'

/** The baseline of our start time and memory: the same browser with one empty window. */
export function openBareWindow(folder: string, display: VirtualDisplay) {
  const page = join(folder, 'empty.html')
  writeFileSync(page, '<title>Bare window</title>')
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
    shown: () => windowTitled(display, 'Bare window'),
    close: () => Promise.all([display.run('wmctrl', '-c', 'Bare window'), once(browser, 'exit')]),
  }
}

/** A window has its title once its page has loaded. */
export function windowTitled(display: VirtualDisplay, title: string): Promise<unknown> {
  return waitUntil(title, async () => (await display.run('wmctrl', '-l').catch(() => '')).includes(` ${title}\n`))
}
