import type { ReplacedText } from '../recordings/replace-words'

/** `POST /transcripts/:id/text/replace` */
export interface ReplaceTextRequest {
  find: string
  replace: string
  addToDictionary: boolean
  /** Counts the matches of the transcript from 0, and names the only one to replace. */
  occurrence?: number
  /** How many matches the page shows. With another number, nothing is replaced. */
  matches?: number
  summary?: true
}

export interface ReplaceTextReply {
  success: true
  transcriptId: string
  replacements: number
  summaryReplacements: number
  glossary: GlossaryOutcome | null
  /** For a request that undoes it. */
  replaced: ReplacedText
}

/** `POST /transcripts/:id/text/restore`, with the words of the correction that it undoes. */
export interface RestoreTextRequest extends ReplacedText, Pick<ReplaceTextRequest, 'find' | 'replace'> {}

export interface RestoreTextReply {
  success: true
  /** How many lines have their earlier words again. */
  restored: number
}

/** What a correction means for the account's dictionary. */
export interface GlossaryOutcome {
  action: 'suggested' | 'added'
  term: string
  /** In how many transcripts it was made. */
  corrections: number
}
