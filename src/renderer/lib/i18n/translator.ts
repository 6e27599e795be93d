import { formatMessage, formatNumber, type MessageValues } from '@shared/messages/format'
import { findMessage } from './catalogues'
import type { MessageKey, Words } from './define'
import { intlLocaleFor, SOURCE_LANGUAGE, type UiLanguage } from './languages'
import { formatMoney, type MoneyOptions } from './messages/money'
import { getEffectiveUiLanguage, languageStore } from './runtime'

export interface Translator<Area extends Words> {
  lang: UiLanguage
  locale: string
  t: (key: MessageKey<Area>, values?: MessageValues) => string
  /** The message as it is written, for another process to format. */
  source: (key: MessageKey<Area>) => string
  number: (value: number) => string
  money: (cents: number, currency?: string, options?: MoneyOptions) => string
}

/** In English while the language's catalogue is not loaded, and for a message that the catalogue lacks. */
export function createTranslator<Area extends Words>(words: Area, language: UiLanguage): Translator<Area> {
  const catalogue = languageStore.getState().catalogues[language]
  const lang = catalogue ? language : SOURCE_LANGUAGE
  const locale = intlLocaleFor(lang)

  function lookUp(key: string) {
    const id = `${words.namespace}.${key}`
    const english = words.messages[key] ?? id
    return { english, translated: catalogue && findMessage(catalogue, id) }
  }

  function source(key: string): string {
    const { english, translated } = lookUp(key)
    return translated ?? english
  }

  function t(key: string, values?: MessageValues): string {
    const { english, translated } = lookUp(key)
    // An English message has English plural cases, whatever the language around it.
    return formatMessage(translated ?? english, values, locale, translated === undefined ? SOURCE_LANGUAGE : locale)
  }

  return {
    lang,
    locale,
    t,
    source,
    number: (value) => formatNumber(value, locale),
    money: (cents, currency, options) => formatMoney(locale, cents, currency, options),
  }
}

/** For code outside components. It stays in the language of this moment, so do not keep it. */
export function getT<Area extends Words>(words: Area): Translator<Area> {
  return createTranslator(words, getEffectiveUiLanguage())
}
