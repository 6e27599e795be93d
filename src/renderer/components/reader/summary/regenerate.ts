import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { regenerateLlmAnalysis } from '@renderer/lib/transcript/requests'
import type { SummaryDetail } from '@shared/cloud/preferences'
import type { SummaryStyle } from '@shared/summary/styles'
import { useCloudRun } from './use-cloud-run'
import { summaryWords } from './words'

export interface RegenerateChoice {
  style: SummaryStyle
  detail: SummaryDetail
}

/** Has the cloud write the summary of one of its recordings, again or for the first time. */
export function useRegenerate(recording: OpenRecording) {
  return useCloudRun(recording, 'summary', async (choice?: RegenerateChoice) => {
    const { summaryStyle } = await regenerateLlmAnalysis(recording.id, choice)
    if (!choice) return
    const { t } = getT(summaryWords)
    const style = t('v2SummaryStyleName', { style: summaryStyle ?? choice.style })
    notify('success', t('summaryStyleRegenerated', { style }))
  })
}
