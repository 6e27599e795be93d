/** The recorders' log, which outlives a page's reload and the process itself. */
import { createLogFile, type LogFile } from './log-file'

const RECORDING_LOG_MAX_BYTES = 5 * 1024 * 1024
export const RECORDING_LOG_MAX_LINE = 1000

export type RecordingLog = LogFile

export function createRecordingLog(userDataDir: string, maxBytes = RECORDING_LOG_MAX_BYTES): RecordingLog {
  return createLogFile(userDataDir, { name: 'recording', maxBytes, maxLineLength: RECORDING_LOG_MAX_LINE })
}
