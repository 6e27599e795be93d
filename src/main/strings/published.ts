import { mainStrings } from '@bridge/namespaces/main-strings'
import * as schemas from '@bridge/schemas/main-strings'
import { getSetting, setSetting } from '@main/database/settings'
import { serve } from '@main/serve'
import { getMainWindow } from '@main/window/main-window'
import { createLogger } from '@node/log'
import { parseJsonAs } from '@shared/schemas'
import { setMainStrings } from '.'

const log = createLogger('MainStrings')

const MAIN_STRINGS_SETTING_KEY = 'main_strings'

export function startStrings(): void {
  serveMainStrings()
  restoreMainStrings()
}

export function restoreMainStrings(): void {
  const published = parseJsonAs(schemas.published, getSetting(MAIN_STRINGS_SETTING_KEY))
  if (published) setMainStrings(published)
}

export function serveMainStrings(): void {
  serve(mainStrings, {
    publish: {
      args: [schemas.published],
      run: (caller, published) => {
        if (caller !== getMainWindow()?.page) return
        setMainStrings(published)
        try {
          setSetting(MAIN_STRINGS_SETTING_KEY, JSON.stringify(published))
        } catch (error) {
          log.warn('could not keep the strings for the next boot:', error)
        }
      },
    },
  })
}
