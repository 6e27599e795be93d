import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { regenerateLlmAnalysis } from '@renderer/lib/transcript/requests'
import type { SummaryDetail } from '@shared/cloud/preferences'
import type { SummaryStyle } from '@shared/summary/styles'
import { useCloudRun } from './use-cloud-run'
import { summaryWords } from './words'
import { writeSummaryForAccount } from './write-for-account'

export interface RegenerateChoice {
  style: SummaryStyle
  detail: SummaryDetail
}

/** Has the summary of a recording in the account written, again or for the first time. `byCloud`: as the button says. */
export function useRegenerate(recording: OpenRecording, { byCloud = false } = {}) {
  return useCloudRun(
    recording,
    'summary',
    async (choice?: RegenerateChoice) => {
      const { summaryStyle } = await regenerateLlmAnalysis(recording.id, choice)
      if (choice) tellStyle(summaryStyle ?? choice.style)
    },
    byCloud
      ? undefined
      : async (model, choice) => {
          await writeSummaryForAccount(recording, model, choice)
          if (choice) tellStyle(choice.style)
        },
  )
}

function tellStyle(style: SummaryStyle): void {
  const { t } = getT(summaryWords)
  notify('success', t('summaryStyleRegenerated', { style: t('v2SummaryStyleName', { style }) }))
}
