/** What the person chooses for an export. */

export const EXPORT_SECTIONS = ['summary', 'actions', 'topics', 'sentiment', 'chapters', 'transcript'] as const

export type ExportSection = (typeof EXPORT_SECTIONS)[number]

/** How often a paragraph of the transcript shows its time: always, once in so many minutes, or never. */
export const TIMESTAMP_INTERVALS = ['paragraph', '1m', '5m', '10m', 'none'] as const

export type TimestampInterval = (typeof TIMESTAMP_INTERVALS)[number]

export const DEFAULT_TIMESTAMP_INTERVAL: TimestampInterval = 'paragraph'

export interface ExportOptions {
  includeSummary?: boolean
  includeActions?: boolean
  includeChapters?: boolean
  includeTopics?: boolean
  includeSentiment?: boolean
  /** The only section that is included unless it is switched off. */
  includeTranscript?: boolean
  timestamps?: TimestampInterval
  order?: readonly ExportSection[]
  title?: string
}

export const OPTION_OF_SECTION = {
  summary: 'includeSummary',
  actions: 'includeActions',
  topics: 'includeTopics',
  sentiment: 'includeSentiment',
  chapters: 'includeChapters',
  transcript: 'includeTranscript',
} as const satisfies Record<ExportSection, keyof ExportOptions>

export function isExportSection(value: unknown): value is ExportSection {
  return EXPORT_SECTIONS.some((section) => section === value)
}

export function isTimestampInterval(value: unknown): value is TimestampInterval {
  return TIMESTAMP_INTERVALS.some((interval) => interval === value)
}

export function included(section: ExportSection, options: ExportOptions): boolean {
  return options[OPTION_OF_SECTION[section]] ?? section === 'transcript'
}

/** The included sections in their order. One that the order leaves out comes last. */
export function includedSections(options: ExportOptions): ExportSection[] {
  return [...new Set([...(options.order ?? []), ...EXPORT_SECTIONS])].filter((section) => included(section, options))
}

export function optionsForSections(isOn: (section: ExportSection) => boolean): ExportOptions {
  return Object.fromEntries(EXPORT_SECTIONS.map((section) => [OPTION_OF_SECTION[section], isOn(section)]))
}
