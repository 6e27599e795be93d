import type { EnhanceSelection } from '@renderer/components/notes/contract'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { askAboutMeeting } from '@renderer/meeting/ai/ask/ask-meeting'
import { editNotes } from '@renderer/meeting/ai/ask/edit-notes'
import { windowWords } from '../words'

const INSTRUCTION = 'Make these notes clear and complete sentences, in their own language. Add no facts.'

/** Has the model that may read this meeting rewrite a passage of its notes. */
export const enhanceSelection: EnhanceSelection = async (originalText, replaceWith) => {
  const passage = { read: () => originalText, replace: replaceWith }
  const { outcome, text, error } = await editNotes(askAboutMeeting, INSTRUCTION, passage, {})
  if (outcome === 'notice') notify('info', text)
  if (outcome === 'failed') notify('error', getT(windowWords).t('meetingAppSelectionFailed'), { body: error })
}
