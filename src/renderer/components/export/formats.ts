/*
 * Holds the fixed facts about export formats, sections and time intervals that the export sheet
 * shows. The tables pair each value with an icon or a key into `exportSheetWords`, so the wording
 * itself stays in one place and can be translated. The functions below them answer which choices
 * make sense for a format, and `showsTimes` builds on `hasSections`.
 */
import type { SheetFormat } from '@renderer/lib/export/preferences'
import type { MessageKey } from '@renderer/lib/i18n'
import type { ExportSection, TimestampInterval } from '@shared/export/options'
import {
  Captions,
  Clock,
  FileCode,
  FileText,
  Hash,
  ListChecks,
  type LucideIcon,
  Mail,
  MessageSquareText,
  Presentation,
  Smile,
  Sparkles,
  Text,
  Type,
} from 'lucide-react'
import type { exportSheetWords } from './words'

type Key = MessageKey<typeof exportSheetWords>

/**
 * `Record` over the whole union makes the type check fail when a format is added without an entry
 * here.
 */
export const FORMAT_META: Record<SheetFormat, { icon: LucideIcon; name: Key; about: Key }> = {
  pdf: { icon: FileText, name: 'exportShortPdf', about: 'exportAboutPdf' },
  docx: { icon: Type, name: 'exportShortDocx', about: 'exportAboutDocx' },
  txt: { icon: Text, name: 'exportShortTxt', about: 'exportAboutTxt' },
  md: { icon: FileCode, name: 'exportShortMd', about: 'exportAboutMd' },
  srt: { icon: Captions, name: 'exportShortSrt', about: 'exportAboutSrt' },
  pptx: { icon: Presentation, name: 'exportShortPptx', about: 'exportAboutPptx' },
  email: { icon: Mail, name: 'exportFormatEmail', about: 'exportAboutEmail' },
}

export const SECTION_CONFIG: Record<ExportSection, { icon: LucideIcon; label: Key }> = {
  summary: { icon: Sparkles, label: 'exportSectionSummary' },
  actions: { icon: ListChecks, label: 'exportSectionActions' },
  topics: { icon: Hash, label: 'exportSectionTopics' },
  sentiment: { icon: Smile, label: 'exportSectionSentiment' },
  chapters: { icon: Clock, label: 'exportSectionChapters' },
  transcript: { icon: MessageSquareText, label: 'exportSectionTranscript' },
}

export const INTERVAL_LABELS: Record<TimestampInterval, Key> = {
  paragraph: 'exportTimesParagraph',
  '1m': 'exportTimes1m',
  '5m': 'exportTimes5m',
  '10m': 'exportTimes10m',
  none: 'exportTimesNone',
}

/** The formats that are made of the sections the person ticks. */
export function hasSections(format: SheetFormat): boolean {
  return format !== 'srt' && format !== 'email'
}

/** Slides are a recap: they leave out what was said, and the mood. */
export function canHold(format: SheetFormat, section: ExportSection): boolean {
  // Limits slides and nothing else: `canHold('srt', 'summary')` is true although subtitles have no
  // sections. Ask `hasSections` first.
  return format !== 'pptx' || (section !== 'transcript' && section !== 'sentiment')
}

export function showsTimes(format: SheetFormat): boolean {
  // Slides have sections but cannot hold the transcript, so there is nothing in them to put times
  // on.
  return hasSections(format) && format !== 'pptx'
}
