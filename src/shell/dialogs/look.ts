import { settlesWithin } from '@node/waiting'
import type { ShellPage, ShellWindows } from '../api'

/** A dialog may be about a page that hangs, so it does not wait long for one. */
const READ_TIMEOUT_MS = 500

/** Each property of `dialogs.css`, and the property of the application's pages that it follows. */
const PROPERTIES = {
  'color-scheme': 'color-scheme',
  '--pop': '--qv-pop',
  '--field': '--qv-card',
  '--hover': '--qv-hover',
  '--line': '--qv-line2',
  '--tx': '--qv-tx',
  '--tx2': '--qv-tx2',
  '--tx3': '--qv-tx3',
  '--acc': '--qv-acc',
  '--onacc': '--qv-onacc',
  '--acctx': '--qv-acctx',
  '--accbg': '--qv-accbg',
  '--warn': '--qv-warn',
  '--bad': '--qv-bad',
}

const READ_LOOK = `(() => {
  const style = getComputedStyle(document.documentElement)
  if (!style.getPropertyValue('--qv-pop')) return ''
  return Object.entries(${JSON.stringify(PROPERTIES)})
    .map(([name, source]) => name + ':' + style.getPropertyValue(source))
    .join(';')
})()`

/** Gives a dialog the colours of the application's first window. Without one it follows the system's light or dark. */
export async function copyLook(windows: ShellWindows, dialog: ShellPage): Promise<void> {
  const source = windows.all().find(({ page }) => page.hasBridge)
  if (!source) return
  const copying = source.page
    .evaluate(READ_LOOK)
    .then((look) => dialog.evaluate(`document.documentElement.style.cssText = ${JSON.stringify(look)}`))
    // Fails only when one of the two pages is gone.
    .catch(() => {})
  await settlesWithin(READ_TIMEOUT_MS, copying)
}
