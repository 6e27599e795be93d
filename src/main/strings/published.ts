/** The main window's page publishes the texts; they are kept so that the next start has them before any page. */
import { mainStrings } from '@bridge/namespaces/main-strings'
import { getSetting, setSetting } from '@main/database/settings'
import { createLogger } from '@main/log'
import { serve } from '@main/serve'
import { getMainWindow } from '@main/window/main-window'
import { isRecord, parseJson } from '@shared/json'
import { MAIN_STRING_KEYS, type MainStrings } from '@shared/main-strings'
import { type PublishedStrings, setMainStrings } from './table'

const log = createLogger('MainStrings')

const MAIN_STRINGS_SETTING_KEY = 'main_strings'
const MAX_STRING_LENGTH = 500
const LOCALE = /^[a-z]{2,3}(-[a-z\d]{2,8})*$/i

export function restoreMainStrings(): void {
  const published = parsePublished(parseJson(getSetting(MAIN_STRINGS_SETTING_KEY)))
  if (published) setMainStrings(published)
}

export function serveMainStrings(): void {
  serve(mainStrings, {
    publish: (caller, payload) => {
      const published = caller === getMainWindow()?.page ? parsePublished(payload) : null
      if (!published) return
      setMainStrings(published)
      try {
        setSetting(MAIN_STRINGS_SETTING_KEY, JSON.stringify(published))
      } catch (error) {
        log.warn('could not keep the strings for the next boot:', error)
      }
    },
  })
}

function parsePublished(payload: unknown): PublishedStrings | null {
  if (!isRecord(payload) || !isRecord(payload.strings)) return null
  const strings: Partial<MainStrings> = {}
  for (const key of MAIN_STRING_KEYS) {
    const value = payload.strings[key]
    const text = typeof value === 'string' ? value.trim() : ''
    if (text && text.length <= MAX_STRING_LENGTH) strings[key] = text
  }
  const { locale } = payload
  return { locale: typeof locale === 'string' && LOCALE.test(locale) ? locale : 'en', strings }
}
