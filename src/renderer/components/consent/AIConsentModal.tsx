import type { SettingChange } from '@bridge/namespaces/settings'
import { useWindowEvent } from '@renderer/hooks/use-window-event'
import { getAIConsentState, setAIConsent } from '@renderer/lib/consent'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { AiConsentDecision } from '@shared/cloud/account'
import { useEffect, useEffectEvent, useState } from 'react'
import { AIConsentDialog } from './AIConsentDialog'

/** Mounted while somebody is signed in. It asks once by itself, and then whenever `ensureAIConsent` needs an answer. */
export function AIConsentModal() {
  const { t } = useT('desktop')
  const [isOpen, setOpen] = useState(false)
  const [reason, setReason] = useState<string | null>(null)
  const [saving, setSaving] = useState<AiConsentDecision | null>(null)

  useEffect(() => {
    void getAIConsentState(true).then(({ status }) => status === 'unknown' && setOpen(true))
    return () => announceResult(false)
  }, [])

  useWindowEvent('ai-consent-open', ({ detail }) => {
    setReason(detail.reason)
    setOpen(true)
  })

  // The question may be open in several windows; an answer in one of them is the answer for all.
  const followDecision = useEffectEvent(async ({ key }: SettingChange) => {
    if (!isOpen || saving || key !== 'ai_data_sharing_consent_version') return
    const { status } = await getAIConsentState(true)
    if (status !== 'unknown') close(status === 'granted')
  })
  useEffect(() => {
    const listener = (change: SettingChange) => void followDecision(change)
    desktop.settings.onSettingsChanged(listener)
    return () => desktop.settings.offSettingsChanged(listener)
  }, [])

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
