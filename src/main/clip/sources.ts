/** The file that a clip or a copy is made from. */
import { join } from 'node:path'
import type { ClipRequest } from '@bridge/namespaces/clip'
import { getCloudAddresses } from '@main/cloud/addresses'
import { downloadFile } from '@main/cloud/download'
import type { Db } from '@main/database/statements'
import type { OwnPath } from '@main/files/own-folders'
import { findReferencedMedia } from '@main/offline/recordings/audio/find-media'
import type { UserId } from '@shared/ids'
import { SaveMediaError } from './error'

type ClipSource = ClipRequest['source']

type LocalClipSource = Exclude<ClipSource, { kind: 'remote' }>

/** Null when the user has no such recording, or its file is not on this computer. */
export function resolveLocalClipSource(db: Db, userId: UserId, { kind, id }: LocalClipSource): OwnPath | null {
  return findReferencedMedia(db, userId, kind === 'staging' ? { stagingId: id } : { transcriptId: id })
}

/** Only from the cloud service: a page must not reach other hosts through the main process. Returns the path. */
export async function downloadRemoteMedia(
  url: string,
  folder: string,
  { signal, onProgress }: { signal: AbortSignal; onProgress(percent: number): void },
): Promise<string> {
  const { apiUrl, webUrl } = getCloudAddresses()
  const address = URL.parse(url, apiUrl)
  if (!address || ![apiUrl, webUrl].some((own) => URL.parse(own)?.origin === address.origin)) {
    throw new SaveMediaError('no_source', 'The recording can only be downloaded from the cloud service.')
  }
  const path = join(folder, 'recording')
  await downloadFile(address.href, path, {
    signal,
    asUser: true,
    onProgress: (received, total) => total > 0 && onProgress(Math.round((100 * received) / total)),
  })
  return path
}
