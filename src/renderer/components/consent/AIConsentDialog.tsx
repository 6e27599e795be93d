/*
 * Asks whether AI in the cloud may be used, and reports the answer through callbacks. It holds no
 * state of its own: the parent decides when it is open, gives the reason that replaces the
 * standard intro, and names the decision that is being stored. While one is being stored, both
 * buttons are disabled and the dialog can't be dismissed, so one question can't give two answers.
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
import { slot, useT, withNodes } from '@renderer/lib/i18n'
import type { AiConsentDecision } from '@shared/cloud/account'
import { CloudUpload, Laptop, type LucideIcon, Sparkles, Undo2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { consentDialogWords } from './words'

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

export function AIConsentDialog({ open, reason, saving, onDecide, onClose }: AIConsentDialogProps) {
  const { t } = useT(consentDialogWords)
  // The bold phrase is a text of its own that `withNodes` puts into the slot, so each translation
  // can place it where its sentence needs it.
  const bold = (text: string) => <strong className="font-strong text-tx">{text}</strong>
  // Props for one of the two buttons. With `saving` at 'granted', both are disabled but only Allow
  // shows that it is loading.
  const choice = (decision: AiConsentDecision) => ({
    loading: saving === decision,
    disabled: saving !== null,
    onClick: () => onDecide(decision),
  })

  // Without a handler for `onOpenChange`, an attempt to dismiss the dialog has no effect until the
  // decision is stored.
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
