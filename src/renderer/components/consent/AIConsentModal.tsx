/*
 * Holds the state of the consent question and passes its outcome to the rest of the window. The
 * question opens when the stored status turns out to be unknown, or when an `ai-consent-open`
 * event brings a reason. Each way of closing it, by a button, by dismissal or by an answer from
 * another window, goes through `close`, which sends `ai-consent-result` with a yes or no. A grant
 * is announced only after it has been stored.
 */
import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { getAIConsentState, restoreAIConsent, setAIConsent } from '@renderer/lib/consent'
import { slot, useT, withNodes } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { onDesktopSettingChanged } from '@renderer/lib/settings'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import type { AiConsentDecision } from '@shared/cloud/account'
import { CloudUpload, Laptop, type LucideIcon, Sparkles, Undo2 } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { consentDialogWords } from './words'

/** Mounted while somebody is signed in. It asks once by itself, and then whenever `ensureAIConsent` needs an answer. */
export function AIConsentModal() {
  const { t } = useT(consentDialogWords)
  const [isOpen, setOpen] = useState(false)
  const [reason, setReason] = useState<string | null>(null)
  const [saving, setSaving] = useState<AiConsentDecision | null>(null)

  // Runs once per mount. If the component goes away, the cleanup announces a refusal, so that
  // whoever still waits for `ai-consent-result` gets an answer.
  useEffect(() => {
    void restoreAIConsent().then(({ status }) => status === 'unknown' && setOpen(true))
    return () => announceResult(false)
  }, [])

  useWindowEvent('ai-consent-open', ({ detail }) => {
    setReason(detail.reason)
    setOpen(true)
  })

  // The question may be open in several windows; an answer in one of them is the answer for all.
  const followDecision = useEffectEvent(async () => {
    // With no open question there is nothing to follow. While this window is storing its own
    // decision, `decide` closes the dialog, and closing it here as well would announce the result
    // twice.
    if (!isOpen || saving) return
    const { status } = await getAIConsentState(true)
    if (status !== 'unknown') close(status === 'granted')
  })
  // Subscribes once. `followDecision` is an effect event, so it still sees the current `isOpen`
  // and `saving`.
  useEffect(() => onDesktopSettingChanged('ai_data_sharing_consent_user', () => void followDecision()), [])

  // `dispatchEvent` runs its listeners before it returns. With `setOpen(false)` first, a listener
  // that asks again at once has the last word, and the dialog stays open.
  function close(granted: boolean) {
    setOpen(false)
    announceResult(granted)
  }

  // The dialog stays open while the decision is stored. If that fails, it closes with a refusal
  // whichever button was pressed: a grant that wasn't saved doesn't count. `saving` is cleared on
  // both paths, or the buttons would be disabled the next time.
  async function decide(decision: AiConsentDecision) {
    setSaving(decision)
    try {
      await setAIConsent(decision)
      close(decision === 'granted')
    } catch {
      notify('error', t(decision === 'granted' ? 'aiConsentGrantNotSaved' : 'aiConsentBlockNotSaved'))
      close(false)
    }
    setSaving(null)
  }

  return (
    <AIConsentDialog open={isOpen} reason={reason} saving={saving} onDecide={decide} onClose={() => close(false)} />
  )
}

function announceResult(granted: boolean): void {
  window.dispatchEvent(new CustomEvent('ai-consent-result', { detail: { granted } }))
}

interface AIConsentDialogProps {
  open: boolean
  /** Why a feature asks now. */
  reason: string | null
  /** The decision that is being stored. */
  saving: AiConsentDecision | null
  onDecide: (decision: AiConsentDecision) => void
  /** Closed without a decision. */
  onClose: () => void
}

function AIConsentDialog({ open, reason, saving, onDecide, onClose }: AIConsentDialogProps) {
  const { t } = useT(consentDialogWords)
  const bold = (text: string) => <strong className="font-strong text-tx">{text}</strong>
  // `saving` blocks both buttons, but only the one that was pressed shows the progress.
  const choice = (decision: AiConsentDecision) => ({
    loading: saving === decision,
    disabled: saving !== null,
    onClick: () => onDecide(decision),
  })

  return (
    <Dialog open={open} onOpenChange={saving ? undefined : onClose}>
      <DialogContent data-ai-consent>
        <span className="grid size-10 shrink-0 place-items-center rounded-row bg-aibg text-ai">
          <Sparkles className="size-5.5" />
        </span>
        <DialogHeader>
          <DialogTitle>{t('aiConsentTitle')}</DialogTitle>
          <DialogDescription>{reason ?? t('aiConsentIntro')}</DialogDescription>
        </DialogHeader>
        <ul className="flex flex-col gap-3 text-tx2">
          <Point icon={CloudUpload}>
            {withNodes(t('aiConsentWhat', { what: slot('what') }), { what: bold(t('aiConsentWhatBold')) })}
          </Point>
          <Point icon={Laptop}>
            {withNodes(t('aiConsentLocal', { where: slot('where') }), { where: bold(t('aiConsentLocalBold')) })}
          </Point>
          <Point icon={Undo2}>{t('aiConsentLater')}</Point>
        </ul>
        <DialogFooter>
          <Button data-decision="denied" {...choice('denied')}>
            {t('aiConsentDeny')}
          </Button>
          <Button variant="main" {...choice('granted')}>
            {t('aiConsentAllow')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function Point({ icon: Icon, children }: { icon: LucideIcon; children: ReactNode }) {
  return (
    <li className="flex gap-3">
      <Icon className="mt-0.5 shrink-0 text-tx3" />
      <span className="min-w-0 text-pretty">{children}</span>
    </li>
  )
}
