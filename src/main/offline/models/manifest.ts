/*
 * Fetches the catalogue of offline models from the cloud and keeps a copy of it on disk.
 * fetchManifest walks from the newest file name to the oldest, and fetchOne downloads one name and
 * checks the text against the schema, so a caller gets a valid catalogue or an error.
 * storeManifest and readStoredManifest handle the copy at a path that the caller gives; a failed
 * write is logged and a failed read counts as no text.
 */
import { readFile } from 'node:fs/promises'
import { DownloadError, downloadText } from '@main/cloud/download'
import { writeWholeFile } from '@main/files/whole-file'
import { createLogger } from '@node/log'
import { MODEL_MANIFEST_NAME, MODELS_PATH } from '@shared/cloud/downloads'
import { AppError, errorMessage } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { fillMainString } from '@shared/main-strings'
import { type OfflineModelManifest, offlineModelManifestSchema } from '@shared/models/catalogue'
import { parseJsonAs } from '@shared/schemas'

const OLDER_NAMES = ['manifest-v5.json', 'manifest-v4.json', 'manifest-v3.json', 'manifest-v2.json', 'manifest.json']

const log = createLogger('manifest')

/** Reads the newest catalogue file that `folder`, an address, has. Rejects with the failure of the last one. */
export async function fetchManifest({
  folder = MODELS_PATH,
  signal,
}: {
  folder?: string
  signal?: AbortSignal
} = {}): Promise<OfflineModelManifest> {
  // The name to try in this pass, while `next` is the one to try after it. The last older name is
  // therefore fetched after the loop, where its error reaches the caller.
  let name = MODEL_MANIFEST_NAME
  for (const next of OLDER_NAMES) {
    try {
      return await fetchOne(`${folder}/${name}`, signal)
    } catch (error) {
      // An aborted signal ends the search, because the older names would be asked with the same
      // signal.
      if (signal?.aborted) throw error
      log.warn(`${name} not read, falling back to ${next}:`, errorMessage(error))
      name = next
    }
  }
  return fetchOne(`${folder}/${name}`, signal)
}

/** Pages name and sort the installed models by the catalogue, so they need it without a network too. */
export async function storeManifest(path: string, manifest: OfflineModelManifest): Promise<void> {
  await writeWholeFile(path, JSON.stringify(manifest)).catch((error: unknown) => log.warn('not stored:', error))
}

export async function readStoredManifest(path: string): Promise<OfflineModelManifest | null> {
  return parseJsonAs(offlineModelManifestSchema, await readFile(path, 'utf8').catch(() => null))
}

async function fetchOne(address: string, signal?: AbortSignal): Promise<OfflineModelManifest> {
  const text = await downloadText(address, { signal }).catch((error: unknown) => {
    // Only an HTTP status becomes the message about an unreadable list; other errors pass through
    // unchanged.
    if (!(error instanceof DownloadError) || error.code !== 'http_error') throw error
    throw unreadable(`manifest fetch failed: ${error.status}`)
  })
  const manifest = parseJsonAs(offlineModelManifestSchema, text)
  if (!manifest) throw unreadable('it is damaged')
  return manifest
}

function unreadable(reason: string): AppError {
  return new AppError('bad_manifest', fillMainString(FAILURE_SENTENCES.modelListUnreadable, { reason }))
}
