/** Brings back a page that crashed, and asks what to do about one that hangs or keeps crashing. */

import { runInBackground } from '@main/background'
import { isQuitting } from '@main/lifecycle'
import { isRecording } from '@main/recording/is-recording'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { MINUTE } from '@shared/time/durations'
import type { ShellPage } from '@shell/api'

const QUIET_RELOADS_PER_MINUTE = 3

/**
 * The crash times and the flag belong to one page. Crashes and hangs share the flag, so a page has
 * at most one question open.
 */
export function attachPageRecovery(page: ShellPage): void {
  let crashTimes: number[] = []
  let isAsking = false

  function ask(question: (page: ShellPage) => Promise<void>): void {
    // A question that comes while another is open is dropped, not queued.
    if (isAsking || isQuitting()) return
    isAsking = true
    runInBackground('[Main] the question about a broken page', () =>
      question(page).finally(() => {
        // Runs after a failed dialog too, or this page could never ask again.
        isAsking = false
      }),
    )
  }

  page.on('crashed', () => {
    const now = Date.now()
    // The minute slides. Crashes at 0, 10 and 20 seconds reload quietly and one at 30 asks. By 75
    // seconds only those at 20 and 30 still count, so that crash is the third and reloads quietly
    // again.
    crashTimes = [...crashTimes.filter((time) => now - time < MINUTE), now]
    if (crashTimes.length <= QUIET_RELOADS_PER_MINUTE) page.reload()
    else ask(askAboutCrashes)
  })
  page.on('unresponsive', () => ask(askAboutHang))
}

/** Never reloaded unasked: the page may recover, and with it what the person has not saved. */
async function askAboutHang(page: ShellPage): Promise<void> {
  const answer = await getShell().dialogs.showMessageBox({
    type: 'warning',
    title: mainText('pageStuckTitle'),
    message: mainText('pageStuckMessage'),
    detail: mainText(isRecording() ? 'pageStuckRecordingDetail' : 'pageStuckDetail'),
    buttons: [mainText('pageReload'), mainText('pageStuckWait')],
    defaultId: 1,
    cancelId: 1,
    parent: page.window,
  })
  // Dismissing the box gives `cancelId` 1, which means waiting.
  if (answer === 0) page.reload()
}

async function askAboutCrashes(page: ShellPage): Promise<void> {
  const { dialogs, app } = getShell()
  const answer = await dialogs.showMessageBox({
    type: 'error',
    title: mainText('pageBrokenTitle'),
    message: mainText('pageBrokenMessage'),
    detail: mainText('pageBrokenDetail'),
    buttons: [mainText('menuQuit'), mainText('pageReload')],
    defaultId: 1,
    cancelId: 1,
    parent: page.window,
  })
  // Quitting takes the explicit button 0. Dismissing the box reloads.
  if (answer === 0) app.quit()
  else page.reload()
}
