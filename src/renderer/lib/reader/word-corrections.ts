import { desktop } from '@renderer/lib/desktop'
import { OccurrenceGoneError, type Replacement, replaceInTranscript } from '@renderer/lib/transcript/corrections'
import { errorCode } from '@shared/errors'
import { saveChange } from './moved'
import type { OpenRecording } from './open-recording'

interface Correction {
  find: string
  replace: string
  addToDictionary?: boolean
  /** Counts the matches of the transcript from 0, and names the only one to replace. */
  occurrence?: number
  /** Corrects the summary too. */
  summary?: boolean
}

/** Replaces words where the recording's text is. Only the cloud learns terms from it. */
export async function correctWords(
  recording: Pick<OpenRecording, 'id' | 'onlyHere'>,
  { addToDictionary, ...correction }: Correction,
): Promise<Replacement> {
  const { find, replace, ...options } = correction
  try {
    return await saveChange<Replacement>(
      recording,
      async (clientStagingId) => {
        const reply = await desktop.offline.queue.replaceText({ clientStagingId, ...correction })
        return reply.ok ? { ...reply, glossary: null } : reply
      },
      (id) => replaceInTranscript(id, find, replace, addToDictionary, options),
    )
  } catch (error) {
    throw errorCode(error) === 'OCCURRENCE_GONE' ? new OccurrenceGoneError() : error
  }
}
