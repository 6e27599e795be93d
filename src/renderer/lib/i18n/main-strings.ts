import { desktop } from '@renderer/lib/desktop'
import { MAIN_STRING_KEYS } from '@shared/main-strings'
import { useEffect } from 'react'
import { useT } from './hooks'

/** Hands the words of tray, menus and system dialogs to the main process. Mounted once, in the main window. */
export function usePublishMainStrings(): void {
  const { t, locale } = useT('mainProcess')
  useEffect(() => {
    // Without values each `{name}` stays as it is, for the main process to fill.
    const strings = Object.fromEntries(MAIN_STRING_KEYS.map((key) => [key, t(key)]))
    desktop.mainStrings.publish({ locale, strings })
  }, [t, locale])
}
