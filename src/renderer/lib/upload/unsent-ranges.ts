/** The stretches of a live recording whose words never arrived. The cloud transcribes them after the save. */

import { logFailure } from '@renderer/lib/desktop'
import { ObjectStore } from '@renderer/lib/object-store'
import type { Milliseconds } from '@shared/time/durations'

export const MAX_UNSENT_RANGES = 50
const UNSENT_MERGE_GAP_MS = 500
const MAX_SESSIONS = 20
const BYTES_PER_MS = 32

export interface UnsentRangeMs {
  startMs: Milliseconds
  endMs: Milliseconds
}

/** Offsets in the recording's PCM. */
export interface ByteRange {
  start: number
  end: number
}

/** In order, close ones joined. Beyond the limit the smallest gaps are closed, so that no stretch is left out. */
export function toUnsentRanges(byteRanges: readonly ByteRange[]): UnsentRangeMs[] {
  const ranges = byteRanges
    .filter(({ start, end }) => end > start)
    .map(({ start, end }) => ({ startMs: Math.floor(start / BYTES_PER_MS), endMs: Math.ceil(end / BYTES_PER_MS) }))
    .sort((a, b) => a.startMs - b.startMs)
  const merged = joinRanges(ranges, (gap) => gap <= UNSENT_MERGE_GAP_MS)

  const surplus = merged.length - MAX_UNSENT_RANGES
  if (surplus <= 0) return merged
  const gaps = merged.slice(1).map((range, index) => ({ range, gap: range.startMs - (merged[index]?.endMs ?? 0) }))
  const closest = gaps.sort((a, b) => a.gap - b.gap).slice(0, surplus)
  return joinRanges(merged, (_, next) => closest.some(({ range }) => range === next))
}

function joinRanges(
  sorted: UnsentRangeMs[],
  joinsPrevious: (gap: Milliseconds, range: UnsentRangeMs) => boolean,
): UnsentRangeMs[] {
  const joined: UnsentRangeMs[] = []
  for (const range of sorted) {
    const last = joined.at(-1)
    if (last && joinsPrevious(range.startMs - last.endMs, range)) last.endMs = Math.max(last.endMs, range.endMs)
    else joined.push({ ...range })
  }
  return joined
}

interface Report {
  sessionId: string
  ranges: UnsentRangeMs[]
  storedAt: number
  isSaved?: boolean
}

/** A save can go on after a crash, or in another window. */
const reports = new ObjectStore('quorvel-unsent-ranges', 'reports', 1, (database) => {
  database.createObjectStore('reports', { keyPath: 'sessionId' })
})

/** What a full disk refused. */
const unstored = new Map<string, UnsentRangeMs[]>()

/**
 * Keeps a recording's ranges until its save has confirmed the ids. Those of a meeting stay: whoever writes its notes later
 * must know that its live words are not all. Like the others here, it never rejects.
 */
export async function storeLiveUnsentRanges(sessionId: string, ranges: UnsentRangeMs[]): Promise<void> {
  if (ranges.length === 0) return forgetLiveUnsentRanges(sessionId)
  unstored.set(sessionId, ranges)
  try {
    await reports.write((store) => {
      const reading: IDBRequest<Report[]> = store.getAll()
      reading.onsuccess = () => {
        const others = reading.result.filter((report) => report.sessionId !== sessionId)
        for (const surplus of others.sort(byNeed).slice(MAX_SESSIONS - 1)) store.delete(surplus.sessionId)
        store.put({ sessionId, ranges, storedAt: Date.now() } satisfies Report)
      }
      return reading
    })
    if (unstored.get(sessionId) === ranges) unstored.delete(sessionId)
  } catch (error) {
    console.warn('[Recording] the stretches without words are known to this page only:', error)
  }
}

/** Reports of recordings that still wait for their save come first, and the newest before the others. */
function byNeed(a: Report, b: Report): number {
  return Number(a.isSaved ?? false) - Number(b.isSaved ?? false) || b.storedAt - a.storedAt
}

/** The ranges of a saved meeting make room for those of recordings that still wait. */
export async function markLiveUnsentRangesSaved(sessionId: string): Promise<void> {
  await reports
    .write((store) => {
      const reading: IDBRequest<Report | undefined> = store.get(sessionId)
      reading.onsuccess = () => {
        if (reading.result) store.put({ ...reading.result, isSaved: true } satisfies Report)
      }
      return reading
    })
    .catch(logFailure('[Recording] the stretches without words were not marked as saved:'))
}

/** For a finalize request whose body is JSON. */
export async function getLiveUnsentRanges(sessionId: string): Promise<UnsentRangeMs[] | undefined> {
  const read = () => reports.read((store): IDBRequest<Report | undefined> => store.get(sessionId))
  const logged = logFailure('[Recording] the stretches without words could not be read:')
  return unstored.get(sessionId) ?? (await read().catch(logged))?.ranges
}

export async function appendLiveUnsentRanges(form: FormData, sessionId: string): Promise<void> {
  const ranges = await getLiveUnsentRanges(sessionId)
  if (ranges) form.append('liveUnsentRanges', JSON.stringify(ranges))
}

export async function forgetLiveUnsentRanges(sessionId: string): Promise<void> {
  unstored.delete(sessionId)
  await reports
    .write((store) => store.delete(sessionId))
    .catch(logFailure('[Recording] the stretches without words were not forgotten:'))
}
