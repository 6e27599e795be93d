import type { SummaryStyle } from '@shared/cloud/preferences'
import { desktop, isUnserved } from './desktop'

/** Keeps the account's summary style on this computer, for summaries that are written offline. Never rejects. */
export async function writeLocalCopy(style: SummaryStyle, settings = desktop.settings): Promise<void> {
  try {
    if ((await settings.getAll()).summary_style !== style) await settings.set('summary_style', style)
  } catch (error) {
    if (!isUnserved(error)) console.warn("[summary-style] this computer's copy not written:", error)
  }
}
