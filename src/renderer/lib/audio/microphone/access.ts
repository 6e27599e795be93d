/** Whether the system lets us use the microphone, and why one could not be opened. */

import { desktop, launchValues, logFailure } from '@renderer/lib/desktop'

export type CaptureErrorClass = 'denied' | 'noMic' | 'busy' | 'failed'

const DENIED_ERRORS = ['NotAllowedError', 'SecurityError', 'PermissionDeniedError']
const MISSING_ERRORS = ['NotFoundError', 'DevicesNotFoundError', 'OverconstrainedError']
const UNREADABLE_ERRORS = ['NotReadableError', 'TrackStartError', 'AbortError']

/** On macOS the system asks the person, once. */
export async function ensureMicAccess(): Promise<'ok' | 'denied'> {
  const status = await readMicStatus()
  if (status === 'denied' || status === 'restricted') return 'denied'
  // Here 'ok' means only that the system has not refused. Opening the microphone can still fail,
  // and classifyMicError sorts that out.
  if (status !== 'not-determined') return 'ok'
  const isGranted = await desktop.system.requestMediaAccess().catch(logFailure('[Microphone] not asked for:'))
  return isGranted ? 'ok' : 'denied'
}

/**
 * Goes by the error's name and asks the system only when the name leaves the cause open.
 */
export async function classifyMicError(error: unknown): Promise<CaptureErrorClass> {
  const name = error instanceof Error ? error.name : ''
  if (DENIED_ERRORS.includes(name)) return 'denied'
  if (MISSING_ERRORS.includes(name)) return 'noMic'
  // Names outside the three lists end here, before the status is read.
  if (!UNREADABLE_ERRORS.includes(name)) return 'failed'
  // An unreadable microphone may be held by another program or blocked by the system. A
  // NotReadableError therefore becomes 'denied' when the status is denied or restricted, and
  // 'busy' otherwise.
  const status = await readMicStatus()
  return status === 'denied' || status === 'restricted' ? 'denied' : 'busy'
}

export function canOpenMicSettings(): boolean {
  return launchValues.platform === 'darwin' || launchValues.platform === 'win32'
}

export function openMicSettings(): void {
  void desktop.system.openPrivacySettings('microphone').catch(logFailure('[Microphone] settings not opened:'))
}

function readMicStatus() {
  return desktop.system.checkMediaAccess('microphone').catch(logFailure('[Microphone] status not read:'))
}
