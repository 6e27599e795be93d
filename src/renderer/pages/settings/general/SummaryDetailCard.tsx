import { Button } from '@renderer/components/ui/Button'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { writeLocalCopy } from '@renderer/lib/ai/summary-style'
import { commonWords, useT } from '@renderer/lib/i18n'
import {
  getNotificationPreferences,
  NOTIFICATION_PREFERENCES_KEY,
  updateNotificationPreferences,
} from '@renderer/lib/preferences/requests'
import { type NotificationPreferences, SUMMARY_DETAILS } from '@shared/cloud/preferences'
import { SUMMARY_STYLES } from '@shared/summary/styles'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { DesktopSegments, DesktopSelect, DesktopToggle, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { settingsWords } from '../words'
import { writeField } from '../write-field'

/** The account's defaults for summaries. */
export function SummaryDetailCard() {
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
