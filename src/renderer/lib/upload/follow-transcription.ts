import { inOwnLanguage } from '@renderer/lib/errors'
import { statusOf } from '@renderer/lib/errors/friendly'
import { getT } from '@renderer/lib/i18n'
import { isJobShown } from '@renderer/lib/local-mode/shown-jobs'
import { localStore } from '@renderer/lib/local-store'
import { withLock } from '@renderer/lib/locks'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { isRecord } from '@shared/json'
import { delay } from '@shared/time/delay'
import { SECOND } from '@shared/time/durations'
import { isFinalRefusal } from '@shared/upload/retry'
import { getMedia, getTranscriptionStatus } from './requests'
import { uploadWords } from './words'

const POLL_MS = 5 * SECOND
/** Between two requests of this page: hundreds of files at once would hold up everything else. */
const REQUEST_GAP_MS = SECOND / 2
let nextRequestAt = 0

const storageKey = () => namespacedCacheKey('transcriptions', 'followed')

/**
 * Reads the library again now, and once the words are written: the cloud announces neither. When it could not write
 * them, resolves with a sentence that says so, which is also in a toast unless a page on screen follows this media.
 * Never rejects.
 */
export async function followTranscription(mediaId: string, name: string): Promise<string | null> {
  localStore.writeJson(storageKey(), { ...readFollowed(), [mediaId]: name })
  refreshLibrary()
  // Another window may follow it for minutes, and somebody else be signed in after that.
  const userId = getCurrentUserId()
  return withLock(`transcription:${mediaId}`, () => followToItsEnd(mediaId, name, userId))
}

/** Takes up those whose page was reloaded or closed, so that a failure is not missed. */
export function resumeFollowing(): void {
  const userId = getCurrentUserId()
  for (const [mediaId, name] of Object.entries(readFollowed())) {
    void withLock(`transcription:${mediaId}`, async () => {
      // Another window may have told its end.
      if (mediaId in readFollowed()) await followToItsEnd(mediaId, String(name), userId)
    })
  }
}

async function followToItsEnd(mediaId: string, name: string, userId: string | null): Promise<string | null> {
  let status = 'queued'
  while (status === 'queued' || status === 'processing') {
    await delay(POLL_MS)
    await waitForGap()
    if (getCurrentUserId() !== userId) return null
    status = await readStatus(mediaId, userId)
  }
  const { [mediaId]: _, ...others } = readFollowed()
  localStore.writeJson(storageKey(), others)
  refreshLibrary()
  if (status !== 'failed' && status !== 'full') return null
  const { t } = getT(uploadWords)
  const failure = status === 'full' ? inOwnLanguage(FAILURE_SENTENCES.cloudStorageFull) : t('uploadErrorNoWords')
  if (!isJobShown(mediaId)) notify('error', t('uploadNotTranscribed', { name }), { body: failure })
  return failure
}

/** The names of what the cloud is transcribing for this person, by the id of its media. */
function readFollowed(): Record<string, unknown> {
  const stored = localStore.readJson(storageKey())
  return isRecord(stored) ? stored : {}
}

function waitForGap(): Promise<void> {
  const now = performance.now()
  const at = Math.max(now, nextRequestAt)
  nextRequestAt = at + REQUEST_GAP_MS
  return delay(at - now)
}

/** `full` when it failed for want of room on the service's disk. */
async function readStatus(mediaId: string, userId: string | null): Promise<string> {
  try {
    const { status } = await getTranscriptionStatus(mediaId, { userId })
    return status === 'failed' && (await isServiceFull(mediaId, userId)) ? 'full' : status
  } catch (error) {
    return isAnswer(error) ? 'unknown' : 'queued'
  }
}

async function isServiceFull(mediaId: string, userId: string | null): Promise<boolean> {
  try {
    return (await getMedia(mediaId, { userId })).error_text === FAILURE_SENTENCES.cloudStorageFull
  } catch (error) {
    if (isAnswer(error)) return false
    throw error
  }
}

/** Without a network, which a sign-in needs to be renewed, it is asked again. */
function isAnswer(error: unknown): boolean {
  return isFinalRefusal(error) && statusOf(error) !== 401
}

function refreshLibrary(): void {
  for (const queryKey of [queryKeys.transcripts, queryKeys.sessions, queryKeys.collections, queryKeys.userStats]) {
    void queryClient.invalidateQueries({ queryKey })
  }
}
