import type { MessageBoxOptions } from '../api'
import type { BrowserSupervisor } from '../browser-supervisor'
import { runDialog } from './dialog-window'

const SIZE = { width: 460, height: 200 }

export async function showMessageBox(
  supervisor: BrowserSupervisor,
  { parent, ...options }: MessageBoxOptions,
): Promise<number> {
  const { defaultId = 0, cancelId = options.buttons.length - 1 } = options
  if (!supervisor.isRunning) {
    console.warn(`[Shell] there is no window to say: ${options.message}`)
    return cancelId
  }
  const answer = await runDialog(supervisor, { name: 'message-box', size: SIZE, parent }, async (page) => {
    page.show(await page.call<number>('draw', { ...options, width: SIZE.width, defaultId, cancelId }))
    return page.call<number>('answer', null)
  })
  return answer ?? cancelId
}
