import { createLogger } from '@node/log'
import type { ShellPage } from '@shell/api'
import type { RecordingLog } from './recording-log'

const log = createLogger('renderer')

const RECORDING_TAG = /\[(?:Recording|AEC|SystemAudio|ScreenRecorder|SmartPause)\]/
const SCREEN_RECORDER_LINE = /\[ScreenRecorder\]|canvas-diag|canvas pipeline/

/** Keeps a page's warnings, errors and recorder lines. Any other line may hold what somebody said, and is left out. */
export function logPageConsole(page: ShellPage, recordingLog: RecordingLog): void {
  page.on('console', (level, text) => {
    if (level === 'warning' || level === 'error' || RECORDING_TAG.test(text)) recordingLog.write(level, text)
    if (SCREEN_RECORDER_LINE.test(text)) log.info(`${text}`)
  })
  page.on('crashed', () => recordingLog.write('error', `[Main] the process of page ${page.id} is gone`))
  page.on('unresponsive', () => recordingLog.write('warning', `[Main] page ${page.id} does not respond`))
}
