/*
 * Stores people's own templates and joins them with the built-in ones, which have no rows. Fields
 * pass through valuesOf on their way into the table and through templateOf on their way out, where
 * the sections turn from JSON text into a list again. Each statement carries the user's id, so
 * other people's rows are neither read nor changed.
 */
import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import { storedListOf } from '@cloud/store/stored-json'
import type { MeetingTemplate, TemplateFields } from '@shared/cloud/templates'
import * as z from 'zod'
import { builtInTemplates, type TemplateText } from './built-in'

/**
 * The sections are still JSON text here. The flags and the usage count have no column, and
 * templateOf adds them.
 */
type TemplateRow = Omit<TemplateFields, 'sections_json'> & { id: string; user_id: string; sections_json: string }

/**
 * Shared by reading, inserting and RETURNING. The VALUES of the insert follow this order, so a new
 * column has to be added there at the same place.
 */
const COLUMNS = 'id, user_id, name, emoji, category, meeting_context, sections_json'
const parseSections = storedListOf(z.object({ heading: z.string(), description: z.string() }))

/** The user's own, the newest first, and then those that come with the service, in the language of `t`. */
export function listTemplates(store: Store, userId: string, t: TemplateText): MeetingTemplate[] {
  const own = store.all<TemplateRow>(
    `SELECT ${COLUMNS} FROM meeting_templates WHERE user_id = ? ORDER BY rowid DESC`,
    userId,
  )
  return [...own.map(templateOf), ...builtInTemplates(t)]
}

/**
 * Searches the joined list, so a built-in template is found by its id too, which cloning needs.
 */
export function findTemplate(store: Store, userId: string, id: string, t: TemplateText): MeetingTemplate | undefined {
  return listTemplates(store, userId, t).find((template) => template.id === id)
}

export function insertTemplate(store: Store, userId: string, fields: TemplateFields): MeetingTemplate {
  const row = store.one<TemplateRow>(
    `INSERT INTO meeting_templates (${COLUMNS}, created_at)
     VALUES (:id, :userId, :name, :emoji, :category, :meeting_context, :sections_json, now())
     RETURNING ${COLUMNS}`,
    { ...valuesOf(fields), id: randomUUID(), userId },
  )
  return templateOf(row)
}

/** Returns undefined when the user has no such template of their own. */
export function updateTemplate(store: Store, userId: string, id: string, fields: TemplateFields) {
  // The user is part of the condition, so somebody else's template yields no row, just like an id
  // that does not exist.
  const row = store.get<TemplateRow>(
    `UPDATE meeting_templates
     SET name = :name, emoji = :emoji, category = :category, meeting_context = :meeting_context,
         sections_json = :sections_json
     WHERE id = :id AND user_id = :userId
     RETURNING ${COLUMNS}`,
    { ...valuesOf(fields), id, userId },
  )
  return row && templateOf(row)
}

/**
 * Names each field it takes, because a clone passes a whole template, with an id and flags that
 * must not be stored. An empty emoji becomes null.
 */
function valuesOf({ name, emoji, category, meeting_context, sections_json }: TemplateFields) {
  return { name, emoji: emoji || null, category, meeting_context, sections_json: JSON.stringify(sections_json) }
}

function templateOf(row: TemplateRow): MeetingTemplate {
  const sections_json = parseSections(row.sections_json)
  // The parsed sections must come after the row, whose text they replace.
  return { ...row, sections_json, is_builtin: false, is_public: false, usage_count: 0 }
}
