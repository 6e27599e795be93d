import type { DevToolsSession } from '@node/browser/devtools'
import { SECOND } from '@shared/time/durations'

const BEAT_MS = 3 * SECOND
/** Missed pings are counted, not time, so that a computer that slept has no hanging pages when it wakes. */
const MISSED_BEATS_OF_A_HANG = 4

/** Reports once for each time that the page stops answering. */
export function watchForHang(session: DevToolsSession, onHang: () => void): void {
  let missedBeats = 0
  let isExcused = false
  const excuse = (excused: boolean) => () => {
    isExcused = excused
    missedBeats = 0
  }
  session.on('Inspector.targetCrashed', excuse(true))
  session.on('Page.javascriptDialogOpening', excuse(true))
  session.on('Page.javascriptDialogClosed', excuse(false))
  session.on('Page.frameNavigated', excuse(false))

  const timer = setInterval(async () => {
    if (isExcused) return
    if (missedBeats++ === MISSED_BEATS_OF_A_HANG) onHang()
    if (missedBeats > 1) return
    await session.send('Runtime.evaluate', { expression: '0' }).catch(() => {})
    missedBeats = 0
  }, BEAT_MS).unref()
  session.once('detached', () => clearInterval(timer))
}
