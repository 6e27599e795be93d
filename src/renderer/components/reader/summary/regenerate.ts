import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import { ensureAIConsent } from '@renderer/lib/consent'
import { friendlyErrorMessage } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { regenerateLlmAnalysis } from '@renderer/lib/transcript/requests'
import type { SummaryDetail } from '@shared/cloud/preferences'
import type { SummaryStyle } from '@shared/summary/styles'
import { useQueryClient } from '@tanstack/react-query'
import { useCloudRun } from './use-cloud-run'
import { summaryWords } from './words'

export interface RegenerateChoice {
  style: SummaryStyle
  detail: SummaryDetail
}

/** Has the cloud write the summary of one of its recordings, again or for the first time. Never rejects. */
export function useRegenerate({ id, kept }: OpenRecording) {
  const queries = useQueryClient()
  const { isOnline } = useNetworkState()

  return useCloudRun(['regenerate-summary', id], async (choice?: RegenerateChoice) => {
    const { t } = getT(summaryWords)
    try {
      if (kept === 'local') throw new Error('Cannot regenerate analysis for a private transcript')
      if (!isOnline) throw new Error('You are offline; reconnect to regenerate analysis')
      if (!(await ensureAIConsent(t('txSummaryTurnOnAi')))) return
      const { summaryStyle } = await regenerateLlmAnalysis(id, choice)
      await queries.invalidateQueries({ queryKey: queryKeys.transcript(id) })
      const style = choice && t('v2SummaryStyleName', { style: summaryStyle ?? choice.style })
      if (style) notify('success', t('summaryStyleRegenerated', { style }))
    } catch (error) {
      console.warn('[Reader] The summary was not written again:', error)
      notify('error', t('v2SummaryRegenerateFailed'), { body: friendlyErrorMessage(error) })
    }
  })
}
