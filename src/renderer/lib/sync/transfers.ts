/*
 * Turns the state of one cloud transfer into a percentage for its bar and a byte count into a
 * short localized size. Both work from their arguments and keep no state.
 */
import type { CloudSyncTransfer } from '@bridge/namespaces/offline/sync'
import { getT } from '@renderer/lib/i18n'
import { syncWords } from './words'

const KB = 1024
const MB = 1024 * KB
const GB = 1024 * MB

/** The bytes fill the bar to 95: the cloud still has work to do after the last one. */
export function cloudSyncPercent({ status, phase, compressPercent = 0, sentBytes, totalBytes }: CloudSyncTransfer) {
  if (status === 'done') return 100
  if (phase === 'compressing') return Math.floor(Math.min(100, Math.max(0, compressPercent)))
  // Also keeps a total of zero from being divided by below.
  if (phase === 'waiting' || phase === 'starting' || totalBytes <= 0) return 0
  // 50 of 200 bytes give 23, as 23.75 is rounded down.
  return phase === 'finishing' ? 97 : Math.floor((95 * sentBytes) / totalBytes)
}

export function formatTransferBytes(bytes: number): string {
  const { t, locale } = getT(syncWords)
  // Gigabytes get one decimal, the others none. Anything below a kilobyte, even 0 bytes, is shown
  // as 1 KB.
  const [unit, size, digits] =
    bytes >= GB
      ? ['GB', bytes / GB, 1]
      : bytes >= MB
        ? ['MB', bytes / MB, 0]
        : ['KB', Math.max(1, Math.round(bytes / KB)), 0]
  const shown = size.toLocaleString(locale, { minimumFractionDigits: digits, maximumFractionDigits: digits })
  return t('activityBytes', { size: shown, unit })
}
