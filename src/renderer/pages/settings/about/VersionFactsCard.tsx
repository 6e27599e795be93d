/*
 * Asks the desktop side once for its version details, then shows them as rows and offers the same
 * rows as text to copy. The result is cached under a fixed key and never goes stale.
 */
import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useQuery } from '@tanstack/react-query'
import { SettingsCard } from '../SettingsCard'
import { settingsWords } from '../words'
import { Facts } from './Facts'

export function VersionFactsCard() {
  const { t } = useT(settingsWords)
  const { data: facts, isError } = useQuery({
    queryKey: ['version-facts'],
    queryFn: () => desktop.system.getVersion(),
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  })
  // A failure gets a note, whereas a query still under way draws nothing. This test comes first
  // because facts are missing in both cases.
  if (isError) return <SettingsCard title={t('details')} note={t('detailsUnavailable')} />
  if (!facts) return null

  const rows = [
    [t('factVersion'), facts.app],
    [t('factChannel'), t('installChannel', { channel: facts.installChannel })],
    [t('factShell'), facts.shell],
    [t('factChromium'), facts.chromium],
    [t('factNode'), facts.node],
  ]
  return (
    <SettingsCard
      title={t('details')}
      control={<CopyButton tooltip={t('copyDetails')} content={rows.map((row) => row.join(': ')).join('\n')} />}
    >
      <Facts rows={rows} />
    </SettingsCard>
  )
}
