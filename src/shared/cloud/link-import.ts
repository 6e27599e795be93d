/** `POST /import/url`: the service fetches the media of a link by itself. It replies with a stream of these events. */
export type LinkImportEvent = LinkImportProgress | LinkImportEnd

export interface LinkImportProgress {
  /** `validating`, `downloading`, and whatever follows. */
  stage: string
  percentage?: number
  message?: string
}

export type LinkImportEnd = ({ complete: true } & ImportedLink) | { complete: true; error: string }

/** What the cloud has fetched from a link. Its transcription is not started. */
export interface ImportedLink {
  mediaId: string
  name?: string
}
