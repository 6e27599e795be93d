import { useEffect, useMemo, useSyncExternalStore } from 'react'
import type { Words } from './define'
import type { UiLanguage, UiLanguageChoice } from './languages'
import { getEffectiveUiLanguage, getUiLanguage, initUiLanguage, languageStore, subscribeUiLanguage } from './runtime'
import { createTranslator, type Translator } from './translator'

export function useT<Area extends Words>(words: Area): Translator<Area> {
  const language = useEffectiveUiLanguage()
  return useMemo(() => createTranslator(words, language), [words, language])
}

export function useUiLanguage(): UiLanguage {
  return useLanguage(getUiLanguage)
}

export function useEffectiveUiLanguage(): UiLanguage {
  return useLanguage(getEffectiveUiLanguage)
}

/** What a language picker shows as chosen. */
export function useUiLanguageChoice(): UiLanguageChoice {
  return languageStore(({ account, device }) => account ?? device)
}

function useLanguage(read: () => UiLanguage): UiLanguage {
  useEffect(() => void initUiLanguage(), [])
  return useSyncExternalStore(subscribeUiLanguage, read)
}
