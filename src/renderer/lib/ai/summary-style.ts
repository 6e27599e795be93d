import { logFailure } from '@renderer/lib/desktop'
import { readDesktopSettings, setDesktopSetting } from '@renderer/lib/settings'
import type { SummaryStyle } from '@shared/summary/styles'

/** Keeps the account's summary style on this computer, for summaries that are written offline. Never rejects. */
export async function writeLocalCopy(style: SummaryStyle): Promise<void> {
  await readDesktopSettings()
    .then((stored) => (stored.summary_style === style ? undefined : setDesktopSetting('summary_style', style)))
    .catch(logFailure("[summary-style] this computer's copy not written:"))
}
