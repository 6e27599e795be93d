import { centredIn, type Size } from '@shared/geometry'
import type { ShellWindow } from '../api'
import type { BrowserSupervisor } from '../browser-supervisor'
import { copyLook } from './look'

/** The script of a dialog's page, whose exported functions are called with data and never with markup. */
export interface DialogPage {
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
