import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { Select, SelectContent, SelectGroup, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import {
  commonWords,
  hasCatalogue,
  isUiLanguage,
  nativeLanguageName,
  pickerOrder,
  pickUiLanguage,
  readSystemLanguage,
  shortNativeLanguageName,
  UI_LANGUAGES,
  type UiLanguage,
  type UiLanguageChoice,
  useT,
  useUiLanguage,
  useUiLanguageChoice,
} from '@renderer/lib/i18n'
import { chooseUiLanguage } from '@renderer/lib/preferences/ui-language'
import { useRef, useState } from 'react'
import { SettingsCard } from '../SettingsCard'
import { notifyNotSaved } from '../save-setting'
import { settingsWords } from '../words'

export function AppLanguageCard() {
  const { t } = useT(settingsWords)
  const common = useT(commonWords)
  const language = useUiLanguage()
  const choice = useUiLanguageChoice()
  const [isLocalOnly, setLocalOnly] = useState(false)
  const latestChoice = useRef(choice)

  async function choose(next: UiLanguageChoice) {
    latestChoice.current = next
    try {
      const outcome = await chooseUiLanguage(next)
      if (latestChoice.current === next) setLocalOnly(outcome === 'local-only')
    } catch (error) {
      console.error('[Settings] the language was not stored:', error)
      notifyNotSaved()
    }
  }
  const [retry, isRetrying] = useBusyAction(() => choose(choice))

  return (
    <SettingsCard
      title={t('appLanguage')}
      note={t('appLanguageNote')}
      control={<AppLanguageSelect choice={choice} onChoose={choose} />}
    >
      {!hasCatalogue(language) && <NotificationBanner intent="info" title={t('notTranslated')} />}
      {isLocalOnly && (
        <NotificationBanner
          intent="warning"
          title={t('languageLocalOnly')}
          action={{ label: common.t('tryAgain'), onClick: retry, loading: isRetrying }}
        />
      )}
    </SettingsCard>
  )
}

function AppLanguageSelect({
  choice,
  onChoose,
}: {
  choice: UiLanguageChoice
  onChoose: (choice: UiLanguageChoice) => void
}) {
  const { t } = useT(settingsWords)
  const languages = pickerOrder(UI_LANGUAGES)
  const untranslated = languages.filter((code) => !hasCatalogue(code))
  const systemLanguage = pickUiLanguage({ system: readSystemLanguage() }).language

  return (
    <Select value={choice} onValueChange={(value) => onChoose(isUiLanguage(value) ? value : 'auto')}>
      <SelectTrigger aria-label={t('appLanguage')} className="w-auto min-w-62 max-w-full" />
      <SelectContent align="end">
        <SelectItem value="auto">
          {t('followSystemLanguage', { language: shortNativeLanguageName(systemLanguage) })}
        </SelectItem>
        {languages.filter(hasCatalogue).map(toItem)}
        {untranslated.length > 0 && (
          <SelectGroup label={t('notTranslatedGroup')}>{untranslated.map(toItem)}</SelectGroup>
        )}
      </SelectContent>
    </Select>
  )
}

function toItem(code: UiLanguage) {
  return (
    <SelectItem key={code} value={code}>
      <bdi lang={code}>{nativeLanguageName(code)}</bdi>
    </SelectItem>
  )
}
