/** Where a saved meeting's notes are kept: on this computer, and for a cloud recording in the cloud too. */
import type { LocalFallbackSummary } from '@bridge/namespaces/transcript'
import { LocalItemInCloudRequestError } from '@renderer/lib/cloud/may-leave'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { localStore } from '@renderer/lib/local-store'
import { withLock } from '@renderer/lib/locks'
import { withPictures } from '@renderer/lib/note-pictures'
import { findInAccount } from '@renderer/lib/reader/moved'
import { getTranscriptNotes, saveNotesWithClaims, saveTranscriptNotes } from '@renderer/lib/transcript/requests'
import { isRecord } from '@shared/json'
import { stripAiMarkers } from '@shared/notes/ai-markers'
import { notesMarkdownOf } from '@shared/notes/from-html'
import { mergeNotes } from '@shared/notes/merge'
import { hasStoredPictures, leaveOutPictures, stripBase64ImagesForLLM } from '@shared/notes/pictures'
import { enhancedNotesSaveKeys } from '@shared/notes/save-keys'
import { copiesOf } from '@shared/recordings/copies'
import { UNSENT_NOTES_KEYS } from './unsent-notes'

const { enhanced: unsentKeyOf, own: unsentOwnKeyOf, ownBase: ownBaseKeyOf, ownSent: ownSentKeyOf } = UNSENT_NOTES_KEYS

/** For a recording that is in the cloud. The pictures that its notes had while it was only here stay here. */
async function notesForCloud(transcriptId: string, markdown: string): Promise<string> {
  if (!markdown.includes('data:image') && !hasStoredPictures(markdown)) return markdown
  const here = await desktop.transcript.getLocalFallbackSummary(transcriptId)
  if (!here) return markdown
  const copies = here.originalContent + here.enhancedContent
  // One that was cut and pasted is in the text itself.
  const whole = markdown.includes('data:image') ? await withPictures(copies) : copies
  return leaveOutPictures(markdown, whole)
}

/** Leaves notes that are there already: they may have been edited since. */
export async function keepOwnNotes(key: string, notes: string): Promise<void> {
  if (notes.trim() && !(await desktop.notes.load(key))?.raw_content) await desktop.notes.save(key, notes)
}

export async function readEnhancedNotes(transcriptId: string): Promise<string | null> {
  if (copiesOf({ id: transcriptId }).onlyHere) return (await desktop.notes.load(transcriptId))?.enhanced_content ?? null
  return (await getTranscriptNotes(transcriptId)).notes?.enhancedContent ?? null
}

/** What the person typed, edited after the meeting. With `before`, what another computer has added since is kept. */
export async function saveOwnNotes(transcriptId: string, markdown: string, before?: string): Promise<void> {
  const { inAccount } = copiesOf({ id: transcriptId })
  const storing = Promise.all([
    // At once: a page that is closing waits for nothing, and the next one sends what is stored here.
    desktop.notes.save(transcriptId, markdown),
    inAccount && markOwnUnsent(transcriptId, before),
  ])
  if (!inAccount) {
    await storing
    return saveInCloudToo(transcriptId, (cloudId) => saveOwnNotes(cloudId, markdown))
  }
  // In line before this one is stored: a later save may be stored sooner, and the last text sent is the one that stays.
  const sending = whileSendingOwn(transcriptId, async () => {
    await storing
    // An earlier save that has ended meanwhile took the mark away, and has sent only its own text.
    await markOwnUnsent(transcriptId, before)
    await sendOwnNotes(transcriptId, markdown)
  })
  await Promise.all([storing, sending])
}

async function markOwnUnsent(transcriptId: string, before?: string): Promise<void> {
  if (localStore.read(unsentOwnKeyOf(transcriptId)) !== null) return
  localStore.write(unsentOwnKeyOf(transcriptId), transcriptId)
  if (before === undefined) return
  localStore.write(ownBaseKeyOf(transcriptId), await notesForCloud(transcriptId, before))
}

/** One at a time: a text of this computer that arrives meanwhile would be taken for another's. */
function whileSendingOwn<Result>(transcriptId: string, send: () => Promise<Result>): Promise<Result> {
  return withLock(`own-notes:${transcriptId}`, send)
}

/** The recording may have gone to the cloud since the caller learned its id, and took the notes along as they were. */
async function saveInCloudToo(localId: string, save: (cloudId: string) => Promise<void>): Promise<void> {
  const transcriptId = await findInAccount(localId)
  if (!transcriptId) return
  await save(transcriptId).catch((error: unknown) => {
    // It was made private there. The notes are stored here.
    if (!(error instanceof LocalItemInCloudRequestError)) throw error
  })
}

interface EnhancedNotesInfo {
  /** The AI texts that the person has edited. */
  claimedIds?: string[]
  /** What they were written with. Left out, it stays as it is stored. */
  templateId?: string | null
  /** A model has written them from the words as they are now. */
  isRewritten?: boolean
}

/** Never touches the person's own notes. */
export async function saveEnhancedNotes(
  meetingSessionId: string,
  transcriptId: string,
  markdown: string,
  info: EnhancedNotesInfo = {},
): Promise<void> {
  const { inAccount } = copiesOf({ id: transcriptId })
  if (inAccount) localStore.write(unsentKeyOf(transcriptId), meetingSessionId)
  await storeEnhancedHere(meetingSessionId, transcriptId, markdown, info.templateId)
  if (inAccount) await sendEnhancedNotes(transcriptId, markdown, info)
  else await saveInCloudToo(transcriptId, (cloudId) => saveEnhancedNotes(cloudId, cloudId, markdown, info))
}

async function storeEnhancedHere(
  meetingSessionId: string,
  transcriptId: string,
  markdown: string,
  templateId?: string | null,
): Promise<void> {
  const sectionsJson = JSON.stringify(extractSections(markdown))
  for (const key of enhancedNotesSaveKeys(meetingSessionId, transcriptId)) {
    await desktop.notes.saveEnhanced(key, markdown, sectionsJson, templateId)
  }
}

const notKept = logFailure('[Meeting] what was typed during a save is not stored yet:')

/** For what is typed while a save waits for the cloud: should the page close, the next one sends it. Never rejects. */
export async function keepTypedOwnNotes(transcriptId: string, markdown: string): Promise<void> {
  await desktop.notes.save(transcriptId, markdown).catch(notKept)
}

/** The same for enhanced notes. */
export async function keepTypedEnhancedNotes(
  meetingSessionId: string,
  transcriptId: string,
  markdown: string,
): Promise<void> {
  await storeEnhancedHere(meetingSessionId, transcriptId, markdown).catch(notKept)
}

/**
 * Edits that a reload or a failed request kept from the cloud are sent now. Returns them, sent or not. Only notes that
 * now have lines of another computer too are to be read from the cloud.
 */
export async function resendNotes(transcriptId: string): Promise<{ own: string | null; enhanced: string | null }> {
  const enhancedKey = localStore.read(unsentKeyOf(transcriptId))
  const stored = enhancedKey ? (await desktop.notes.load(enhancedKey))?.enhanced_content : null
  const enhanced = stored ? await withPictures(stored) : (stored ?? null)
  const stillUnsent = logFailure('[Meeting] edited notes are still not sent:')
  const own = await whileSendingOwn(transcriptId, async () => {
    const key = localStore.read(unsentOwnKeyOf(transcriptId))
    const typed = key ? ((await desktop.notes.load(key))?.raw_content ?? null) : null
    const sent = typed === null ? null : await sendOwnNotes(transcriptId, typed).catch(stillUnsent)
    return sent?.isMerged ? null : typed
  })
  if (enhanced !== null) await sendEnhancedNotes(transcriptId, enhanced).catch(stillUnsent)
  return { own, enhanced }
}

/** What was edited here while the recording was on its way to the cloud. A failure is kept for `resendNotes`. */
export async function sendLateNotes(
  transcriptId: string,
  { originalContent, enhancedContent }: LocalFallbackSummary,
): Promise<void> {
  const stillUnsent = logFailure('[Meeting] notes edited on the way to the cloud are not sent yet:')
  if (originalContent.trim()) await saveOwnNotes(transcriptId, originalContent).catch(stillUnsent)
  if (enhancedContent.trim()) await saveEnhancedNotes(transcriptId, transcriptId, enhancedContent).catch(stillUnsent)
}

async function sendOwnNotes(transcriptId: string, markdown: string): Promise<{ isMerged: boolean }> {
  const mine = await notesForCloud(transcriptId, markdown)
  const before = localStore.read(ownBaseKeyOf(transcriptId))
  const stored = before === null ? undefined : (await getTranscriptNotes(transcriptId)).notes?.contentMarkdown
  const theirs = stored && notesMarkdownOf(stored)
  const last = localStore.readJson(ownSentKeyOf(transcriptId))
  const base = isRecord(last) && last.sent === theirs && typeof last.mine === 'string' ? last.mine : before
  const contentMarkdown = base === null || theirs === undefined ? mine : mergeNotes({ base, mine, theirs })
  localStore.writeJson(ownSentKeyOf(transcriptId), { sent: contentMarkdown, mine })
  await saveTranscriptNotes(transcriptId, { contentMarkdown })
  for (const keyOf of [unsentOwnKeyOf, ownBaseKeyOf, ownSentKeyOf]) localStore.remove(keyOf(transcriptId))
  return { isMerged: contentMarkdown !== mine }
}

async function sendEnhancedNotes(
  transcriptId: string,
  markdown: string,
  { claimedIds, ...info }: EnhancedNotesInfo = {},
): Promise<void> {
  const enhancedContent = await notesForCloud(transcriptId, markdown)
  if (claimedIds) await saveNotesWithClaims(transcriptId, { enhancedContent, claimedRangeIds: claimedIds })
  else await saveTranscriptNotes(transcriptId, { ...info, enhancedContent })
  localStore.remove(unsentKeyOf(transcriptId))
}

/** A heading of the third level or below is content. */
function extractSections(markdown: string): { heading: string; content: string }[] {
  const [, ...pieces] = stripAiMarkers(stripBase64ImagesForLLM(markdown)).split(/^#{1,2}[ \t]+(\S.*)$/m)
  return pieces.flatMap((heading, index) =>
    index % 2 === 0 ? { heading: heading.trim(), content: pieces[index + 1]?.trim() ?? '' } : [],
  )
}
