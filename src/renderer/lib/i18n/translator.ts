import type { english } from '@renderer/words'
import { ENGLISH_CATALOGUE } from './catalogues'
import { intlLocaleFor, SOURCE_LANGUAGE, type UiLanguage } from './languages'
import { formatMessage, formatNumber, type MessageValues } from './messages/format'
import { formatMoney, type MoneyOptions } from './messages/money'
import { getEffectiveUiLanguage, languageStore } from './runtime'

export type Namespace = keyof typeof english
export type MessageKey<Space extends Namespace> = keyof (typeof english)[Space] & string

export interface Translator<Space extends Namespace> {
  lang: UiLanguage
  locale: string
  t: (key: MessageKey<Space>, values?: MessageValues) => string
  number: (value: number) => string
  money: (cents: number, currency?: string, options?: MoneyOptions) => string
}

/** In English while the language's catalogue is not loaded, and for a message that the catalogue lacks. */
export function createTranslator<Space extends Namespace>(namespace: Space, language: UiLanguage): Translator<Space> {
  const catalogue = languageStore.getState().catalogues[language]
  const lang = catalogue ? language : SOURCE_LANGUAGE
  const locale = intlLocaleFor(lang)

  function messageOf(id: string): string {
    const message = catalogue?.[id]
    return typeof message === 'string' ? message : (ENGLISH_CATALOGUE[id] ?? id)
  }

  return {
    lang,
    locale,
    t: (key, values) => formatMessage(messageOf(`${namespace}.${key}`), values, locale),
    number: (value) => formatNumber(value, locale),
    money: (cents, currency, options) => formatMoney(locale, cents, currency, options),
  }
}

/** For code outside components. It stays in the language of this moment, so do not keep it. */
export function getT<Space extends Namespace>(namespace: Space): Translator<Space> {
  return createTranslator(namespace, getEffectiveUiLanguage())
}
