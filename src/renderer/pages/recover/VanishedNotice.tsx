/*
 * Warns about recordings whose record remains while their data has vanished, one line for each.
 * The line shows a short id, with the full one in its title. A size is mentioned only if the
 * record claims one above zero; 0 and a missing size share the plain text.
 */
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { formatBytes } from '@renderer/lib/progress/sizes'
import type { VanishedRecord } from '@renderer/lib/recovery/presence'
import { shortSessionId } from './row-texts'
import { recoverWords } from './words'

export function VanishedNotice({ records }: { records: VanishedRecord[] }) {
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
