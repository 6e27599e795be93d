/*
 * Answers the spelling requests for one recording: replace, restore, suggest, accept, dismiss and
 * undo. The writing ones go through rewrite, which claims the recording, hands its file to a
 * callback that returns a transcript with a reply, and stores the transcript only if it is another
 * object. Suggestions are read without a claim. Replacing and restoring also work for recordings
 * bound for the cloud, and turn to the summary after the transcript, once they have checked that
 * rewrite wasn't refused as busy. The others go through forKeptRecording.
 */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { spelling } from '@bridge/namespaces/offline/spelling'
import * as schemas from '@bridge/schemas/local-recordings'
import { getLocalEnrichment, saveLocalEnrichment } from '@main/database/local/enrichment'
import type { Db } from '@main/database/statements'
import type { Stop } from '@main/lifecycle'
import { RECORDING_BUSY } from '@main/offline/recordings/busy'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { forRecording } from '@main/offline/recordings/for-recording'
import { changeStagingFile, readStagingFile } from '@main/offline/recordings/staging-file'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import type { StagingId } from '@shared/ids'
import { replaceInLines, restoreLines } from '@shared/recordings/replace-words'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { refusal } from '@shared/results'
import { readAutoApplied, undoAutoSpellings } from './auto-applied'
import { acceptSpellingSuggestions, dismissSpellingSuggestion, findSpellingSuggestions } from './suggestions'
import { readSpellingTerms } from './terms'

const ID_REQUIRED = refusal('INVALID_INPUT', 'clientStagingId is required')
const CHOICE_REQUIRED = refusal('INVALID_INPUT', 'clientStagingId and a suggestion are required')
const CORRECTION_REQUIRED = refusal('INVALID_INPUT', 'clientStagingId and the words to find are required')
const OCCURRENCE_GONE = refusal('OCCURRENCE_GONE', 'These words have changed meanwhile')
const NOT_LOCAL = refusal('NOT_LOCAL', 'Only a recording kept on this computer takes spelling suggestions')

/** Corrects the words of a transcript: those that the person names, and those that their dictionary spells differently. */
export function startSpellings({ recordings: { busy } }: { recordings: Pick<LocalRecordings, 'busy'> }): Stop {
  /** Something else is about to rewrite the lines. The long wait for a summary is none: it leaves them as they are. */
  const isBusy = ({ state, client_staging_id: id }: OfflineSyncRow, { speakersPending }: StagingTranscript) =>
    (state === 'enriching' && speakersPending) || !['spelling', null].includes(busy.reasonFor(id))

  /** `correct` returns the new transcript, and what to reply. */
  async function rewrite<Reply>(
    row: OfflineSyncRow,
    correct: (file: StagingTranscript) => Promise<[StagingTranscript, Reply]> | [StagingTranscript, Reply],
  ) {
    const { client_staging_id: id, staging_json_path: path } = row
    // The claim lasts over reading, correcting and writing. Its own reason is one that isBusy
    // accepts; otherwise the call would find itself busy.
    return busy.whileClaimed(id, 'spelling', async () => {
      // Stands as the reply when the callback below ends early for a busy recording.
      let reply: Reply | typeof RECORDING_BUSY = RECORDING_BUSY
      await changeStagingFile(path, id, async (file) => {
        if (isBusy(row, file)) return null
        const [corrected, outcome] = await correct(file)
        reply = outcome
        // Correctors return the very same file when nothing changed. The outcome is still the
        // reply, such as 0 replacements.
        if (corrected === file) return null
        // Otherwise the whole text would still have the old words.
        return corrected.segments === file.segments ? corrected : { ...corrected, text: undefined }
      })
      // TypeScript doesn't see the assignment made inside the callback, and would take reply for
      // RECORDING_BUSY alone.
      return reply as Reply | typeof RECORDING_BUSY
    })
  }

  return serve(spelling, {
    replaceText: {
      args: [schemas.textCorrection],
      run: okReply(
        forRecording(async (db, row, correction) => {
          const corrected = await rewrite(row, (file) => {
            const { lines, ...outcome } = replaceInLines(file.segments, correction)
            return [outcome.replacements > 0 ? { ...file, segments: lines } : file, outcome]
          })
          // Without replacements this is the busy reply, and the summary must stay untouched.
          if (!('replacements' in corrected)) return corrected
          // Nothing replaced is a failure only when a single occurrence was asked for; everywhere,
          // 0 is a valid result.
          if (correction.occurrence !== undefined && corrected.replacements === 0) return OCCURRENCE_GONE
          const { replacements, replaced: lines } = corrected
          const { find, replace } = correction
          // Only find and replace are passed on: an occurrence counts places in the transcript and
          // would pick the wrong ones in the summary.
          const summary =
            correction.summary &&
            changeSummary(db, row.client_staging_id, (texts) => replaceInLines(texts, { find, replace }))
          return {
            replacements,
            summaryReplacements: summary ? summary.replacements : 0,
            replaced: { lines, summary: summary ? summary.replaced : [] },
          }
        }),
        'WRITE_FAILED',
      ),
      refuse: () => CORRECTION_REQUIRED,
    },
    restoreText: {
      args: [schemas.replacedText],
      run: okReply(
        forRecording(async (db, row, replaced) => {
          const text = await rewrite(row, (file) => {
            const { lines, restored } = restoreLines(file.segments, replaced.lines)
            return [restored > 0 ? { ...file, segments: lines } : file, { restored }]
          })
          if (!('restored' in text)) return text
          // Runs even when no line was restored, so a summary can be undone by itself.
          const summary = changeSummary(db, row.client_staging_id, (texts) => restoreLines(texts, replaced.summary))
          return { restored: text.restored + (summary ? summary.restored : 0) }
        }),
        'WRITE_FAILED',
      ),
      refuse: () => ID_REQUIRED,
    },
    spellingSuggestions: {
      args: [schemas.spelledRecording],
      run: okReply(
        forKeptRecording(async (db, row) => {
          const file = await readStagingFile(row.staging_json_path, row.client_staging_id)
          // The file is read first because isBusy needs its speakersPending.
          if (isBusy(row, file)) return { suggestions: [], autoApplied: [], busy: true }
          const suggestions = await findSpellingSuggestions(file, readSpellingTerms(db))
          return { suggestions, autoApplied: readAutoApplied(file), busy: false }
        }),
        'READ_FAILED',
      ),
      refuse: () => ID_REQUIRED,
    },
    acceptSpellingSuggestions: {
      args: [schemas.spellingPick],
      run: okReply(
        forKeptRecording((db, row, pick) =>
          rewrite(row, async (file) => {
            // The terms are read at the moment of correction, so they may differ from those that
            // the suggestions were shown with.
            const { staging, replaced } = await acceptSpellingSuggestions(file, readSpellingTerms(db), pick)
            return [staging, { replaced }]
          }),
        ),
        'WRITE_FAILED',
      ),
      refuse: () => CHOICE_REQUIRED,
    },
    dismissSpellingSuggestion: {
      args: [schemas.spellingSuggestion],
      run: okReply(
        forKeptRecording((_db, row, { key }) =>
          rewrite(row, (file) => [dismissSpellingSuggestion(file, key), undefined]),
        ),
        'WRITE_FAILED',
      ),
      refuse: () => CHOICE_REQUIRED,
    },
    undoAutoSpellings: {
      args: [schemas.spelledRecording],
      run: okReply(
        forKeptRecording((_db, row) =>
          rewrite(row, (file) => {
            // When nothing was ever applied, the same file comes back and rewrite stores nothing.
            const { staging, restored } = undoAutoSpellings(file)
            return [staging, { restored }]
          }),
        ),
        'WRITE_FAILED',
      ),
      refuse: () => ID_REQUIRED,
    },
  })
}

/** What goes to the cloud is corrected there. */
function forKeptRecording<Request extends { clientStagingId: StagingId }, Reply>(
  work: (db: Db, row: OfflineSyncRow, request: Request) => Promise<Reply>,
) {
  // An opted-out recording that is already uploading is refused as well.
  return forRecording<[Request], Reply | typeof NOT_LOCAL>((db, row, request) =>
    row.cloud_sync_opted_out === 1 && row.state !== 'uploading' ? work(db, row, request) : NOT_LOCAL,
  )
}

/** Null when there is no summary. */
function changeSummary<Outcome extends { lines: { text: string }[] }>(
  db: Db,
  stagingId: StagingId,
  change: (texts: { text: string }[]) => Outcome,
): Outcome | null {
  const summary = getLocalEnrichment(db, stagingId)
  if (!summary) return null
  const before = [summary.oneLinerSummary, summary.summaryMarkdown]
  // An absent text goes in as '' so that the two keep their places, and comes out as null again.
  // With no one-liner and '# Jon', replacing 'Jon' by 'Jo Ann' gives '' and '# Jo Ann', stored as
  // null and '# Jo Ann'.
  const outcome = change(before.map((text) => ({ text: text ?? '' })))
  const [oneLinerSummary = null, summaryMarkdown = null] = outcome.lines.map(({ text }) => text || null)
  if (oneLinerSummary === before[0] && summaryMarkdown === before[1]) return outcome
  // Reached only when a text differs, so a summary without the words keeps its syncedToCloudAt and
  // the lists aren't told.
  saveLocalEnrichment(db, { ...summary, oneLinerSummary, summaryMarkdown, syncedToCloudAt: null })
  // Lists show its first line.
  emitLocalRecordingsChanged()
  return outcome
}
