import { Direction } from 'radix-ui'
import type { ReactNode } from 'react'
import { useEffectiveUiLanguage } from './hooks'
import { directionOf } from './languages'

/** Tells menus, selects and tabs which way the language runs, so that their arrow keys and alignment mirror. */
export function UiDirection({ children }: { children: ReactNode }) {
  return <Direction.Provider dir={directionOf(useEffectiveUiLanguage())}>{children}</Direction.Provider>
}
