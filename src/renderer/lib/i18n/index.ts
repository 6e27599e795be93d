export type { MessageValues } from '@shared/messages/format'
export { hasCatalogue } from './catalogues'
export { commonWords } from './common-words'
export type { MessageKey } from './define'
export { useEffectiveUiLanguage, useT, useUiLanguage, useUiLanguageChoice } from './hooks'
export * from './languages'
export { slot, withElementAfter, withNodes } from './messages/slots'
export * from './names'
export {
  getEffectiveUiLanguage,
  getUiLanguage,
  initUiLanguage,
  loadUiLanguage,
  previewUiLanguage,
} from './runtime'
export { readSystemLanguage } from './system-language'
export * from './translator'
export { UiDirection } from './UiDirection'
