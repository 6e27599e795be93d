import { constants } from 'node:fs'
import { copyFile, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { userRouter } from '@cloud/areas/account/user-router'
import { addToCollections } from '@cloud/areas/collections/filing'
import { findMediaByIdempotencyKey, setMediaFile } from '@cloud/areas/media/media'
import { getSession, insertSession } from '@cloud/areas/sessions/work-sessions'
import type { Speech } from '@cloud/areas/speech/recognizer'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { transcriptionOptions } from '@cloud/areas/transcription/jobs'
import type { TranscriptionQueue } from '@cloud/areas/transcription/queue'
import { MAX_FILE_BYTES } from '@cloud/areas/uploads/target'
import { readBody, text } from '@cloud/http/input'
import { notFound, Refusal } from '@cloud/http/refusal'
import { sendFile } from '@cloud/http/send-file'
import { webUrlOf } from '@cloud/store/service-values'
import type { Store } from '@cloud/store/store'
import {
  type ImportedStorageFile,
  STORAGE_PROVIDERS,
  type StorageAuthReply,
  type StorageFilesReply,
  type StorageImportRequest,
  type StorageProviderId,
  type StorageStatusReply,
} from '@shared/cloud/storage-providers'
import * as z from 'zod'
import { connectPathOf } from './connect-page'
import { disconnect, listConnected, startConnecting } from './connections'
import { contentTypeOf, type StorageStandIn } from './stand-in'

interface ImportNeeds {
  storage: ObjectStorage
  speech: Pick<Speech, 'nameFor'>
  queue: Pick<TranscriptionQueue, 'add'>
}

export function storageProviderRoutes(standIn: StorageStandIn, needs: ImportNeeds) {
  return userRouter()
    .get('/cloud-storage/status', (c) => {
      // Providers that are not connected are listed too, with `connected` false.
      const connected = listConnected(c.var.store, c.var.user.id)
      const providers = STORAGE_PROVIDERS.map(({ id }) => ({ id, connected: connected.includes(id) }))
      return c.json<StorageStatusReply>({ providers })
    })

    .get('/cloud-storage/auth/:provider', (c) => {
      const { store, user } = c.var
      // The provider is checked while the arguments are built, so an unknown one gets a 404 before
      // any request is stored.
      const token = startConnecting(store, { userId: user.id, provider: knownProvider(c.req.param('provider')) })
      return c.json<StorageAuthReply>({ authUrl: webUrlOf(store) + connectPathOf(token) })
    })

    .post('/cloud-storage/disconnect/:provider', (c) => {
      // Succeeds as well when nothing was connected. Recordings that were imported stay, since
      // they are copies.
      disconnect(c.var.store, c.var.user.id, knownProvider(c.req.param('provider')))
      return c.json({ success: true })
    })

    .get('/cloud-storage/files/:provider', async (c) => {
      const provider = requireConnected(c.var.store, c.var.user.id, c.req.param('provider'))
      return c.json<StorageFilesReply>({ files: await standIn.list(c.var.user.id, provider, c.req.query('folderId')) })
    })

    .get('/cloud-storage/files/:provider/:fileId/content', async (c) => {
      const provider = requireConnected(c.var.store, c.var.user.id, c.req.param('provider'))
      const path = await standIn.pathOf(c.var.user.id, provider, c.req.param('fileId'))
      // When `sendFile` yields nothing, the reply becomes a 404.
      return (await sendFile(c, path, contentTypeOf(path))) ?? Promise.reject(notFound('File'))
    })

    .post('/cloud-storage/import/:provider', async (c) => {
      const { store, user } = c.var
      const provider = requireConnected(store, user.id, c.req.param('provider'))
      const request = await readBody(c, {
        fileId: text(4000, 1),
        importId: text(100, 1),
        projectIds: z.array(text(200, 1)).optional(),
        transcription: z.object({ ...transcriptionOptions, language: text(50).optional() }),
      })
      const path = await standIn.pathOf(user.id, provider, request.fileId)
      return c.json(await importFile(store, needs, user.id, path, request))
    })
}

async function importFile(
  store: Store,
  { storage, speech, queue }: ImportNeeds,
  userId: string,
  path: string,
  { importId, projectIds = [], transcription: { language, ...options } }: StorageImportRequest,
): Promise<ImportedStorageFile> {
  // The prefix keeps these ids apart from the keys of media that arrive in other ways.
  const idempotencyKey = `cloud-storage:${importId}`
  const earlier = findMediaByIdempotencyKey(store, userId, idempotencyKey)
  // A repeat, such as a retry after a lost reply, gets the recording that exists instead of a
  // second copy. One that was deleted since does not count, and the import goes on.
  if (earlier && !earlier.deletedAt) {
    // The session's name comes first because it may differ from that of the file.
    return { mediaId: earlier.id, name: getSession(store, userId, earlier.sessionId)?.name ?? basename(path) }
  }
  // Throws when nothing can write down this language.
  speech.nameFor(language ?? null)
  // All checks come before the copy, so a refused file leaves nothing behind in the storage.
  const stats = await stat(path)
  if (!stats.isFile()) throw notFound('File')
  if (stats.size === 0) throw new Refusal(422, 'EMPTY_FILE', 'This file is empty')
  if (stats.size > MAX_FILE_BYTES) throw new Refusal(422, 'TOO_LARGE', 'This file is larger than 40 GB')
  const key = storage.newKey(path)
  // Where the file system can share blocks between files, the copy is a clone that costs little
  // even for a huge file; elsewhere Node makes a full copy. It is awaited ahead of the
  // transaction, whose callback is synchronous.
  await storage.create(key, (draft) => copyFile(path, draft, constants.COPYFILE_FICLONE))
  // Drops one short ending: "talk.v2.mp3" becomes "talk.v2", while "notes.transcript" stays whole
  // because its ending is longer than five characters.
  const name = basename(path).replace(/\.[^.\s]{1,5}$/, '')
  // One transaction, so that a failure in filing or queueing leaves no session without its file or
  // its job.
  return store.transaction(() => {
    // The duration is not known yet, as nothing has read the sound.
    const { sessionId, mediaId } = insertSession(store, userId, {
      name,
      sourceType: 'cloud',
      durationSec: null,
      mediaStatus: 'queued',
      streamingSessionId: null,
      createdAt: store.timeIn(0),
    })
    // An ending that is not in the table still imports, under the general type for bytes.
    const contentType = contentTypeOf(path) ?? 'application/octet-stream'
    setMediaFile(store, mediaId, { key, contentType, sizeBytes: stats.size, uploadId: null }, idempotencyKey)
    addToCollections(store, userId, sessionId, projectIds)
    // With the recording, so that none waits for a page that was closed.
    queue.add({ mediaId, language: language ?? null, options })
    return { mediaId, name }
  })
}

/**
 * Turns text from the address into a typed id, and is the one place here that answers 404 for an
 * unknown provider.
 */
function knownProvider(id: string): StorageProviderId {
  const provider = STORAGE_PROVIDERS.find((each) => each.id === id)
  if (!provider) throw notFound('Storage')
  return provider.id
}

function requireConnected(store: Store, userId: string, id: string): StorageProviderId {
  const provider = knownProvider(id)
  // Checked after the provider is known to exist: an unknown one gives 404, a known one without a
  // connection 409.
  if (!listConnected(store, userId).includes(provider)) {
    throw new Refusal(409, 'NOT_CONNECTED', 'This storage is not connected')
  }
  return provider
}
