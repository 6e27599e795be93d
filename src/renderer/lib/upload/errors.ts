/*
 * Turns whatever ended an upload into a sentence for the screen and, where it tells more, the raw
 * text. The checks run from two exact sentences to looser patterns and the first match wins, so
 * their order is part of the result.
 */
import { isNetworkError } from '@renderer/lib/errors/classify'
import { extractMessage } from '@renderer/lib/errors/friendly'
import { inOwnLanguage } from '@renderer/lib/errors/sentences'
import { getT } from '@renderer/lib/i18n'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { PAGE_GONE } from './file-uploads'
import type { UploadPhase } from './queue-item'
import { uploadWords } from './words'

const FILES_GONE_PATTERNS = /ENOENT|no such file|files? (\w+ )?(not found|missing|gone|moved)|no longer exists?/i
const OFFLINE_PATTERNS = /offline|fetch failed|unreachable/i

/** A plain sentence, and the raw text for whoever wants to know more. `phase` is where the upload ended. */
export function describeUploadError(
  error: unknown,
  phase?: UploadPhase | null,
): { message: string; detail: string | null } {
  const { t } = getT(uploadWords)
  const text = extractMessage(error)
  // An empty text becomes null, so there is no blank detail to show.
  const detail = text || null
  if (text === FAILURE_SENTENCES.recordingPrivate) return { message: inOwnLanguage(text), detail: null }
  if (text === PAGE_GONE) return { message: t('uploadErrorChooseAgain'), detail: null }
  // Tested before the network patterns: a text that matches both is told as files that are gone.
  if (FILES_GONE_PATTERNS.test(text)) return { message: t('uploadErrorFilesGone'), detail }
  if (OFFLINE_PATTERNS.test(text) || isNetworkError(text)) return { message: t('uploadErrorOffline'), detail }
  // The phase matters only here, once the text has matched nothing.
  return { message: t(phase === 'transcription' ? 'uploadErrorNotTranscribed' : 'uploadErrorGeneric'), detail }
}
