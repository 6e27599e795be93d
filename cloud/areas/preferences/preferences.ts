/*
 * Keeps the preferences of each user as one JSON record per subject and lays them over the
 * defaults when read. Reading and changing share `getChoices`, which returns the stored choices
 * alone, so defaults never get written into the record. `summaryWishesOf` builds on the merged
 * result and turns it into the terms of the summary prompt.
 */
import type { Store } from '@cloud/store/store'
import { parseRecord } from '@cloud/store/stored-json'
import type { AiPreferences, NotificationPreferences, UiLanguagePreference } from '@shared/cloud/preferences'
import type { SummaryWishes } from '@shared/summary/prompt'
import { summaryStyleOf } from '@shared/summary/styles'

interface Preferences {
  ai: AiPreferences
  notifications: NotificationPreferences
  uiLanguage: UiLanguagePreference
}

/** Only what a person chose is stored, so a default can change for everybody else. */
const DEFAULTS: Preferences = {
  ai: {},
  notifications: {
    summary_style: 'auto',
    summary_detail: 'standard',
    summary_bold_keywords: false,
    email_notifications_enabled: true,
    email_notifications: true,
    email_ready_content: 'auto',
    email_ready_auto_available: true,
  },
  uiLanguage: { uiLanguage: null },
}

export function getPreferences<Subject extends keyof Preferences>(
  store: Store,
  userId: string,
  subject: Subject,
): Preferences[Subject] {
  // The order matters: choices come last and win, even where the chosen value is null or false.
  // The merge is shallow, so a nested value such as `appearance` comes whole from one side.
  return { ...DEFAULTS[subject], ...getChoices(store, userId, subject) }
}

export function summaryWishesOf(store: Store, userId: string): Required<SummaryWishes> {
  const { summary_style, summary_detail, summary_bold_keywords } = getPreferences(store, userId, 'notifications')
  return {
    style: summaryStyleOf(summary_style),
    isDetailed: summary_detail === 'detailed',
    hasBoldKeywords: summary_bold_keywords,
  }
}

/** Each given field replaces the stored one whole. Returns all preferences of the subject. */
export function changePreferences<Subject extends keyof Preferences>(
  store: Store,
  userId: string,
  subject: Subject,
  changes: Partial<Preferences[Subject]>,
): Preferences[Subject] {
  // Merges with the stored choices, not with the result of `getPreferences`, which would freeze
  // today's defaults for this person. With `{ summary_detail: 'detailed' }` stored, a change of
  // `summary_style` leaves a record of just these two fields.
  const choices = { ...getChoices(store, userId, subject), ...changes }
  // The record is written whole, so any earlier choice left out of the merge above would be lost.
  store.run(
    'INSERT OR REPLACE INTO preferences (user_id, subject, choices_json) VALUES (?, ?, ?)',
    userId,
    subject,
    JSON.stringify(choices),
  )
  return { ...DEFAULTS[subject], ...choices }
}

function getChoices(store: Store, userId: string, subject: keyof Preferences): object {
  const row = store.get<{ choices_json: string }>(
    'SELECT choices_json FROM preferences WHERE user_id = ? AND subject = ?',
    userId,
    subject,
  )
  // Without a row the argument is undefined. The callers spread the result, so an empty record
  // leaves the defaults as they are.
  return parseRecord(row?.choices_json)
}
