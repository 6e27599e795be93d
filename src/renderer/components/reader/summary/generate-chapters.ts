import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import { ensureAIConsent } from '@renderer/lib/consent'
import { friendlyErrorMessage } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { generateChapters } from '@renderer/lib/transcript/requests'
import { useQueryClient } from '@tanstack/react-query'
import { useCloudRun } from './use-cloud-run'
import { summaryWords } from './words'

/** Has the cloud write the chapters of one of its recordings. Never rejects. */
export function useGenerateChapters({ id, kept }: OpenRecording) {
  const queries = useQueryClient()
  const { isOnline } = useNetworkState()
  return useCloudRun(['generate-chapters', id], async () => {
    const { t } = getT(summaryWords)
    try {
      if (kept === 'local') throw new Error('Cannot generate chapters for a private transcript')
      if (!isOnline) throw new Error('You are offline; reconnect to generate chapters')
      if (!(await ensureAIConsent(t('txSummaryTurnOnAi')))) return
      await generateChapters(id)
      await queries.invalidateQueries({ queryKey: queryKeys.transcript(id) })
    } catch (error) {
      console.warn('[Reader] The chapters were not written:', error)
      notify('error', t('txChaptersFailed'), { body: friendlyErrorMessage(error) })
    }
  })
}
