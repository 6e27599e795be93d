import { Button } from '@renderer/components/ui/Button'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { explainError, logFriendlyError } from '@renderer/lib/errors'
import { commonWords, useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import {
  getNotificationPreferences,
  NOTIFICATION_PREFERENCES_KEY,
  updateNotificationPreferences,
} from '@renderer/lib/preferences/requests'
import { queryClient } from '@renderer/lib/query-client'
import {
  type NotificationPreferences,
  READY_EMAIL_ACTION_ITEMS,
  READY_EMAIL_CONTENTS,
  type ReadyEmailContent,
} from '@shared/cloud/preferences'
import { useQuery } from '@tanstack/react-query'
import { DesktopSelect, DesktopToggle, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { writeField } from '../write-field'
import { emailWords } from './words'

type Save = <Field extends keyof NotificationPreferences>(
  field: Field,
  value: NonNullable<NotificationPreferences[Field]>,
) => Promise<void>

interface RowsProps {
  preferences: NotificationPreferences
  save: Save
}

export function EmailNotificationsCard() {
  const { t } = useT(emailWords)
  const common = useT(commonWords)
  const email = useAuthStore(({ user }) => user?.email ?? '')
  const { data, isError, refetch } = useQuery({
    queryKey: NOTIFICATION_PREFERENCES_KEY,
    queryFn: getNotificationPreferences,
  })

  const save: Save = async (field, value) => {
    try {
      await writeField<NotificationPreferences, typeof field>(
        NOTIFICATION_PREFERENCES_KEY,
        field,
        value,
        updateNotificationPreferences,
      )
      notify('success', t('accountNotificationsUpdated'), { id: 'email-preference' })
      await queryClient.invalidateQueries({ queryKey: NOTIFICATION_PREFERENCES_KEY })
    } catch (error) {
      logFriendlyError(error, 'auth', 'EmailNotificationsCard.save')
      notify('error', explainError(error, 'auth'))
    }
  }

  if (!data && isError) {
    const retry = <Button onClick={() => refetch()}>{common.t('tryAgain')}</Button>
    return <SettingsCard title={t('emailTitle')} note={t('emailUnavailable')} control={retry} />
  }
  return (
    <SettingsCard title={t('emailTitle')} note={t('emailNote', { email })}>
      {data ? <EmailRows preferences={data} save={save} /> : <Skeleton className="h-37" />}
    </SettingsCard>
  )
}

function EmailRows({ preferences, save }: RowsProps) {
  const { t } = useT(emailWords)
  const isOn = preferences.email_notifications_enabled !== false
  const content = READY_EMAIL_CONTENTS.find((known) => known === preferences.email_ready_content)
  return (
    <SettingsRows>
      <DesktopToggle
        id="email-enabled"
        label={t('emailEnabled')}
        checked={isOn}
        onChange={(next) => save('email_notifications_enabled', next)}
      />
      {isOn && content && <ReadyEmailChoice content={content} preferences={preferences} save={save} />}
      {isOn && !content && <OlderReadyEmailRows preferences={preferences} save={save} />}
      {isOn && (
        <DesktopToggle
          id="email-general"
          label={t('emailGeneral')}
          checked={preferences.email_notifications !== false}
          onChange={(next) => save('email_notifications', next)}
        />
      )}
    </SettingsRows>
  )
}

function ReadyEmailChoice({ content, preferences, save }: RowsProps & { content: ReadyEmailContent }) {
  const { t } = useT(emailWords)
  const offered = READY_EMAIL_CONTENTS.filter(
    // What is chosen stays listed, or nothing would seem to be.
    (value) => value !== 'auto' || preferences.email_ready_auto_available || content === 'auto',
  )
  return (
    <DesktopSelect
      id="email-ready"
      label={t('emailReady')}
      description={t(content === 'auto' ? 'emailReadyAutoNote' : 'emailReadyPrivacyNote')}
      value={content}
      options={offered.map((value) => ({ value, label: t('emailReadyName', { content: value }) }))}
      onChange={(chosen) => save('email_ready_content', chosen)}
    />
  )
}

/** For a service that does not know the one choice yet. */
function OlderReadyEmailRows({ preferences, save }: RowsProps) {
  const { t } = useT(emailWords)
  const which = READY_EMAIL_ACTION_ITEMS.find((known) => known === preferences.email_ready_action_items) ?? 'none'
  const toggle = (
    field: 'email_transcription_complete' | 'email_ready_include_summary' | 'email_ready_include_fix_links',
    label: string,
  ) => (
    <DesktopToggle
      id={field}
      label={label}
      checked={preferences[field] === true}
      onChange={(isOn) => save(field, isOn)}
    />
  )
  return (
    <>
      {toggle('email_transcription_complete', t('emailTranscriptionComplete'))}
      {toggle('email_ready_include_summary', t('emailIncludeSummary'))}
      <DesktopSelect
        id="email-action-items"
        label={t('emailActionItems')}
        value={which}
        options={READY_EMAIL_ACTION_ITEMS.map((value) => ({
          value,
          label: t('emailActionItemsName', { which: value }),
        }))}
        onChange={(chosen) => save('email_ready_action_items', chosen)}
      />
      {toggle('email_ready_include_fix_links', t('emailIncludeFixLinks'))}
    </>
  )
}
