/*
 * Finds the slides whose recognized text holds the words of a query and tells where each hit
 * opens. The texts are folded for comparison, which a cache shared by all searches saves from
 * being repeated, and a matching shot is then traced to its recording in the cloud or on this
 * computer. Shots whose recording cannot be opened are dropped, and shots of the same moment in
 * the same recording are merged. The hits are cut to the limit last, so the total still counts the
 * rest.
 */
import type { SlideHit, SlideHits } from '@bridge/namespaces/screenshot-text'
import { findCachedTranscriptIdByMediaId, getCachedTranscript } from '@main/database/cache/cached-transcripts'
import { searchTitleOf } from '@main/database/cache/transcript-search'
import { getShotText, listReadShots, type ReadShot } from '@main/database/local/screenshot-text'
import type { Db } from '@main/database/statements'
import { getSession } from '@main/database/uploads/recording-sessions'
import { mapInSlices } from '@main/map-in-slices'
import type { UserId } from '@shared/ids'
import { excerptOf, foldForSearch, searchTerms } from '@shared/text/search'
import { SECOND } from '@shared/time/durations'

/**
 * What the shots of one recording share in a search. createdAt is used for the order alone.
 */
interface Recording {
  title: string | null
  createdAt: number
  target: SlideHit['target']
}

const MAX_FOLD_CACHE = 20_000

/**
 * Keyed by shot. An entry holds as long as its updatedAt equals that of the row, so a new reading
 * replaces it.
 */
const foldedTexts = new Map<string, { updatedAt: number; folded: string }>()

/** The slides that hold every word of the query, those of the newest recording first. */
export async function searchScreenshotText(db: Db, userId: UserId, query: string, limit = 5): Promise<SlideHits> {
  const terms = searchTerms(query)
  // Without this, every() on an empty list would be true and each slide would match.
  if (terms.length === 0) return { hits: [], total: 0 }

  // Lives for one search, so a recording with many matching slides is looked up once.
  const recordings = new Map<string, Recording | null>()
  const found = new Map<string, { shot: ReadShot; recording: Recording }>()
  const shots = await mapInSlices(listReadShots(db, userId), (shot) => ({ shot, text: folded(db, userId, shot) }))
  for (const { shot, text } of shots) {
    // Compares parts of words too: "budg" finds "budget".
    if (!terms.every((term) => text.includes(term))) continue
    const recording = recordingOf(db, userId, shot, recordings)
    if (!recording) continue
    // A recording that was sent from this computer is known here and in the cloud, with the same slides.
    const slide = JSON.stringify([recording.target, Math.round(shot.timestamp_ms / SECOND)])
    // The first shot in the list stands for the slide. Shots at 4000 ms and 4300 ms of one
    // recording both round to second 4 and count once.
    if (!found.has(slide)) found.set(slide, { shot, recording })
  }
  // The sort is stable, so slides of one recording keep the order in which they were found.
  const newestFirst = [...found.values()].sort((a, b) => b.recording.createdAt - a.recording.createdAt)
  const hits = newestFirst.slice(0, limit).map(({ shot, recording: { title, target } }) => ({
    shotKey: shot.shot_key,
    screenshotId: shot.transcript_id ? shot.screenshot_id : null,
    atSeconds: shot.timestamp_ms / SECOND,
    title,
    excerpt: excerptOf(getShotText(db, userId, shot.shot_key), terms, folded(db, userId, shot)),
    target,
  }))
  return { hits, total: found.size }
}

function folded(db: Db, userId: UserId, { shot_key: key, updated_at: updatedAt }: ReadShot): string {
  const cached = foldedTexts.get(key)
  if (cached?.updatedAt === updatedAt) return cached.folded
  const folded = foldForSearch(getShotText(db, userId, key))
  // Setting a known key keeps its place in the Map, so the entry dropped below is the one that was
  // first added, not the one least used.
  foldedTexts.set(key, { updatedAt, folded })
  const [oldest] = foldedTexts.keys()
  if (foldedTexts.size > MAX_FOLD_CACHE && oldest) foldedTexts.delete(oldest)
  return folded
}

function recordingOf(
  db: Db,
  userId: UserId,
  { transcript_id: transcriptId, session_id: sessionId }: ReadShot,
  known: Map<string, Recording | null>,
): Recording | null {
  const id = transcriptId ?? sessionId ?? ''
  const seen = known.get(id)
  // Null is a remembered answer, "cannot be opened"; undefined means not looked up yet.
  if (seen !== undefined) return seen
  const recording = transcriptId ? cloudInfo(db, userId, transcriptId) : sessionInfo(db, userId, id)
  known.set(id, recording)
  return recording
}

/** Null when the recording is no longer in the person's list. */
function cloudInfo(db: Db, userId: UserId, transcriptId: string): Recording | null {
  const transcript = getCachedTranscript(db, userId, transcriptId)
  if (!transcript) return null
  const createdAt = Date.parse(String(transcript.createdAt ?? transcript.created_at))
  return {
    title: searchTitleOf(transcript) || null,
    createdAt: Number.isNaN(createdAt) ? 0 : createdAt,
    target: { kind: 'cloud', transcriptId },
  }
}

/** Opens in the cloud once it has arrived there, and until then in the editor. Null when neither can. */
function sessionInfo(db: Db, userId: UserId, sessionId: string): Recording | null {
  const session = getSession(db, userId, sessionId)
  if (!session || session.status === 'discarded') return null
  const mediaIds = [session.audio_media_id, session.video_media_id].filter((id) => id !== null)
  // Audio comes before video, and the first of them with a cached transcript decides.
  const [transcriptId] = mediaIds.flatMap((id) => findCachedTranscriptIdByMediaId(db, userId, id) ?? [])
  if (transcriptId) return cloudInfo(db, userId, transcriptId)
  const isEditable = !session.files_released_at && session.temp_video_path && session.status !== 'recording'
  if (!isEditable) return null
  return { title: session.friendly_name, createdAt: session.created_at, target: { kind: 'session', sessionId } }
}
