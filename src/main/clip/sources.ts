import { join } from 'node:path'
import { getCloudAddresses } from '@main/cloud/addresses'
import { downloadFile } from '@main/cloud/download'
import { SaveMediaError } from './error'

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
