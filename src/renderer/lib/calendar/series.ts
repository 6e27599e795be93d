/** Which collection the recordings of a calendar series go into. */

import { useCollections } from '@renderer/lib/collections/queries'
import { listCollectionRules } from '@renderer/lib/collections/requests'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryKeys } from '@renderer/lib/query-keys'
import type { Collection, CollectionLabel, CollectionRule } from '@shared/cloud/collections'
import { MINUTE } from '@shared/time/durations'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { deleteSeriesRule, putSeriesRule } from './requests'
import { calendarWords } from './words'

export const SERIES_RULES_QUERY_KEY = ['collection-rules', 'calendar_series']

export const seriesRulesQuery = {
  queryKey: SERIES_RULES_QUERY_KEY,
  queryFn: () => listCollectionRules('calendar_series'),
  staleTime: 5 * MINUTE,
}

export function useSeriesCollections(enabled = true) {
  const { data: rules, isSuccess: readable } = useQuery({ ...seriesRulesQuery, enabled, retry: false })
  const { collections } = useCollections({ enabled })
  const map = useMemo(() => seriesCollections(rules ?? [], collections), [rules, collections])
  return { rules: rules ?? [], map, readable }
}

/** By series id. Of two rules for a series the later one counts. */
export function seriesCollections(
  rules: readonly CollectionRule[],
  collections: readonly Collection[],
): Map<string, CollectionLabel> {
  const present = new Map(collections.filter(({ deleted_at }) => !deleted_at).map((each) => [each.id, each]))
  return new Map(
    rules.flatMap(({ value, projectId }) => {
      const collection = present.get(projectId)
      if (!collection) return []
      const { id, name, slug, color } = collection
      return [[value, { id, name, slug, color }] as const]
    }),
  )
}

/** Both resolve to whether it worked, and tell the person. */
export function useSeriesRuleActions() {
  const { t } = useT(calendarWords)
  const queries = useQueryClient()
  const [running, setRunning] = useState(0)

  async function change(warning: string, run: () => Promise<void>): Promise<boolean> {
    setRunning((count) => count + 1)
    try {
      await run()
      return true
    } catch (error) {
      console.warn(warning, error)
      notify('error', t('v2HomeSeriesFailed'))
      return false
    } finally {
      setRunning((count) => count - 1)
    }
  }

  return {
    busy: running > 0,
    file: (seriesId: string, collection: Pick<CollectionLabel, 'id' | 'name'>) =>
      change('[SeriesFiling] could not save the series rule:', async () => {
        const { filed } = await putSeriesRule(seriesId, collection.id)
        void queries.invalidateQueries({ queryKey: SERIES_RULES_QUERY_KEY })
        if (filed > 0) {
          void queries.invalidateQueries({ queryKey: queryKeys.transcripts })
          void queries.invalidateQueries({ queryKey: queryKeys.collections })
        }
        const body = filed > 0 ? t('v2HomeSeriesFiled', { count: filed }) : undefined
        notify('success', t('v2HomeSeriesOn', { collection: collection.name }), { body })
      }),
    stop: (seriesId: string) =>
      change('[SeriesFiling] could not remove the series rule:', async () => {
        await deleteSeriesRule(seriesId)
        void queries.invalidateQueries({ queryKey: SERIES_RULES_QUERY_KEY })
        notify('success', t('v2HomeSeriesOff'))
      }),
  }
}
