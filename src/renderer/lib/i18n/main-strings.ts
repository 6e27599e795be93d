import { desktop } from '@renderer/lib/desktop'
import { COUNTED_MAIN_STRING_KEYS, DEFAULT_MAIN_STRINGS, MAIN_STRING_KEYS } from '@shared/main-strings'
import { useEffect } from 'react'
import { defineWords } from './define'
import { useT } from './hooks'

export const mainProcessWords = defineWords('mainProcess', DEFAULT_MAIN_STRINGS)

/** Sends the texts of tray, menus and system dialogs to the main process. Mounted once, in the main window. */
export function usePublishMainStrings(): void {
  const { t, source, locale } = useT(mainProcessWords)
  useEffect(() => {
    // Without values each `{name}` stays as it is, for the main process to fill.
    const strings = Object.fromEntries(MAIN_STRING_KEYS.map((key) => [key, t(key)]))
    for (const key of COUNTED_MAIN_STRING_KEYS) strings[key] = source(key)
    desktop.mainStrings.publish({ locale, strings })
  }, [t, source, locale])
}
