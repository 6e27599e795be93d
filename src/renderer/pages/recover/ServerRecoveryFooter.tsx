/*
 * Offers recovery from the cloud by session id, below the list of local recordings. The footer
 * holds a sentence with two links: one opens the form in place, the other leads to support with
 * the ids of all listed rows. The form sends the trimmed id along with the local rows and then
 * shows either a message or a link to the recovered recording.
 */
import { Button } from '@renderer/components/ui/Button'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { explainError } from '@renderer/lib/errors'
import { slot, useT, withElementAfter, withNodes } from '@renderer/lib/i18n'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import type { Recoverable } from '@renderer/meeting/recovery/recoverables'
import { type FormEvent, useId, useState } from 'react'
import { Link } from 'react-router'
import { recoverFromCloud } from './recover-from-cloud'
import { INLINE_LINK_CLASSES, SupportLink } from './SupportLink'
import { recoverWords } from './words'

/**
 * The form is mounted only while it is open, so hiding it throws away the typed id and the last
 * outcome. The element around it stays, which gives the button's aria-controls something to point
 * at even when closed.
 */
export function ServerRecoveryFooter({ rows }: { rows: Recoverable[] }) {
  const { t } = useT(recoverWords)
  const [isOpen, setOpen] = useState(false)
  const formId = useId()
  // The links go in as slots, so each language can put them where its own sentence needs them.
  const sentence = t('recoverFooterBody', { pasteLink: slot('pasteLink'), supportLink: slot('supportLink') })
  return (
    <footer className="mt-2 flex flex-col gap-3 text-small text-tx2">
      <p>
        {withNodes(sentence, {
          pasteLink: (
            <button
              type="button"
              aria-expanded={isOpen}
              aria-controls={formId}
              className={INLINE_LINK_CLASSES}
              onClick={() => setOpen(!isOpen)}
            >
              {t(isOpen ? 'recoverHide' : 'recoverPasteSessionId')}
            </button>
          ),
          supportLink: (
            <SupportLink sessionIds={rows.map(({ sessionId }) => sessionId)}>{t('recoverContactSupport')}</SupportLink>
          ),
        })}
      </p>
      <div id={formId}>{isOpen && <ServerRecoveryForm rows={rows} />}</div>
    </footer>
  )
}

function ServerRecoveryForm({ rows }: { rows: Recoverable[] }) {
  const { t } = useT(recoverWords)
  const fieldId = useId()
  const [sessionId, setSessionId] = useState('')
  // Null means that there is nothing to report yet. Otherwise the key that is present tells
  // success from failure, and the markup below tests for it.
  const [outcome, setOutcome] = useState<{ transcriptId: string } | { message: string } | null>(null)
  // Pasted ids often bring spaces along. The field keeps what was typed, while the request and the
  // check for an empty id use this trimmed value.
  const id = sessionId.trim()

  const [recover, isBusy] = useBusyAction(async () => {
    // The last outcome goes first, so an old error or link is not taken for the answer to the new
    // attempt.
    setOutcome(null)
    // A rejection is turned into a value with a message, so the step below has one path for every
    // reply and the busy action does not reject because of the request.
    const reply = await recoverFromCloud(id, t('recoverFromCloudName'), rows).catch((error: unknown) => {
      console.warn('[Recovery] the cloud could not recover a recording:', error)
      return { message: explainError(error) }
    })
    // A problem arrives as a word key and is translated here. A caught error already has its
    // message, and a success already has its transcript id, so both are stored unchanged.
    setOutcome('problem' in reply ? { message: t(reply.problem) } : reply)
  })

  function submit(event: FormEvent) {
    // Without this the browser would send the form itself and load the page anew.
    event.preventDefault()
    // An id made only of spaces is empty after trimming, so nothing is sent.
    if (id) void recover()
  }

  return (
    <form onSubmit={submit} className="flex max-w-130 flex-col gap-1.5">
      <Label htmlFor={fieldId} className="text-tx">
        {t('recoverSessionId')}
      </Label>
      <div className="flex gap-2">
        <Input
          id={fieldId}
          autoFocus
          dir="ltr"
          spellCheck={false}
          autoComplete="off"
          maxLength={200}
          aria-describedby={`${fieldId}-hint`}
          value={sessionId}
          onChange={(event) => setSessionId(event.target.value)}
        />
        <Button type="submit" disabled={!id} loading={isBusy}>
          {t('recoverFromCloud')}
        </Button>
      </div>
      <p id={`${fieldId}-hint`}>{t('recoverSessionIdHint')}</p>
      <p role="status" className="text-tx empty:hidden">
        {outcome && 'message' in outcome && outcome.message}
        {outcome &&
          'transcriptId' in outcome &&
          withElementAfter(
            t('recoverFromCloudDone'),
            <Link to={recordingHref(outcome.transcriptId)} className={INLINE_LINK_CLASSES}>
              {t('recoverFromCloudOpen')}
            </Link>,
          )}
      </p>
    </form>
  )
}
