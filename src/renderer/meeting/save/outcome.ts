/** What the error of a failed save means. */
import { inOwnLanguage, isDiskFull } from '@renderer/lib/errors'
import { captureMessage } from '@renderer/lib/errors/reporting'
import { getT } from '@renderer/lib/i18n'
import { USER_DISCARDED_SAVE_ERROR } from '@renderer/lib/recovery/recoverable-shapes'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { saveWords } from './words'

export const EMPTY_SHELL_ERROR = 'EMPTY_RECORDING: nothing was recorded for this meeting'
export const AUDIO_DEMOTED_DISCARD = USER_DISCARDED_SAVE_ERROR
export const AUDIO_DEMOTED_TIMEOUT = 'audio_demoted_timeout'
/** Begins the error of a save whose recording is in the library, and whose notes failed again. */
export const RECOVERY_ENHANCE_ERROR = 'Recovery enhance failed'

/** Begins the error of a save without which sound is lost that a full disk has refused. */
export const ONLY_IN_WINDOW = 'The disk is full, so a part of the sound is only in this window'

const NOTHING_RECORDED = [
  /no audio captured for this recording/i,
  /no (audio or )?words were (captured|transcribed) for this recording/i,
  /\bEMPTY_RECORDING\b/,
]

/** Only `failed` is told to the person as a failure. */
type SaveOutcome = 'user-discarded' | 'nothing-recorded' | 'failed'

export function classifyUploadFailed(error: string): SaveOutcome {
  if (error === AUDIO_DEMOTED_DISCARD) return 'user-discarded'
  return NOTHING_RECORDED.some((pattern) => pattern.test(error)) ? 'nothing-recorded' : 'failed'
}

/** A refused part of the sound has only its status in its error. */
function isServiceFull(error: string): boolean {
  return error.includes(FAILURE_SENTENCES.cloudStorageFull) || /\b507\b/.test(error)
}

/** Tells the person of a save whose outcome is `failed`. */
export function describeFailedSave(error: string): string {
  const { t } = getT(saveWords)
  if (isDiskFull(error)) return t('meetingAppSaveFailedDiskFull')
  const reason = isServiceFull(error) ? `${inOwnLanguage(FAILURE_SENTENCES.cloudStorageFull)} ` : ''
  return reason + t('meetingAppSaveFailedBody')
}

export function reportNoAudioOutcome(kind: SaveOutcome, sessionId: string, retryCount?: number): void {
  captureMessage('Meeting ended with no audio captured', {
    level: 'warning',
    tags: { 'quorvel.path': 'meeting-no-audio', 'quorvel.outcome': kind },
    fingerprint: ['meeting-no-audio', kind],
    extra: { sessionId, retryCount: retryCount ?? null },
  })
}
