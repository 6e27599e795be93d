/** The person's storage at other companies, such as Dropbox. The cloud service holds the connections. */
import { type CloudRequestInit, fetchWithAuth, readJson, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import { desktop } from '@renderer/lib/desktop'
import { queryClient } from '@renderer/lib/query-client'
import type {
  ImportedStorageFile,
  StorageAuthReply,
  StorageFile,
  StorageFilesReply,
  StorageImportRequest,
  StorageProviderId,
  StorageStatusReply,
} from '@shared/cloud/storage-providers'
import { AppError } from '@shared/errors'
import { isNonEmptyText } from '@shared/json'
import { useQuery } from '@tanstack/react-query'

/**
 * Reading the status and disconnecting share this entry, so both must use the same key.
 */
const STATUS_KEY = ['cloud-storage', 'status']

/** Read again whenever the window gets the focus: the person agrees in the browser. */
export function useStorageStatus() {
  return useQuery({
    queryKey: STATUS_KEY,
    // Only the list of providers is cached, without the reply around it. `disconnectStorage` edits
    // the entry in that shape, so the two must change together.
    queryFn: async () => (await readJsonWithLimit<StorageStatusReply>(apiPath`/cloud-storage/status`)).providers,
    staleTime: 0,
    refetchOnWindowFocus: 'always',
  })
}

/**
 * Each folder of each provider has an entry of its own, and so has a null folder. A folder seen
 * before shows its cached files at once while they are read again.
 */
export function useStorageFiles(provider: StorageProviderId, folderId: string | null) {
  return useQuery({
    queryKey: ['cloud-storage', 'files', provider, folderId],
    queryFn: () => listStorageFiles(provider, folderId),
    staleTime: 0,
  })
}

/** Opens the page on which the person agrees. Rejects with `NO_AUTH_URL` when the service names none. */
export async function startStorageConnect(provider: StorageProviderId): Promise<void> {
  const path = withQuery(apiPath`/cloud-storage/auth/${provider}`, { source: 'desktop' })
  // The type is partial because the address may be missing from the reply; the check below runs
  // before anything is opened.
  const { authUrl } = await readJsonWithLimit<Partial<StorageAuthReply>>(path)
  if (!isNonEmptyText(authUrl)) throw new AppError('NO_AUTH_URL', 'The service named no page for the connection')
  // A failure can arrive as a value here, so it is turned into an error with a code of its own.
  // Success does not tell whether the person agreed: `useStorageStatus` learns that when the
  // window gets the focus again.
  const opened = await desktop.auth.openOAuth(authUrl)
  if (!opened.success) throw new AppError('NOT_OPENED', 'The browser could not be opened')
}

/**
 * The service is asked first. If it fails, this rejects before the cache is touched, and the
 * provider still shows as connected.
 */
export async function disconnectStorage(provider: StorageProviderId): Promise<void> {
  await sendJson('POST', apiPath`/cloud-storage/disconnect/${provider}`)
  // Shows the change without another read. When the status has not been read yet, the updater
  // returns undefined and React Query leaves the cache as it is.
  queryClient.setQueryData<StorageStatusReply['providers']>(STATUS_KEY, (providers) =>
    providers?.map((each) => (each.id === provider ? { ...each, connected: false } : each)),
  )
}

async function listStorageFiles(provider: StorageProviderId, folderId: string | null): Promise<StorageFile[]> {
  const path = withQuery(apiPath`/cloud-storage/files/${provider}`, { folderId })
  return (await readJsonWithLimit<StorageFilesReply>(path)).files
}

/** Has the cloud take the file in and transcribe it. */
export async function importStorageFile(
  provider: StorageProviderId,
  request: StorageImportRequest,
  options: CloudRequestInit,
): Promise<ImportedStorageFile> {
  // The method and the body come after the spread, so the options can add to the request but not
  // replace either.
  const init = { ...options, method: 'POST', body: JSON.stringify(request) }
  return readJson(await fetchWithAuth(apiPath`/cloud-storage/import/${provider}`, init))
}

/**
 * Resolves with the response itself and not its content, so the caller decides how to read the
 * body.
 */
export function downloadStorageFile(
  provider: StorageProviderId,
  fileId: string,
  options: CloudRequestInit,
): Promise<Response> {
  return fetchWithAuth(apiPath`/cloud-storage/files/${provider}/${fileId}/content`, options)
}
