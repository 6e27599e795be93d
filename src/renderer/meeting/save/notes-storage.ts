/** Where a saved meeting's notes are kept: on this computer, and for a cloud recording in the cloud too. */
import { desktop } from '@renderer/lib/desktop'
import { getTranscriptNotes, saveTranscriptNotes } from '@renderer/lib/transcript/requests'
import { LARGEST_MEETING_BODY_BYTES } from '@shared/cloud/meetings'
import { stripAiMarkers } from '@shared/notes/ai-markers'
import { stripBase64ImagesForLLM } from '@shared/notes/pictures'
import { enhancedNotesSaveKeys } from '@shared/notes/save-keys'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'

/** Half of what the service takes in one request. */
const LARGEST_CLOUD_NOTES_CHARS = LARGEST_MEETING_BODY_BYTES / 2

/** Pictures that would make the service refuse the whole meeting stay in the copy on this computer. */
export function fitNotesForCloud(markdown: string): string {
  return markdown.length > LARGEST_CLOUD_NOTES_CHARS ? stripBase64ImagesForLLM(markdown) : markdown
}

/** Leaves notes that are there already: they may have been edited since. */
export async function keepOwnNotes(key: string, notes: string): Promise<void> {
  if (notes.trim() && !(await desktop.notes.load(key))?.raw_content) await desktop.notes.save(key, notes)
}

export async function readEnhancedNotes(transcriptId: string): Promise<string | null> {
  if (isLocalOnlyTranscriptId(transcriptId)) return (await desktop.notes.load(transcriptId))?.enhanced_content ?? null
  return (await getTranscriptNotes(transcriptId)).notes?.enhancedContent ?? null
}

/** Never touches the person's own notes. */
export async function saveEnhancedNotes(meetingSessionId: string, transcriptId: string, markdown: string) {
  const sectionsJson = JSON.stringify(extractSections(markdown))
  for (const key of enhancedNotesSaveKeys(meetingSessionId, transcriptId)) {
    await desktop.notes.saveEnhanced(key, markdown, sectionsJson)
  }
  if (isLocalOnlyTranscriptId(transcriptId)) return
  await saveTranscriptNotes(transcriptId, { enhancedContent: fitNotesForCloud(markdown) })
}

/** A heading of the third level or below is content. */
export function extractSections(markdown: string): { heading: string; content: string }[] {
  const [, ...pieces] = stripAiMarkers(stripBase64ImagesForLLM(markdown)).split(/^#{1,2}[ \t]+(\S.*)$/m)
  return pieces.flatMap((heading, index) =>
    index % 2 === 0 ? { heading: heading.trim(), content: pieces[index + 1]?.trim() ?? '' } : [],
  )
}
