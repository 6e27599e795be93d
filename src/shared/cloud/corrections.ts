/** `POST /transcripts/:id/text/replace` */
export interface ReplaceTextRequest {
  find: string
  replace: string
  addToDictionary: boolean
  /** Counts the matches of the transcript from 0, and names the only one to replace. */
  occurrence?: number
  summary?: true
}

export interface ReplaceTextReply {
  success: true
  transcriptId: string
  replacements: number
  summaryReplacements: number
  glossary: GlossaryOutcome | null
}

/** What a correction means for the account's dictionary. */
export interface GlossaryOutcome {
  action: 'suggested' | 'added'
  term: string
  /** In how many transcripts it was made. */
  corrections: number
}
