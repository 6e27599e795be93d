/** What the person chose for the last export. It is kept on this computer, for all recordings. */
import { localStore } from '@renderer/lib/local-store'
import {
  DEFAULT_TIMESTAMP_INTERVAL,
  EXPORT_SECTIONS,
  type ExportOptions,
  type ExportSection,
  isExportSection,
  isTimestampInterval,
  optionsForSections,
  type TimestampInterval,
} from '@shared/export/options'
import { isRecord } from '@shared/json'

/**
 * Not the same set as `ExportFormat`: 'email' is in here, 'vtt' and 'json' are not. Code that
 * hands a choice on as an export format has to deal with 'email' first.
 */
export const SHEET_FORMATS = ['pdf', 'docx', 'txt', 'md', 'srt', 'pptx', 'email'] as const

export type SheetFormat = (typeof SHEET_FORMATS)[number]

export interface ExportPreferences {
  format: SheetFormat
  order: readonly ExportSection[]
  enabled: Record<ExportSection, boolean>
  timestamps: TimestampInterval
}

/**
 * Under another key the stored choices are no longer found, and each setting starts from its
 * default.
 */
const STORAGE_KEY = 'quorvel_export_preferences'
const DEFAULT_ENABLED = {
  summary: true,
  actions: true,
  topics: false,
  sentiment: false,
  chapters: false,
  transcript: true,
}

/** A value that is damaged, or of another version, gives way to its default. */
export function readPrefs(): ExportPreferences {
  const stored = localStore.readJson(STORAGE_KEY)
  const { format, order, enabled, timestamps } = isRecord(stored) ? stored : {}
  const choices = isRecord(enabled) ? enabled : {}
  return {
    format: SHEET_FORMATS.find((known) => known === format) ?? 'pdf',
    order: isWholeOrder(order) ? order : EXPORT_SECTIONS,
    enabled: Object.fromEntries(
      EXPORT_SECTIONS.map((section) => {
        // Each section is judged by itself: one that is absent or not a boolean takes its default,
        // and the other choices stay.
        const choice = choices[section]
        return [section, typeof choice === 'boolean' ? choice : DEFAULT_ENABLED[section]]
      }),
    ) as ExportPreferences['enabled'],
    timestamps: isTimestampInterval(timestamps) ? timestamps : DEFAULT_TIMESTAMP_INTERVAL,
  }
}

export function writePrefs(preferences: ExportPreferences): void {
  localStore.writeJson(STORAGE_KEY, preferences)
}

export function toExportOptions(
  { order, enabled, timestamps }: ExportPreferences,
  hasContent: (section: ExportSection) => boolean,
): ExportOptions {
  // `order` still names the sections that are switched off or empty; leaving them out is up to the
  // flags.
  return { ...optionsForSections((section) => enabled[section] && hasContent(section)), order, timestamps }
}

/** Puts one section right before another one. */
export function moveSection(
  order: readonly ExportSection[],
  moved: ExportSection,
  before: ExportSection,
): readonly ExportSection[] {
  // Without this, `before` would be missing from `others`, and the index of -1 would put the
  // section next to last.
  if (moved === before) return order
  const others = order.filter((section) => section !== moved)
  // The index is taken after the removal. With summary, actions, topics, moving summary before
  // topics finds topics at 1 and gives actions, summary, topics.
  return others.toSpliced(others.indexOf(before), 0, moved)
}

/**
 * Known names, the full length and no duplicate together mean that each section occurs exactly
 * once.
 */
function isWholeOrder(order: unknown): order is ExportSection[] {
  return (
    Array.isArray(order) &&
    order.every(isExportSection) &&
    order.length === EXPORT_SECTIONS.length &&
    new Set(order).size === order.length
  )
}
