import { getAIConsentState, restoreAIConsent, setAIConsent } from '@renderer/lib/consent'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { onDesktopSettingChanged } from '@renderer/lib/settings'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import type { AiConsentDecision } from '@shared/cloud/account'
import { useEffect, useEffectEvent, useState } from 'react'
import { AIConsentDialog } from './AIConsentDialog'
import { consentDialogWords } from './words'

/** Mounted while somebody is signed in. It asks once by itself, and then whenever `ensureAIConsent` needs an answer. */
export function AIConsentModal() {
  const { t } = useT(consentDialogWords)
  const [isOpen, setOpen] = useState(false)
  const [reason, setReason] = useState<string | null>(null)
  const [saving, setSaving] = useState<AiConsentDecision | null>(null)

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
    if (!isOpen || saving) return
    const { status } = await getAIConsentState(true)
    if (status !== 'unknown') close(status === 'granted')
  })
  useEffect(() => onDesktopSettingChanged('ai_data_sharing_consent_user', () => void followDecision()), [])

  function close(granted: boolean) {
    setOpen(false)
    announceResult(granted)
  }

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
