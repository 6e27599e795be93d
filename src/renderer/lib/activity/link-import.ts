import { create } from 'zustand'

/** The link that is being downloaded or uploaded. Its owner, the Transcribe page's link panel, keeps it up to date. */
export interface LinkImportWork {
  name: string
  stage: string
  /** Missing while the end is not known. */
  percent?: number
  cancel(): void
}

export const useLinkImportWork = create<{ work: LinkImportWork | null }>(() => ({ work: null }))
