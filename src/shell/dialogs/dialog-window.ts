import { centredIn, type Size } from '@shared/geometry'
import { settlesWithin } from '@shared/time/time-limit'
import type { ShellPage, ShellWindow, ShellWindows } from '../api'
import type { BrowserSupervisor } from '../browser-supervisor'

/** The script of a dialog's page, whose exported functions are called with data and never with markup. */
interface DialogPage {
  call<Answer>(name: string, argument: unknown): Promise<Answer>
  /** Shows the window, at the height that its content needs if one is given. */
  show(height?: number): void
}

interface DialogOptions {
  /** Its files are `resources/dialogs/<name>.html` and `.js`. */
  name: string
  size: Size
  parent?: ShellWindow
}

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

/** Runs a dialog in a small window of our own. Null when that, or its parent, is closed before the end. */
export async function runDialog<Answer>(
  { windows, displays }: BrowserSupervisor,
  { name, size, parent }: DialogOptions,
  interact: (page: DialogPage) => Promise<Answer>,
): Promise<Answer | null> {
  const content = { file: `resources/dialogs/${name}.html` }
  const window = windows.create({ content, bounds: size, parent, hidden: true, frameless: true, resizable: false })
  const stopFollowingParent = parent?.once('closed', () => window.destroy())
  const workArea = displays.matching(window.getBounds()).workArea
  try {
    await copyLook(windows, window.page)
    return await interact({
      async call<Reply>(exported: string, argument: unknown) {
        const call = `import('./${name}.js').then((script) => script.${exported}(${JSON.stringify(argument)}))`
        return (await window.page.evaluate(call)) as Reply
      },
      show(height = size.height) {
        const area = parent?.isVisible() && !parent.isMinimized() ? parent.getBounds() : workArea
        window.setBounds(centredIn({ width: size.width, height: Math.min(height, workArea.height) }, area))
        window.show()
      },
    })
  } catch (error) {
    if (!window.isDestroyed()) console.error(`[Shell] the dialog ${name} failed:`, error)
    return null
  } finally {
    stopFollowingParent?.()
    window.destroy()
  }
}

/** Gives a dialog the colours of the application's first window. Without one it follows the system's light or dark. */
async function copyLook(windows: ShellWindows, dialog: ShellPage): Promise<void> {
  const source = windows.all().find(({ page }) => page.hasBridge)
  if (!source) return
  const copying = source.page
    .evaluate(READ_LOOK)
    .then((look) => dialog.evaluate(`document.documentElement.style.cssText = ${JSON.stringify(look)}`))
    // Fails only when one of the two pages is gone.
    .catch(() => {})
  await settlesWithin(copying, READ_TIMEOUT_MS)
}
