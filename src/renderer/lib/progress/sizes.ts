import { getT } from '@renderer/lib/i18n'
import { progressWords } from './words'

const KB = 1024
const MB = 1024 * KB
const GB = 1024 * MB

/** In the language of this moment. `digits` is the most decimals of megabytes and gigabytes. */
export function formatBytes(bytes: number, digits = 1): string {
  const { t } = getT(progressWords)
  if (bytes < KB) return t('sizeBytes', { size: Math.max(0, bytes) })
  if (bytes < MB) return t('sizeKb', { size: round(bytes / KB, 1) })
  if (bytes < GB) return t('sizeMb', { size: round(bytes / MB, digits) })
  return t('sizeGb', { size: round(bytes / GB, digits) })
}

export function formatMegabytes(megabytes: number): string {
  const { t } = getT(progressWords)
  return megabytes < KB ? t('sizeMb', { size: Math.round(megabytes) }) : formatBytes(megabytes * MB)
}

/** Whole megabytes, at least one, or gigabytes with one decimal. */
export function formatModelSize(bytes: number): string {
  return formatMegabytes(Math.max(1, bytes / MB))
}

function round(value: number, digits: number): number {
  return Math.round(value * 10 ** digits) / 10 ** digits
}
