/** Storage of other companies, whose files can be brought in once the person has connected it. */
import type { TranscriptionRequest } from './transcription'

export const STORAGE_PROVIDERS = [
  { id: 'google_drive', name: 'Google Drive' },
  { id: 'dropbox', name: 'Dropbox' },
  { id: 'onedrive', name: 'OneDrive' },
] as const

export type StorageProviderId = (typeof STORAGE_PROVIDERS)[number]['id']

/** `GET /cloud-storage/status` */
export interface StorageStatusReply {
  providers: { id: StorageProviderId; connected: boolean }[]
}

/** `GET /cloud-storage/auth/:provider`: where the person agrees, in their browser. */
export interface StorageAuthReply {
  authUrl: string
}

export interface StorageFile {
  id: string
  name: string
  mimeType?: string
  /** In bytes. */
  size?: number
  isFolder: boolean
}

/** `GET /cloud-storage/files/:provider?folderId=…` */
export interface StorageFilesReply {
  files: StorageFile[]
}

/** `POST /cloud-storage/import/:provider` */
export interface StorageImportRequest {
  fileId: string
  /** The same for every try, so that a lost reply makes no second recording. */
  importId: string
  projectIds?: string[]
  transcription: Omit<TranscriptionRequest, 'mediaId' | 'linkedMediaId'>
}

/** A file that the cloud has taken in and is transcribing. */
export interface ImportedStorageFile {
  mediaId: string
  name: string
}
