export { formatMessage, type MessageValues } from '@shared/messages/format'
export { IcuSyntaxError, parseMessage } from '@shared/messages/parse'
export { hasCatalogue } from './catalogues'
export { commonWords } from './common-words'
export type { MessageKey, Words } from './define'
export { useEffectiveUiLanguage, useT, useUiLanguage, useUiLanguageChoice } from './hooks'
export * from './languages'
export { slot, withElementAfter, withNodes } from './messages/slots'
export * from './names'
export {
  getDeviceUiLanguageChoice,
  getEffectiveUiLanguage,
  getUiLanguage,
  initUiLanguage,
  loadUiLanguage,
  preloadUiLanguage,
  previewUiLanguage,
  resolveUiLanguage,
  setUiLanguageChoice,
  subscribeUiLanguage,
  UI_LANGUAGE_SETTING_KEY,
} from './runtime'
export { readSystemLanguage } from './system-language'
export * from './translator'
export { UiDirection } from './UiDirection'
