import { BannerCard, HelpButton, useSectionHelp } from '@renderer/components/help/SectionHelp'
import { integrationsHelp } from '@renderer/components/help/sections'
import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { Badge } from '@renderer/components/ui/Badge'
import { Button } from '@renderer/components/ui/Button'
import { calendarConnectionsQuery } from '@renderer/lib/calendar/home-data'
import { CALENDAR_NAMES, useConnectCalendar } from '@renderer/lib/calendar/use-connect-calendar'
import { launchValues } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { MCP_PATH } from '@shared/cloud/api-keys'
import { CALENDAR_PROVIDERS, type CalendarConnection } from '@shared/cloud/calendar'
import { useQuery } from '@tanstack/react-query'
import { SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { SettingsCards } from '../SettingsCards'
import { ApiKeysCard } from './ApiKeysCard'
import { StorageCard } from './StorageCard'
import { connectedWords } from './words'

export function ConnectedSection() {
  return (
    <>
      <BannerCard {...integrationsHelp} content={integrationsHelp.banner} className="mb-0" />
      <SettingsCards
        cards={{ calendars: <CalendarsCard />, storage: <StorageCard />, keys: <ApiKeysCard />, aiApps: <AiAppsRow /> }}
      />
    </>
  )
}

function CalendarsCard() {
  const { t } = useT(connectedWords)
  const { data, isError } = useQuery(calendarConnectionsQuery)
  const calendars = useConnectCalendar()
  const help = useSectionHelp(integrationsHelp)
  const note = t(isError && !data ? 'integrationsUnavailable' : 'integrationsCalendarsNote')
  return (
    <SettingsCard title={t('integrationsCalendars')} note={note} control={<HelpButton onClick={help.open} />}>
      {data && (
        <SettingsRows>
          {CALENDAR_PROVIDERS.map((provider) => (
            <CalendarRow
              key={provider}
              name={CALENDAR_NAMES[provider]}
              connection={data.find((each) => each.provider === provider)}
              isConnecting={calendars.connecting === provider}
              isDisconnecting={calendars.disconnecting === provider}
              onConnect={() => void calendars.connect(provider)}
              onDisconnect={() => void calendars.disconnect(provider)}
            />
          ))}
        </SettingsRows>
      )}
    </SettingsCard>
  )
}

interface CalendarRowProps {
  name: string
  connection: CalendarConnection | undefined
  isConnecting: boolean
  isDisconnecting: boolean
  onConnect(): void
  onDisconnect(): void
}

function CalendarRow({ name, connection, isConnecting, isDisconnecting, onConnect, onDisconnect }: CalendarRowProps) {
  const { t } = useT(connectedWords)
  const isConnected = connection?.connected === true
  const isExpired = connection?.expired === true
  const connect = t(isExpired ? 'calendarConnectAgain' : 'integrationsConnect')
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
      <div className="min-w-0 flex-1 basis-48">
        <p className="flex flex-wrap items-center gap-x-2 gap-y-1 font-label">
          {name}
          {isConnected && <Badge variant="success">{t('integrationsConnected')}</Badge>}
          {isExpired && <Badge variant="secondary">{t('integrationsExpired')}</Badge>}
        </p>
        {isConnected && connection.email && (
          <p className="wrap-anywhere text-small text-tx2">
            <bdi>{connection.email}</bdi>
          </p>
        )}
      </div>
      {!isConnected && (
        <Button aria-label={`${name}: ${connect}`} loading={isConnecting} onClick={onConnect}>
          {connect}
        </Button>
      )}
      {(isConnected || isExpired) && (
        <Button
          variant={isExpired ? 'ghost' : 'soft'}
          aria-label={`${name}: ${t('integrationsDisconnect')}`}
          loading={isDisconnecting}
          onClick={onDisconnect}
        >
          {t('integrationsDisconnect')}
        </Button>
      )}
    </div>
  )
}

const MCP_SERVER_URL = launchValues.cloud.apiUrl + MCP_PATH
const MCP_HELP_URL = `${launchValues.cloud.webUrl}/integrations/claude/`
const IS_SERVICE_HERE = new URL(MCP_SERVER_URL).hostname === 'localhost'

function AiAppsRow() {
  const { t } = useT(connectedWords)
  return (
    <SettingsCard title={t('integrationsAiApps')} note={t('integrationsAiAppsNote')}>
      <div className="flex flex-wrap items-center gap-2">
        <code className="wrap-anywhere min-w-0 rounded-chip bg-muted px-2.5 py-1.5 text-small">{MCP_SERVER_URL}</code>
        <CopyButton content={MCP_SERVER_URL} tooltip={t('integrationsAiAppsCopy')} />
        <a
          href={MCP_HELP_URL}
          target="_blank"
          rel="noopener noreferrer"
          className="font-label text-acctx hover:underline"
        >
          {t('integrationsAiAppsHelp')}
        </a>
      </div>
      {IS_SERVICE_HERE && <p className="text-pretty text-small text-tx2">{t('integrationsAiAppsHere')}</p>}
    </SettingsCard>
  )
}
