import { languageName, useT } from '@renderer/lib/i18n'
import type { LocalModelOption } from './option'
import { modelWords } from './words'

const ENGLISH_NAMES = new Intl.DisplayNames('en', { type: 'language' })

export function useOptionName(): (option: LocalModelOption) => string {
  const { t } = useT(modelWords)
  return ({ kind, variant, language }) => {
    if (kind === 'diarization') return t('v2SettingsLocalSpeakers')
    if (kind === 'llm') return t('v2SettingsLocalLlmName', { variant })
    const name = language && languageName(language, ENGLISH_NAMES.of(language) ?? language)
    if (kind === 'streaming-asr') return t('v2LocalStreamingName', { language: name ?? '' })
    return t('v2SettingsLocalEngineName', { variant: name ?? variant })
  }
}
