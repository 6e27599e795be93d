/** Languages that the cloud transcribes live for this account only. */

import { type LiveLanguage, type LiveLanguageTable, normalizeLiveLanguageCode } from '@shared/text/live-languages'

export const NO_LIVE_SONIOX: ReadonlySet<string> = new Set()

export function toLiveSonioxCodes(languages?: readonly unknown[] | null): ReadonlySet<string> {
  const codes = (languages ?? []).flatMap((language) => normalizeLiveLanguageCode(language) ?? [])
  return codes.length > 0 ? new Set(codes) : NO_LIVE_SONIOX
}

/** Makes those record-only rows live, and moves them behind the standard ones. Without any it returns `table` itself. */
export function withExtraLiveLanguages(
  table: LiveLanguageTable,
  extras?: readonly unknown[] | null,
): LiveLanguageTable {
  const codes = toLiveSonioxCodes(extras)
  const isExtra = ({ code, live }: LiveLanguage) => live === 'none' && codes.has(code)
  const added = table.filter(isExtra).map((row): LiveLanguage => ({ ...row, live: 'standard', sonioxOnly: true }))
  if (added.length === 0) return table
  const others = table.filter((row) => !isExtra(row))
  return others.toSpliced(others.findLastIndex(({ live }) => live === 'standard') + 1, 0, ...added)
}
