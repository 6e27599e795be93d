import { resetAllHelpDismissals } from '@renderer/components/help/dismissals'
import { Button } from '@renderer/components/ui/Button'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { Select, SelectContent, SelectGroup, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { writeLocalCopy } from '@renderer/lib/ai/summary-style'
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
import {
  getNotificationPreferences,
  NOTIFICATION_PREFERENCES_KEY,
  updateNotificationPreferences,
} from '@renderer/lib/preferences/requests'
import { chooseUiLanguage } from '@renderer/lib/preferences/ui-language'
import { type NotificationPreferences, SUMMARY_DETAILS } from '@shared/cloud/preferences'
import { SUMMARY_STYLES } from '@shared/summary/styles'
import { useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { DesktopSegments, DesktopSelect, DesktopToggle, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { SettingsCards } from '../SettingsCards'
import { notifyNotSaved } from '../save-setting'
import { settingsWords } from '../words'
import { writeField } from '../write-field'
import { AccountCard } from './AccountCard'
import { StartupCard } from './StartupCard'

export function GeneralSection() {
  return (
    <SettingsCards
      cards={{
        language: <AppLanguageCard />,
        startup: <StartupCard />,
        summaryDetail: <SummaryDetailCard />,
        helpHints: <HelpHintsCard />,
        account: <AccountCard />,
      }}
    />
  )
}

function AppLanguageCard() {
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

/** The account's defaults for summaries. */
function SummaryDetailCard() {
  const { t } = useT(settingsWords)
  const common = useT(commonWords)
  const { data, isError, refetch } = useQuery({
    queryKey: NOTIFICATION_PREFERENCES_KEY,
    queryFn: getNotificationPreferences,
  })
  if (!data && isError) {
    const retry = <Button onClick={() => refetch()}>{common.t('tryAgain')}</Button>
    return <SettingsCard title={t('summaryTitle')} note={t('summaryUnavailable')} control={retry} />
  }
  return (
    <SettingsCard title={t('summaryTitle')} note={t('summaryNote')}>
      {data ? <Choices preferences={data} /> : <Skeleton className="h-37" />}
    </SettingsCard>
  )
}

function Choices({ preferences }: { preferences: NotificationPreferences }) {
  const { t } = useT(settingsWords)
  const [hasFailed, setHasFailed] = useState(false)

  async function save<Field extends keyof NotificationPreferences>(
    field: Field,
    value: NotificationPreferences[Field],
  ) {
    setHasFailed(false)
    try {
      const saved = await writeField<NotificationPreferences, Field>(
        NOTIFICATION_PREFERENCES_KEY,
        field,
        value,
        updateNotificationPreferences,
      )
      if (field === 'summary_style') await writeLocalCopy(saved.summary_style)
    } catch (error) {
      console.warn('[SummaryDetailCard] not saved:', field, error)
      setHasFailed(true)
    }
  }

  return (
    <>
      <SettingsRows>
        <DesktopSelect
          id="summary-style"
          label={t('summaryStyle')}
          value={SUMMARY_STYLES.find((style) => style === preferences.summary_style) ?? 'auto'}
          options={SUMMARY_STYLES.map((style) => ({ value: style, label: t('summaryStyleName', { style }) }))}
          onChange={(style) => save('summary_style', style)}
        />
        <DesktopSegments
          id="summary-detail"
          label={t('summaryDetail')}
          value={preferences.summary_detail === 'detailed' ? 'detailed' : 'standard'}
          options={SUMMARY_DETAILS.map((detail) => ({ value: detail, label: t('summaryDetailName', { detail }) }))}
          onChange={(detail) => save('summary_detail', detail)}
        />
        <DesktopToggle
          id="summary-bold"
          label={t('summaryBold')}
          checked={preferences.summary_bold_keywords === true}
          onChange={(isBold) => save('summary_bold_keywords', isBold)}
        />
      </SettingsRows>
      {hasFailed && (
        <NotificationBanner intent="error" title={t('v2SettingsSaveFailed')} body={t('notSavedOnAccount')} />
      )}
    </>
  )
}

function HelpHintsCard() {
  const { t } = useT(settingsWords)
  const [isReset, setReset] = useState(false)

  function reset() {
    resetAllHelpDismissals()
    setReset(true)
  }
  return (
    <SettingsCard
      title={t('helpHints')}
      note={t(isReset ? 'helpHintsShown' : 'helpHintsNote')}
      control={<Button onClick={reset}>{t('helpHintsReset')}</Button>}
    />
  )
}
