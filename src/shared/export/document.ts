/** An export before it takes a format: Text, Markdown, Word and PDF are all written from this. */

import type { Direction } from '../messages/locale'
import { stripAiMarkers } from '../notes/ai-markers'
import { parseActionItems } from '../summary/action-items'
import { sectionNameOf } from '../summary/parse'
import { withoutTasks } from '../summary/shown/split-summary'
import { directionOfText } from '../text/direction'
import { printable, printableLine } from '../text/printable'
import { clockText } from '../time/clock'
import { type ExportChapter, type TranscriptContentForExport, topicLabelsOf } from './content'
import { factsOf } from './facts'
import { type ExportOptions, type ExportSection, includedSections } from './options'
import { extractActionItems } from './recap-lines'
import { type TimedTurn, timedTurns, turns } from './turns'
import { ENGLISH, type Wording } from './wording'

export type DocumentSection = { heading: string } & ({ markdown: string } | { turns: TimedTurn[] })

export interface ExportDocument {
  title: string
  /** The date and the length. May be empty. */
  facts: string
  language: string
  /** Of most of the text. */
  direction: Direction
  sections: DocumentSection[]
  /** False while nobody knows who speaks: then a document needs no "Speaker ?" over each paragraph. */
  namesSpeakers: boolean
  /** Stands on every page. */
  footer: string
}

const HEADING_KEYS = {
  summary: 'exportSectionSummary',
  actions: 'exportSectionActions',
  topics: 'exportSectionTopics',
  sentiment: 'exportSectionSentiment',
  chapters: 'exportSectionChapters',
  transcript: 'exportSectionTranscript',
} as const satisfies Record<ExportSection, keyof Wording['words']>

export function buildLocalExportDocument(
  stored: TranscriptContentForExport,
  options: ExportOptions = {},
): ExportDocument {
  const included = includedSections(options)
  const content = included.includes('actions') ? withActionsOnce(stored) : stored
  const { locale, words } = content.wording ?? ENGLISH
  const title = printableLine(options.title || content.title)
  const sections = included.flatMap((section): DocumentSection[] => {
    const heading = words[HEADING_KEYS[section]]
    if (section === 'transcript') return [{ heading, turns: timedTurns(content, options.timestamps) }]
    const markdown = markdownOf(section, content)
    return markdown ? [{ heading, markdown }] : []
  })
  return {
    title,
    facts: factsOf(content).join(' · '),
    language: content.language || locale,
    direction: directionOfText(content.segments[0]?.text || content.fullText || content.summary || title) ?? 'ltr',
    sections,
    namesSpeakers: content.segments.some(({ speaker }) => speaker?.trim()),
    footer: title,
  }
}

/** The summary of a meeting may hold the tasks too. */
function withActionsOnce(content: TranscriptContentForExport): TranscriptContentForExport {
  const listed = parseActionItems(content.actions ?? '').map(({ action }) => action)
  return { ...content, summary: withoutTasks(stripAiMarkers(content.summary ?? ''), listed) }
}

/** Whether an export of this section would have anything to say. */
export function hasSection(section: ExportSection, content: TranscriptContentForExport): boolean {
  if (section === 'transcript') return turns(content).length > 0
  return markdownOf(section, content) !== ''
}

function markdownOf(section: Exclude<ExportSection, 'transcript'>, content: TranscriptContentForExport): string {
  return withoutPictures(printable(writeSection(section, content))).trim()
}

/** A picture becomes a link. Opening the file would load it, and tell its address whatever a model wrote into that. */
function withoutPictures(markdown: string): string {
  return markdown.replace(/!(?=\[)|<img\b[^>]*>/gi, '')
}

function writeSection(section: Exclude<ExportSection, 'transcript'>, content: TranscriptContentForExport): string {
  switch (section) {
    case 'summary':
      return withoutOwnHeading(content.summary)
    case 'sentiment':
      return withoutOwnHeading(content.sentiment)
    case 'actions':
      return listOf(extractActionItems(content.actions))
    case 'topics':
      return topicLabelsOf(content).join(' · ')
    case 'chapters':
      return listOf((content.chapters ?? []).map(describeChapter))
  }
}

/** A model begins each section with a heading, which would stand right below ours. */
function withoutOwnHeading(markdown: string | null | undefined): string {
  const text = stripAiMarkers(markdown ?? '').trim()
  const [line = '', heading = ''] = /^#+[ \t]*(.*)/.exec(text) ?? []
  return sectionNameOf(heading) ? text.slice(line.length).trim() : text
}

function describeChapter({ start, title, gist }: ExportChapter): string {
  return `**${clockText(start)}** ${title}${gist ? `\n  ${printableLine(gist)}` : ''}`
}

function listOf(items: string[]): string {
  return items.map((item) => `- ${item}`).join('\n')
}
