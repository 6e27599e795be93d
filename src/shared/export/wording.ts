/** Our own words in an exported document. Pages publish them in the person's language. */
export const DOCUMENT_WORDS = {
  exportSectionSummary: 'Summary',
  exportSectionActions: 'Action items',
  exportSectionTopics: 'Topics',
  exportSectionSentiment: 'Sentiment',
  exportSectionChapters: 'Chapters',
  exportSectionTranscript: 'Transcript',
  txDetailSpeakerLabel: 'Speaker {label}',
}

export interface Wording {
  locale: string
  words: typeof DOCUMENT_WORDS
}

export const ENGLISH: Wording = { locale: 'en', words: DOCUMENT_WORDS }
