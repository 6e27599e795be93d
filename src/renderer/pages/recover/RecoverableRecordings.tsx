/*
 * Scans this computer for recordings that did not reach the library and shows them with counts, a
 * notice for those whose data has vanished, and a footer for recovery from the cloud. One hook
 * supplies the rows, the vanished records, the failure flag and the rescan; everything on the page
 * is derived from these. Until the first rows arrive neither the list nor the empty state is
 * drawn. A failed scan shows its banner beside whatever rows are known.
 */
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { commonWords, slot, useT, withNodes } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { formatBytes } from '@renderer/lib/progress/sizes'
import { countPresentDiskWavs, type VanishedRecord } from '@renderer/lib/recovery/presence'
import { isInLibrary } from '@renderer/lib/recovery/scan'
import { useUnsentScreenSessions } from '@renderer/lib/screen/session/stored-sessions'
import { useRecoverables } from '@renderer/meeting/recovery/use-recoverables'
import { meetingVideoLinkOfScreen } from '@renderer/meeting/screen/links'
import { joinSentences } from '@shared/text/sentences'
import { LifeBuoy, RefreshCw } from 'lucide-react'
import { Link } from 'react-router'
import { RecoverList } from './RecoverList'
import { shortSessionId } from './row-texts'
import { ServerRecoveryFooter } from './ServerRecoveryFooter'
import { INLINE_LINK_CLASSES, SupportLink } from './SupportLink'
import { recoverWords } from './words'

/** What a crash or a failed save has left on this computer, each recording with its way into the library. */
export default function RecoverableRecordings() {
  const { t, number } = useT(recoverWords)
  const common = useT(commonWords)
  const { rows: found, vanished, hasFailed, rescan } = useRecoverables()
  // The header button and the banner's retry share this one action, so the header button shows the
  // busy state whichever of them started the scan.
  const [runRescan, isScanning] = useBusyAction(rescan)
  // Recordings that are already in the library are taken out before anything is counted. The value
  // stays undefined while nothing has been found or ruled out yet, and that must not be read as an
  // empty list.
  const rows = found?.filter((row) => !isInLibrary(row))
  // Vanished records keep the page from being empty. With two rows found, both in the library, and
  // one record vanished, the page shows a count of 0 and the notice; with none vanished it is
  // empty. Undefined rows compare as false, so the page does not claim emptiness during the first
  // scan.
  const isEmpty = rows?.length === 0 && vanished.length === 0

  // The empty state also needs a scan that did not fail, because a failed one cannot prove that
  // nothing is left. In that case the error banner stands alone.
  return (
    <PageTemplate
      maxWidth="narrow"
      title={t('sidebarRecover')}
      subtitle={!isEmpty && t('recoverSubtitle')}
      actions={
        <Button loading={isScanning} onClick={runRescan}>
          <RefreshCw />
          {t('recoverRescan')}
        </Button>
      }
    >
      {hasFailed && (
        <NotificationBanner
          intent="error"
          title={t('recoverScanFailed')}
          body={t('recoverScanFailedBody')}
          action={{ label: common.t('tryAgain'), onClick: runRescan }}
          className="mb-5"
        />
      )}
      {isEmpty && !hasFailed && <NothingToRecover />}
      {rows && !isEmpty && (
        <div className="flex flex-col gap-5">
          <dl className="flex flex-wrap gap-3">
            <Stat label={t('recoverCount')} value={number(rows.length)} />
            <Stat label={t('recoverDiskWavs')} value={number(countPresentDiskWavs(rows))} />
          </dl>
          {vanished.length > 0 && <VanishedNotice records={vanished} />}
          <RecoverList rows={rows} />
          <ServerRecoveryFooter rows={rows} />
        </div>
      )}
    </PageTemplate>
  )
}

/**
 * The value comes in as finished text, so the caller formats the number for the user's language.
 * The term and description elements rely on the description list around them.
 */
function Stat({ label, value }: { label: string; value: string }) {
  return (
    <Card as="div" className="flex min-w-36 flex-col px-4 py-3">
      <dt className="text-small text-tx2">{label}</dt>
      <dd className="font-strong text-title tabular-nums">{value}</dd>
    </Card>
  )
}

function NothingToRecover() {
  const { t } = useT(recoverWords)
  // One unsent screen session without a link to a meeting is enough to change the message.
  // Sessions that have such a link do not count here.
  const isFilmUnsent = useUnsentScreenSessions().some(({ session_id }) => !meetingVideoLinkOfScreen(session_id))
  // With an unsent film the first sentence is swapped for one that leads to the recording page;
  // the hint and the support sentence stay. Both link nodes are handed over in either case, though
  // the plain sentence is given no slot for the recording page.
  return (
    <EmptyState
      className="pt-[12vh] *:first:text-ok/35"
      title={
        <span className="inline-flex items-center gap-2">
          <LifeBuoy className="size-5 shrink-0 text-ok" />
          {t('recoverEmptyTitle')}
        </span>
      }
      description={withNodes(
        joinSentences(
          isFilmUnsent ? t('recoverEmptyFilm', { recordPage: slot('recordPage') }) : t('recoverEmptyBody'),
          t('recoverEmptyHint'),
          t('recoverSupportPageHint', { supportLink: slot('supportLink') }),
        ),
        {
          recordPage: (
            <Link to={PLACES.record.href} className={INLINE_LINK_CLASSES}>
              {t(PLACES.record.label)}
            </Link>
          ),
          supportLink: <SupportLink sessionIds={[]}>{t('recoverSupportPage')}</SupportLink>,
        },
      )}
    />
  )
}

/**
 * Each line shows a short id and keeps the full one in its title. A claimed size of 0 is treated
 * like a missing one, so the text without a size is used for both.
 */
function VanishedNotice({ records }: { records: VanishedRecord[] }) {
  const { t } = useT(recoverWords)
  return (
    <NotificationBanner
      intent="warning"
      title={t('recoverVanished', { count: records.length })}
      body={
        <ul>
          {records.map(({ rowKey, sessionId, claimedSizeBytes }) => (
            <li key={rowKey} title={sessionId}>
              {claimedSizeBytes
                ? t('recoverVanishedSizedRow', { id: shortSessionId(sessionId), size: formatBytes(claimedSizeBytes) })
                : t('recoverVanishedRow', { id: shortSessionId(sessionId) })}
            </li>
          ))}
        </ul>
      }
    />
  )
}
