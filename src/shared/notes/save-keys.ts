import { isLocalOnlyTranscriptId } from '../recordings/ids'

/** The reader finds the notes of a meeting kept on this computer under its transcript id, so an edit goes to both. */
export function enhancedNotesSaveKeys(
  meetingSessionId: string | null | undefined,
  transcriptId: string | null | undefined,
): string[] {
  const keys = [meetingSessionId, isLocalOnlyTranscriptId(transcriptId) ? transcriptId : null]
  return [...new Set(keys.flatMap((key) => key || []))]
}
