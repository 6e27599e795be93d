/** The AI notes could not be written, and the person says what takes their place. */

import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { showEnhancedSaveFailedToast } from '@renderer/meeting/save/notices'
import { meetingSaveService } from '@renderer/meeting/save/service'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { AI_END, AI_START } from '@shared/notes/ai-markers'
import { SECOND } from '@shared/time/durations'
import { completeWithNotes, ownNotesOrNone } from './follow-save'
import { isCurrentMeeting, useMeetingSession } from './session-store'
import { sessionWords } from './words'

export type EnhanceFailedChoice = 'keep_raw' | 'retry' | 'save_as_is'

/** Never rejects. */
export async function handleEnhanceFailedChoice(choice: EnhanceFailedChoice): Promise<void> {
  const { meetingSessionId } = useMeetingStore.getState()
  const { enhanceFailure } = useMeetingSession.getState()
  if (!meetingSessionId || enhanceFailure === null) return
  useMeetingSession.setState({ enhanceFailure: null })
  if (choice === 'retry') return retry(meetingSessionId, enhanceFailure)

  const notes = choice === 'keep_raw' ? ownNotesOrNone() : withFailureWrittenIn(ownNotesOrNone(), enhanceFailure)
  completeWithNotes(notes)
  // An open save row would have the next launch write AI notes over the chosen ones.
  await meetingSaveService.completeWithNotes(meetingSessionId, notes).catch((error: unknown) => {
    console.error('[Meeting] The chosen notes were not saved:', error)
    showEnhancedSaveFailedToast()
  })
}

async function retry(meetingSessionId: string, enhanceFailure: string): Promise<void> {
  const { t } = getT(sessionWords)
  notify('info', t('meetingAppRetryingTitle'), { body: t('meetingAppRetryingBody'), duration: 4 * SECOND })
  try {
    await meetingSaveService.retryEnhance(meetingSessionId)
  } catch (error) {
    console.error('[Meeting] The second try did not start:', error)
    if (isCurrentMeeting(meetingSessionId)) useMeetingSession.setState({ enhanceFailure })
  }
}

function withFailureWrittenIn(notes: string, failure: string): string {
  const { t } = getT(sessionWords)
  const reason = failure || t('meetingAppEnhanceFailed')
  const quote = [`> ${t('meetingAppEnhanceFailedInline', { reason })}`, '>', `> ${t('meetingAppUseReEnhance')}`]
  return [notes, '', '---', '', AI_START, ...quote, AI_END, ''].join('\n')
}
