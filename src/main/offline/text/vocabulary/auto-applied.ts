/** The spellings that are written into a transcript without asking, and the record by which they are undone. */
import type { AppliedSpelling } from '@bridge/namespaces/offline/spelling'
import { changeStagingFile } from '@main/offline/recordings/staging-file'
import type { StagingId } from '@shared/ids'
import type { AutoAppliedSegment, StagingTranscript } from '@shared/recordings/transcript'
import type { SpellingTerm } from '@shared/text/spelling/terms'
import { replaceFound } from './occurrences'
import { findUndismissed, mostFrequentFirst } from './suggestions'

export async function applyConfidentSpellings(
  staging: StagingTranscript,
  terms: SpellingTerm[],
): Promise<{ staging: StagingTranscript; replaced: number }> {
  const chosen = (await findUndismissed(staging, terms)).filter(({ confident }) => confident)
  if (chosen.length === 0) return { staging, replaced: 0 }
  const segments = replaceFound(staging.segments, chosen)
  // Records that no longer fit their segment are left out here, so a segment edited since gets a
  // new record that starts from the edited text.
  const records = new Map(undoableSegments(staging).map((record) => [record.index, record]))
  for (const { segmentIndex: index, original, term } of chosen) {
    const { text = '', words } = staging.segments[index] ?? {}
    // An earlier record keeps its text and words, so undo goes back to before the first run, not
    // the second. Only a new record takes them from the segment as it stands before the
    // replacement.
    const record = records.get(index) ?? { index, text, ...(words && { words }), fixes: [] }
    const fixes = [...record.fixes, { from: original, to: term }]
    // Several fixes in one segment pass here one by one, each extending the same record. fixedText
    // is the segment with all of them made, since undoableSegments compares it with the stored
    // text.
    records.set(index, { ...record, fixedText: segments[index]?.text ?? '', fixes })
  }
  const vocabularyAutoApplied = { segments: [...records.values()].sort((a, b) => a.index - b.index) }
  return { staging: { ...staging, segments, vocabularyAutoApplied }, replaced: chosen.length }
}

/** The fixes that can still be undone. */
export function readAutoApplied(staging: StagingTranscript): AppliedSpelling[] {
  const groups = new Map<string, AppliedSpelling>()
  for (const { from, to } of undoableSegments(staging).flatMap(({ fixes }) => fixes)) {
    const key = `${to}|${from}`
    // The key keeps the case of from, so 'Superbase' twice and 'superbase' once give counts of 2
    // and 1.
    groups.set(key, { from, to, count: (groups.get(key)?.count ?? 0) + 1 })
  }
  return [...groups.values()].sort(mostFrequentFirst)
}

export function undoAutoSpellings(staging: StagingTranscript): { staging: StagingTranscript; restored: number } {
  const { vocabularyAutoApplied, ...rest } = staging
  if (!vocabularyAutoApplied) return { staging, restored: 0 }
  const records = undoableSegments(staging)
  const segments = [...staging.segments]
  for (const { index, text, words } of records) {
    const segment = segments[index]
    // The segment's text goes back as a whole, not fix by fix. Words are put back only where the
    // record has them.
    if (segment) segments[index] = { ...segment, text, ...(words && { words }) }
  }
  // rest has no vocabularyAutoApplied, so the records of segments edited since are dropped too,
  // without being restored. The number counts fixes, not segments.
  return { staging: { ...rest, segments }, restored: records.flatMap(({ fixes }) => fixes).length }
}

/** Returns how many spellings it wrote. Rejects when the file can't be read. */
export async function applyVocabularyToStagingFile(request: {
  clientStagingId: StagingId
  stagingJsonPath: string
  terms: SpellingTerm[]
  stillOurs(): boolean
}): Promise<number> {
  if (request.terms.length === 0) return 0
  let written = 0
  await changeStagingFile(request.stagingJsonPath, request.clientStagingId, async (file) => {
    const { staging, replaced } = await applyConfidentSpellings(file, request.terms)
    // Asked after the search, which is awaited, so a recording that stopped being ours meanwhile
    // gets null instead of the new transcript, and 0 is returned.
    written = request.stillOurs() ? replaced : 0
    return written > 0 ? staging : null
  })
  return written
}

/** The well-formed records whose segment was not edited since. */
function undoableSegments({ vocabularyAutoApplied, segments }: StagingTranscript): AutoAppliedSegment[] {
  const records = vocabularyAutoApplied?.segments
  return (Array.isArray(records) ? records : []).filter(
    (record) =>
      typeof record?.text === 'string' &&
      typeof record.fixedText === 'string' &&
      Array.isArray(record.fixes) &&
      segments[record.index]?.text === record.fixedText,
  )
}
