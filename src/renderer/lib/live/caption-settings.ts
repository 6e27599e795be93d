import { desktop, logFailure } from '@renderer/lib/desktop'
import { useSubscription } from '@renderer/lib/use-subscription'
import type { CaptionSettings } from '@shared/captions/frame'
import { parseCaptionSettings } from '@shared/captions/settings'
import { useEffect, useState } from 'react'

interface UsedCaptionSettings {
  /** Null until they are read, so that the text does not change its size before the reader's eyes. */
  settings: CaptionSettings | null
  /** Shows at once, here and in the captions window. */
  change(changes: Partial<CaptionSettings>): void
}

/** How the captions window looks. Its own page changes that, and so does Settings, where the keyboard reaches it. */
export function useCaptionSettings(): UsedCaptionSettings {
  const [settings, setSettings] = useState<CaptionSettings | null>(null)
  useSubscription(desktop.liveCaptions.onSettings, setSettings)
  useEffect(() => {
    const read = desktop.liveCaptions.getSettings().catch(logFailure('[LiveCaptions] settings read failed:'))
    void read.then((stored) => setSettings((pushed) => pushed ?? parseCaptionSettings(stored)))
  }, [])

  function change(changes: Partial<CaptionSettings>): void {
    if (!settings) return
    const next = parseCaptionSettings({ ...settings, ...changes })
    setSettings(next)
    desktop.liveCaptions.setSettings(next)
  }
  return { settings, change }
}
