import { getUser } from '@cloud/areas/account/users'
import { deliverMail } from '@cloud/areas/mail/mail'
import { mailWords } from '@cloud/areas/mail/words'
import { getPreferences } from '@cloud/areas/preferences/preferences'
import { getOwnTranscript } from '@cloud/areas/transcripts/transcripts'
import type { Store } from '@cloud/store/store'
import type { ReadyEmailContent } from '@shared/cloud/preferences'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { RECORDINGS_LINK } from '@shared/deep-link'
import { fillMainString } from '@shared/main-strings'

/** Tells the owner of a recording that it is ready, with as much of it as they want to have in their mailbox. */
export function mailReadyRecording(store: Store, userId: string, transcriptId: string): void {
  const preferences = getPreferences(store, userId, 'notifications')
  const user = getUser(store, userId)
  const transcript = getOwnTranscript(store, userId, transcriptId)
  const content = preferences.email_ready_content
  if (!user || !transcript || !preferences.email_notifications_enabled || content === 'none') return
  deliverMail(store, {
    to: user.email,
    kind: `ready:${transcriptId}`,
    subject: fillMainString(mailWords.messages.readySubject, { title: transcript.fileName }),
    text: textOf(transcript, content),
    linkLabel: mailWords.messages.openApp,
    linkPath: RECORDINGS_LINK,
  })
}

/** A summary is written when it is asked for, so a new recording mostly has none yet. */
function textOf({ oneLinerSummary, actionItems }: TranscriptDetail, content: ReadyEmailContent): string {
  const summary = ['auto', 'full', 'summary_only'].includes(content) && oneLinerSummary
  const items = ['full', 'action_items_only'].includes(content) && actionItems.map(({ action }) => action).join('; ')
  const parts = [summary, items && `To do: ${items}.`].filter(Boolean)
  return parts.join(' ') || mailWords.messages.readyText
}
