import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { trimWords } from './words'

interface TrimOutcome {
  /** All ids under which something of the recording is cached. */
  ids: string[]
  isUndone: boolean
  editsKept?: boolean
  /** Null for a recording without a summary. */
  onRewriteSummary: (() => void) | null
}

/** Reads everything about the recording again. Its summary still speaks of the other length, so a new one is offered. */
export function announceTrim({ ids, isUndone, editsKept = true, onRewriteSummary }: TrimOutcome): void {
  const { t } = getT(trimWords)
  void queryClient.invalidateQueries({ predicate: ({ queryKey }) => ids.some((id) => queryKey.includes(id)) })
  void queryClient.invalidateQueries({ queryKey: queryKeys.transcripts })
  notify('success', t(isUndone ? 'v2TrimUndone' : 'v2TrimDone'), {
    body: editsKept ? undefined : t('v2TrimUndoneWithoutEdits'),
    action: onRewriteSummary ? { label: t('v2TrimRewriteSummary'), onClick: onRewriteSummary } : undefined,
  })
}
