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
import { replaceInLines, type TextCorrection } from '@shared/recordings/replace-words'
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
  const isBusy = (row: OfflineSyncRow) => row.state === 'enriching' || busy.reasonFor(row.client_staging_id) !== null

  /** `correct` returns the new transcript, and what to reply. */
  async function rewrite<Reply>(
    row: OfflineSyncRow,
    correct: (file: StagingTranscript) => Promise<[StagingTranscript, Reply]> | [StagingTranscript, Reply],
  ) {
    if (isBusy(row)) return RECORDING_BUSY
    const { client_staging_id: id, staging_json_path: path } = row
    return busy.whileClaimed(id, 'spelling', async () => {
      let reply: Reply | undefined
      await changeStagingFile(path, id, async (file) => {
        const [corrected, outcome] = await correct(file)
        reply = outcome
        if (corrected === file) return null
        // Otherwise the whole text would still have the old words.
        return corrected.segments === file.segments ? corrected : { ...corrected, text: undefined }
      })
      return reply as Reply
    })
  }

  return serve(spelling, {
    replaceText: {
      args: [schemas.textCorrection],
      run: okReply(
        forRecording(async (db, row, correction) => {
          const corrected = await rewrite(row, (file) => {
            const { lines, replacements } = replaceInLines(file.segments, correction)
            return [replacements > 0 ? { ...file, segments: lines } : file, { replacements }]
          })
          if (!('replacements' in corrected)) return corrected
          if (correction.occurrence !== undefined && corrected.replacements === 0) return OCCURRENCE_GONE
          const summaryReplacements = correction.summary ? replaceInSummary(db, row.client_staging_id, correction) : 0
          return { ...corrected, summaryReplacements }
        }),
        'WRITE_FAILED',
      ),
      refuse: () => CORRECTION_REQUIRED,
    },
    spellingSuggestions: {
      args: [schemas.spelledRecording],
      run: okReply(
        forKeptRecording(async (db, row) => {
          if (isBusy(row)) return { suggestions: [], autoApplied: [], busy: true }
          const file = await readStagingFile(row.staging_json_path, row.client_staging_id)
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
  return forRecording<[Request], Reply | typeof NOT_LOCAL>((db, row, request) =>
    row.cloud_sync_opted_out === 1 && row.state !== 'uploading' ? work(db, row, request) : NOT_LOCAL,
  )
}

function replaceInSummary(db: Db, stagingId: StagingId, correction: TextCorrection): number {
  const summary = getLocalEnrichment(db, stagingId)
  if (!summary) return 0
  const texts = [summary.oneLinerSummary, summary.summaryMarkdown].map((text) => ({ text: text ?? '' }))
  const { lines, replacements } = replaceInLines(texts, { find: correction.find, replace: correction.replace })
  if (replacements === 0) return 0
  const [oneLinerSummary, summaryMarkdown] = lines.map(({ text }) => text || null)
  saveLocalEnrichment(db, { ...summary, oneLinerSummary, summaryMarkdown, syncedToCloudAt: null })
  // Lists show its first line.
  emitLocalRecordingsChanged()
  return replacements
}
