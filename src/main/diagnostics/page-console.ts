import type { ShellPage } from '@shell/api'
import type { RecordingLog } from './recording-log'

const RECORDING_TAG = /\[(?:Recording|AEC|SystemAudio|ScreenRecorder|SmartPause)\]/
const SCREEN_RECORDER_LINE = /\[ScreenRecorder\]|canvas-diag|canvas pipeline/

/** Keeps a page's warnings, errors and recorder lines. Any other line may hold what somebody said, and is left out. */
export function logPageConsole(page: ShellPage, log: RecordingLog): void {
  page.on('console', (level, text) => {
    if (level === 'warning' || level === 'error' || RECORDING_TAG.test(text)) log.write(level, text)
    if (SCREEN_RECORDER_LINE.test(text)) console.log('[renderer]', text)
  })
  page.on('crashed', () => log.write('error', `[Main] the process of page ${page.id} is gone`))
  page.on('unresponsive', () => log.write('warning', `[Main] page ${page.id} does not respond`))
}
