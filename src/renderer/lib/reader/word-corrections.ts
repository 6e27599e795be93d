/*
 * Replaces words in a recording's transcript, and in its summary when asked, and prepares the
 * button that takes the replacement back. For each change, saveChange is handed two ways of doing
 * it, one through the desktop's offline queue and one through the cloud. Both replacements pass
 * through withUndo, so the caller gets the same result from either. The undo request holds times
 * in milliseconds, and they become seconds again only for the queue.
 */
import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { refreshEverywhere } from '@renderer/lib/library/refresh-everywhere'
import { type NotifyOptions, notify } from '@renderer/lib/notify'
import { queryKeys } from '@renderer/lib/query-keys'
import {
  OccurrenceGoneError,
  type Replacement,
  replaceInTranscript,
  restoreInTranscript,
} from '@renderer/lib/transcript/corrections'
import type { ReplaceTextRequest, RestoreTextRequest } from '@shared/cloud/corrections'
import { errorCode } from '@shared/errors'
import type { ReplacedLine } from '@shared/recordings/replace-words'
import { SECOND, toMilliseconds } from '@shared/time/durations'
import { presentIdOf, saveChange } from './moved'
import type { OpenRecording } from './open-recording'
import { correctionWords } from './words'

type CorrectedRecording = Pick<OpenRecording, 'id' | 'onlyHere'>

interface Correction extends Pick<ReplaceTextRequest, 'find' | 'replace' | 'occurrence' | 'matches'> {
  addToDictionary?: boolean
  /** Corrects the summary too. */
  summary?: boolean
}

export interface CorrectedWords extends Replacement {
  /** For the message that tells of it. */
  undo: NotifyOptions['action']
}

/** Replaces words where the recording's text is. Only the cloud learns terms from it. */
export async function correctWords(
  recording: CorrectedRecording,
  { addToDictionary, ...correction }: Correction,
): Promise<CorrectedWords> {
  const { find, replace, ...options } = correction
  const withUndo = (made: Replacement): CorrectedWords => {
    const { replacements, summaryReplacements, replaced } = made
    // Without the replaced lines there is nothing to restore from. One replacement in the summary
    // and none in the transcript, 0 + 1, still gets a button.
    const isUndoable = replaced !== null && replacements + summaryReplacements > 0
    return { ...made, undo: isUndoable ? undoButton(recording, { find, replace, ...replaced }) : undefined }
  }
  try {
    return await saveChange<CorrectedWords>(
      recording,
      async (clientStagingId) => {
        // `addToDictionary` was split off in the parameters, so the queue's request never carries
        // it.
        const reply = await desktop.offline.queue.replaceText({ clientStagingId, ...correction })
        if (!reply.ok) return reply
        // A word that starts at 1.5 seconds is kept as 1500, the unit that the undo expects
        // whichever way the change was made.
        const replaced = { ...reply.replaced, lines: withTimes(reply.replaced.lines, toMilliseconds) }
        return { ok: true, ...withUndo({ ...reply, replaced, glossary: null }) }
      },
      async (id) => withUndo(await replaceInTranscript(id, find, replace, addToDictionary, options)),
    )
  } catch (error) {
    // An error with this code becomes the class that callers can test for; others pass unchanged.
    throw errorCode(error) === 'OCCURRENCE_GONE' ? new OccurrenceGoneError() : error
  }
}

/** This computer counts in seconds, the cloud in milliseconds. */
function withTimes(lines: ReplacedLine[], convert: (time: number) => number): ReplacedLine[] {
  // Makes copies, as the undo needs the request's own times intact for the cloud. A line without
  // words stays without them.
  return lines.map((line) => ({
    ...line,
    words: line.words?.map((word) => ({ ...word, start: convert(word.start), end: convert(word.end) })),
  }))
}

/** The times in `request` are those of the cloud. */
function undoButton(recording: CorrectedRecording, request: RestoreTextRequest): NotifyOptions['action'] {
  const { t } = getT(correctionWords)
  async function undo() {
    const lines = withTimes(request.lines, (time) => time / SECOND)
    const { summary } = request
    try {
      const { restored } = await saveChange<{ restored: number }>(
        recording,
        (clientStagingId) => desktop.offline.queue.restoreText({ clientStagingId, lines, summary }),
        async (id) => ({ restored: await restoreInTranscript(id, request) }),
      )
      // Nothing was thrown here, yet no line was restored, so the person has to be told.
      if (restored === 0) notify('error', t('readerLinesChanged'))
    } catch (error) {
      console.warn('[find-replace] not undone:', error)
      notify('error', t('v2FixFailed'))
    }
    // Runs after a failed undo too, so that views read the text as it now is.
    refreshEverywhere([queryKeys.transcript(presentIdOf(recording.id)), queryKeys.transcripts])
  }
  return { label: t('readerUndo'), onClick: () => void undo() }
}
