import { getT } from '@renderer/lib/i18n'
import { errorCode, errorMessage } from '@shared/errors'
import { LOCAL_RECORDER_BUSY, type OfflineRecorderBusyError } from './busy-error'
import { deviceRecordingWords } from './words'

export function localRecorderBusyReason(error: unknown): string | undefined {
  if (errorCode(error) !== LOCAL_RECORDER_BUSY) return undefined
  const { status } = error as OfflineRecorderBusyError
  return getT(deviceRecordingWords).t(status === 'processing' ? 'recordLocalBusySaving' : 'recordLocalBusyRecording')
}

/** The line under the title that says a recording on this computer could not start. */
export function localStartErrorReason(error: unknown): string {
  return localRecorderBusyReason(error) ?? errorMessage(error)
}
