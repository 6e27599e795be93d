import { desktop } from '@renderer/lib/desktop'
import { DEFAULT_MAIN_STRINGS, MAIN_STRING_KEYS } from '@shared/main-strings'
import { useEffect } from 'react'
import { defineWords } from './define'
import { useT } from './hooks'

const mainProcessWords = defineWords('mainProcess', DEFAULT_MAIN_STRINGS)

/** Sends the texts of tray, menus and system dialogs to the main process. Mounted once, in the main window. */
export function usePublishMainStrings(): void {
  const { t, locale } = useT(mainProcessWords)
  useEffect(() => {
    // Without values each `{name}` stays as it is, for the main process to fill.
    const strings = Object.fromEntries(MAIN_STRING_KEYS.map((key) => [key, t(key)]))
    desktop.mainStrings.publish({ locale, strings })
  }, [t, locale])
}
