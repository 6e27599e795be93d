/** Fetches the sound of a link, for a person whose own computer could not. */
import { randomUUID } from 'node:crypto'
import { mkdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { userRouter } from '@cloud/areas/account/user-router'
import { addToCollections } from '@cloud/areas/collections/filing'
import { setMediaFile } from '@cloud/areas/media/media'
import { insertSession } from '@cloud/areas/sessions/work-sessions'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { streamEvents } from '@cloud/http/event-stream'
import { readBody, text } from '@cloud/http/input'
import { Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import { downloadPublicLinkSound } from '@node/processes/yt-dlp'
import { renameWithRetry } from '@node/rename-with-retry'
import type { ImportedLink, LinkImportEvent, LinkImportProgress } from '@shared/cloud/link-import'
import type { InstalledModels } from '@shared/cloud/local-service'
import { errorCode, errorMessage } from '@shared/errors'
import { HOUR } from '@shared/time/durations'
import { MAX_FILE_BYTES } from './target'

interface ImporterNeeds {
  store: Store
  storage: ObjectStorage
  workDir: string
  findModels(): Pick<InstalledModels, 'ffmpeg' | 'linkDownloader'>
}

export interface LinkRequest {
  url: string
  projectId?: string
  cookies?: string
  /** Fires when the caller has gone. Nothing is then left of the import. */
  signal: AbortSignal
  onProgress(progress: LinkImportProgress): void
}

/**
 * Resolves once the recording is stored and queued. A `Refusal` carries a message meant for the
 * person.
 */
type ImportLink = (userId: string, request: LinkRequest) => Promise<ImportedLink>

const MAX_DOWNLOAD_MS = 3 * HOUR
/** What the person is told of a download that failed. */
const REFUSALS = ['YTDLP_FAILED', 'PRIVATE_ADDRESS', 'TOO_LARGE', 'TIMEOUT']

/**
 * Other schemes, such as `file:`, are refused here. `save` relies on the link being parseable when
 * it takes the host name as a title.
 */
const url = text(4000, 1).refine((link) => /^https?:\/\//i.test(link) && URL.canParse(link), 'must be a link')

export function linkImportRoutes(importLink: ImportLink) {
  return userRouter().post('/import/url', async (c) => {
    const link = { url, projectId: text(200, 1).optional(), cookies: text(1_000_000).optional() }
    const request = await readBody(c, link)
    // A body that fails its checks is refused before the stream opens. From here on the outcome
    // travels as the last event.
    return streamEvents<LinkImportEvent>(c, async (onProgress, signal) => {
      try {
        return { complete: true, ...(await importLink(c.var.user.id, { ...request, signal, onProgress })) }
      } catch (error) {
        // The status codes of these refusals, 503 or 422, do not reach the caller, only the
        // message does. Other errors are left to `streamEvents`.
        if (error instanceof Refusal) return { complete: true, error: error.message }
        throw error
      }
    })
  })
}

export function createLinkImporter({ store, storage, workDir, findModels }: ImporterNeeds): ImportLink {
  async function download(folder: string, { url, cookies, signal, onProgress }: LinkRequest) {
    const { ffmpeg: ffmpegPath, linkDownloader } = findModels()
    // Below any real percentage, so that 0 is reported too.
    let shown = -1
    // Passes on whole percentages and drops repeats: 50.0 and 50.4 give one event with 50, and
    // 99.9 still counts as 'downloading'.
    const report = (exact: number) => {
      const percentage = Math.floor(exact)
      if (percentage === shown) return
      shown = percentage
      // At the end the sound is taken out, which has no percent.
      onProgress({ stage: percentage < 100 ? 'downloading' : 'saving', percentage })
    }
    try {
      // With a link into the service's own network, the person could otherwise read that.
      return await downloadPublicLinkSound(linkDownloader ?? 'yt-dlp', {
        ...{ url, cookies, folder, ffmpegPath, id: 'link', signal },
        ...{ maxBytes: MAX_FILE_BYTES, timeoutMs: MAX_DOWNLOAD_MS },
        onProgress: ({ percentage }) => report(percentage),
      })
    } catch (error) {
      // The program itself could not be found, which no other link would change, so this is a 503
      // and not the 422 of a failed link.
      if (errorCode(error) === 'ENOENT') {
        throw new Refusal(503, 'NO_LINK_DOWNLOADER', 'The cloud service has no program that downloads links')
      }
      // Only the listed codes have messages fit to show. Anything else, an abort included, goes on
      // unchanged.
      if (!REFUSALS.includes(errorCode(error) ?? '')) throw error
      const tookTooLong = errorCode(error) === 'TIMEOUT'
      throw new Refusal(422, 'LINK_NOT_IMPORTED', tookTooLong ? 'The download took too long' : errorMessage(error))
    }
  }

  async function save(userId: string, filePath: string, { url, projectId, signal }: LinkRequest, title?: string) {
    const name = title ?? new URL(url).hostname
    // Measured first, because the rename below takes the file away from this path.
    const { size: sizeBytes } = await stat(filePath)
    const key = storage.newKey(filePath)
    // The file is moved into storage, not copied, so the work folder no longer holds it
    // afterwards.
    await storage.create(key, (draft) => renameWithRetry(filePath, draft))
    // The caller may have gone during the move. No record points to the file yet, so it is removed
    // here before the abort is thrown. Nothing is awaited between this check and the transaction.
    if (signal.aborted) {
      await storage.remove(key)
      signal.throwIfAborted()
    }
    // Session, file and collection are written together, so a session never stands without its
    // file. The 'queued' status marks it as waiting for transcription.
    return store.transaction((): ImportedLink => {
      const { sessionId, mediaId } = insertSession(store, userId, {
        name,
        sourceType: 'social_media',
        durationSec: null,
        mediaStatus: 'queued',
        streamingSessionId: null,
        createdAt: store.timeIn(0),
      })
      setMediaFile(store, mediaId, { key, contentType: 'audio/mpeg', sizeBytes, uploadId: null })
      addToCollections(store, userId, sessionId, projectId ? [projectId] : [])
      return { mediaId, name }
    })
  }

  return async (userId, request) => {
    request.onProgress({ stage: 'validating' })
    // Each download uses the same id, 'link', so a folder of its own keeps simultaneous imports
    // from mixing their files.
    const folder = join(workDir, `link-${randomUUID()}`)
    await mkdir(folder, { recursive: true })
    try {
      const { filePath, title } = await download(folder, request)
      // The `await` matters: without it the `finally` block would remove the folder while `save`
      // still needs the file.
      return await save(userId, filePath, request, title)
    } finally {
      // Runs after success, refusal and abort alike. Partial downloads go with the folder.
      await rm(folder, { recursive: true, force: true, maxRetries: 5 })
    }
  }
}
