/*
 * Builds the About section as a column of independent cards: name and version with the update
 * line, version details, model credits, thanks and help links. No data passes between the cards;
 * each one reads its own store, query or constant and decides for itself what to show while that
 * is missing. Version details and model credits both end up as pairs of strings in the same list
 * layout.
 */
import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { cn } from '@renderer/components/ui/cn'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, launchValues } from '@renderer/lib/desktop'
import { inOwnLanguage } from '@renderer/lib/errors'
import { commonWords, useT } from '@renderer/lib/i18n'
import { useModelManifest } from '@renderer/lib/local-mode/manifest'
import { formatModelDisplayName, getModelAttribution } from '@renderer/lib/local-mode/model-names'
import { readyModelIds, useModelStates } from '@renderer/lib/local-mode/model-states'
import { useUpdateStore } from '@renderer/lib/updates/store'
import { isStreamingAsrModelId } from '@shared/models/speech-models'
import { useQuery } from '@tanstack/react-query'
import { BookOpen, ChevronRight, LifeBuoy, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { SettingsCard } from '../SettingsCard'
import { settingsWords } from '../words'
import { AboutThanks } from './AboutThanks'

/**
 * The version here comes from the launch values, which can be read at once, so the heading never
 * waits for the query that fills the details card.
 */
export function AboutSection() {
  const { t } = useT(settingsWords)
  const common = useT(commonWords)
  return (
    <>
      <Card tier={2} className="flex flex-col gap-5 px-6">
        <div className="flex items-center gap-4">
          <LogoBars size="lg" />
          <div>
            <h2 className="font-strong text-lead">{common.t('productName')}</h2>
            <p className="text-tx2 tabular-nums">{t('version', { version: launchValues.appVersion })}</p>
          </div>
        </div>
        <UpdateLine />
      </Card>
      <VersionFactsCard />
      <ModelCreditsCard />
      <AboutThanks />
      <HelpLinks />
    </>
  )
}

/**
 * Turns the status in the update store into one line of text and one button. The local state adds
 * only what the store cannot tell: how the last check from this button ended.
 */
function UpdateLine() {
  const { t } = useT(settingsWords)
  const { status, supported, newVersion, downloadPercent, errorMessage, checkForUpdates, installUpdate } =
    useUpdateStore()
  // When idle, the store does not distinguish "up to date" from "never checked".
  const [lastCheck, setLastCheck] = useState<'answered' | 'failed'>()
  // The result is recorded after the store has replied: a truthy reply counts as answered, a falsy
  // one as failed. It shows only once the status is idle again, since the other statuses have
  // texts of their own.
  const [check, isChecking] = useBusyAction(async () => {
    setLastCheck((await checkForUpdates()) ? 'answered' : 'failed')
  })

  if (!supported) return <p className="text-tx2">{t('updateUnsupported')}</p>

  // All texts are built on each render and the status picks one, so a new status needs an entry
  // here. While idle, no check yet gives the automatic text. A download at 41.6 percent reads as
  // 42, while the bar below gets the unrounded number.
  const news = {
    idle: t(
      lastCheck ? ({ answered: 'updateNone', failed: 'updateCheckFailed' } as const)[lastCheck] : 'updateAutomatic',
    ),
    checking: t('updateChecking'),
    available: t('updateAvailable', { version: newVersion }),
    downloading: t('updateDownloading', { percent: Math.round(downloadPercent) }),
    ready: t('updateReady', { version: newVersion }),
    error: t('updateFailed'),
  }[status]

  // The button follows the status too. It installs once an update is ready and checks otherwise;
  // it also shows as loading when the store is checking without a click here, and is disabled
  // during a download.
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-3">
      <div role="status" className="wrap-anywhere min-w-0 flex-1 basis-48">
        <p className={cn('tabular-nums', status === 'error' ? 'text-bad' : 'text-tx2')}>{news}</p>
        {status === 'error' && (
          <p dir="auto" className="line-clamp-3 text-small text-tx2">
            {errorMessage && inOwnLanguage(errorMessage)}
          </p>
        )}
      </div>
      {status === 'ready' ? (
        <Button variant="main" onClick={() => installUpdate()}>
          {t('restartToUpdate')}
        </Button>
      ) : (
        <Button
          loading={isChecking || status === 'checking'}
          disabled={status === 'downloading'}
          onClick={() => check()}
        >
          <RefreshCw />
          {t('checkForUpdates')}
        </Button>
      )}
      {status === 'downloading' && (
        <ProgressBar tone="accent" value={downloadPercent} label={news} className="h-1.5 basis-full" />
      )}
    </div>
  )
}

function VersionFactsCard() {
  const { t } = useT(settingsWords)
  // The facts count as fresh for good, so opening the section again reuses them while they are
  // cached. Without retries, the first failure leads straight to the note.
  const { data: facts, isError } = useQuery({
    queryKey: ['version-facts'],
    queryFn: () => desktop.system.getVersion(),
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  })
  // Has to come before the test for missing facts: a failed query has none either, and the
  // skeleton would stay forever.
  if (isError) return <SettingsCard title={t('details')} note={t('detailsUnavailable')} />
  if (!facts) {
    return (
      <SettingsCard title={t('details')}>
        <Skeleton className="h-46" />
      </SettingsCard>
    )
  }

  // Built once and used twice, so the copied text has the same rows in the same order as the
  // screen.
  const rows = [
    [t('factVersion'), facts.app],
    [t('factChannel'), t('installChannel', { channel: facts.installChannel })],
    [t('factShell'), facts.shell],
    [t('factChromium'), facts.chromium],
    [t('factNode'), facts.node],
  ]
  // For copying, each row becomes a line: ['A', '1'] and ['B', '2'] give "A: 1" and "B: 2".
  return (
    <SettingsCard
      title={t('details')}
      control={<CopyButton tooltip={t('copyDetails')} content={rows.map((row) => row.join(': ')).join('\n')} />}
    >
      <Facts rows={rows} />
    </SettingsCard>
  )
}

/** Names the makers and the licences of the models on this computer. */
function ModelCreditsCard() {
  const { t } = useT(settingsWords)
  // The manifest is needed only to describe models that are ready, so the hook is not enabled
  // while this list is empty.
  const readyIds = readyModelIds(useModelStates().states)
  const { manifest } = useModelManifest({ enabled: readyIds.length > 0 })
  // Two different fields are tested: `id` for being ready, `bundle_id` for being a streaming
  // model. Streaming models are left out here; AboutThanks renders StreamingCredit further down.
  // Without a manifest the list is empty.
  const models =
    manifest?.models.filter(({ id, bundle_id }) => readyIds.includes(id) && !isStreamingAsrModelId(bundle_id)) ?? []
  // Covers a manifest that has not arrived as well as a computer without models to credit, so no
  // empty card appears.
  if (models.length === 0) return null
  return (
    <SettingsCard title={t('modelCredits')} note={t('modelCreditsNote')}>
      <Facts rows={models.map((model) => [formatModelDisplayName(model.id), getModelAttribution(model)])} />
    </SettingsCard>
  )
}

/** Each row is a name and its value. */
function Facts({ rows }: { rows: string[][] }) {
  // Name and value together form the key, so rows may share a name as long as their values differ.
  // `bdi` keeps the direction of a value from disturbing the text around it.
  return (
    <dl className="-mt-3 -mb-2 divide-y">
      {rows.map(([name, value]) => (
        <div key={`${name} ${value}`} className="flex flex-wrap justify-between gap-x-6 py-2.5">
          <dt className="text-tx2">{name}</dt>
          <dd className="tabular-nums">
            <bdi>{value}</bdi>
          </dd>
        </div>
      ))}
    </dl>
  )
}

/**
 * `as const` keeps each label a literal type, which lets `t` check it as a message key.
 */
const LINKS = [
  { to: '/help', label: 'settingsNavHelpCenter', icon: BookOpen },
  { to: '/support', label: 'settingsNavSupport', icon: LifeBuoy },
] as const

/**
 * These are router links, so they open inside the application. The arrow is mirrored for languages
 * written from right to left.
 */
function HelpLinks() {
  const { t } = useT(settingsWords)
  return (
    <Card as="div" className="p-2">
      {LINKS.map(({ to, label, icon: Icon }) => (
        <Link
          key={to}
          to={to}
          draggable={false}
          className="flex min-h-10 items-center gap-3 rounded-control px-4 font-label transition-colors hover:bg-hover"
        >
          <Icon className="text-tx2" />
          {t(label)}
          <ChevronRight className="ms-auto text-tx3 rtl:-scale-x-100" />
        </Link>
      ))}
    </Card>
  )
}
