/** After Stop the sound is transcribed again, so until then no stretch of it counts as lost. */
import { getT } from '@renderer/lib/i18n'
import { untranscribedSeconds } from '@shared/recordings/untranscribed-marker'
import { pendingWords } from './words'

/** What a page shows in place of a line that marks a stretch without words. Null for any other line. */
export function describePendingWords(text: string, isRecording: boolean): string | null {
  const count = untranscribedSeconds(text)
  if (count === null) return null
  return getT(pendingWords).t(isRecording ? 'transcriptWordsFollow' : 'transcriptWordsPending', { count })
}
