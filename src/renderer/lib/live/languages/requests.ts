import { readJsonWithLimit } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { LiveExtrasReply } from '@shared/cloud/live'
import { isNonEmptyText, isRecord } from '@shared/json'
import { LIVE_TIERS, type LiveLanguage, type LiveLanguageTable } from '@shared/text/live-languages'

/** Null on any failure: the built-in table then stays in use. */
export function fetchLiveLanguages(): Promise<LiveLanguageTable | null> {
  return readJsonWithLimit(apiPath`/streaming/languages`).then(parseLiveLanguagesResponse, () => null)
}

/** Empty on any failure. */
export async function fetchExtraLiveLanguages(): Promise<string[]> {
  const reply = await readJsonWithLimit<LiveExtrasReply>(apiPath`/streaming/live-extras`).catch(() => null)
  return Array.isArray(reply?.languages) ? reply.languages.filter(isNonEmptyText) : []
}

/** Leaves out the rows that don't fit, and returns null when none is left. */
export function parseLiveLanguagesResponse(body: unknown): LiveLanguageTable | null {
  const rows: unknown[] = isRecord(body) && Array.isArray(body.languages) ? body.languages : []
  const table = rows.filter(isRecord).flatMap(({ code, name, live: tier }): LiveLanguage[] => {
    const live = LIVE_TIERS.find((known) => known === tier)
    return typeof code === 'string' && typeof name === 'string' && live ? [{ code, name, live }] : []
  })
  return table.length > 0 ? table : null
}
