/** Which collection the recordings of a calendar series go into. */

import { refreshCollections, useCollections } from '@renderer/lib/collections/queries'
import { deleteCollectionRule, listCollectionRules, putCollectionRule } from '@renderer/lib/collections/requests'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryKeys } from '@renderer/lib/query-keys'
import type { Collection, CollectionLabel, CollectionRule } from '@shared/cloud/collections'
import { MINUTE } from '@shared/time/durations'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo, useRef, useState } from 'react'
import { calendarWords } from './words'

const SERIES_RULES_QUERY_KEY = [...queryKeys.collectionRules, 'calendar_series']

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
  const lastChange = useRef(Promise.resolve(true))

  async function runChange(warning: string, run: () => Promise<void>): Promise<boolean> {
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

  /** One after the other: the last choice is the one that stays. */
  function change(warning: string, run: () => Promise<void>): Promise<boolean> {
    setRunning((count) => count + 1)
    lastChange.current = lastChange.current.then(() => runChange(warning, run))
    return lastChange.current
  }

  /** Resolves once this window has read the rules again. */
  function refresh(): Promise<void> {
    refreshCollections()
    return queries.invalidateQueries({ queryKey: queryKeys.collectionRules }, { cancelRefetch: false })
  }

  return {
    /** Until the rules have been read again. */
    busy: running > 0,
    file: (seriesId: string, collection: Pick<CollectionLabel, 'id' | 'name'>) =>
      change('[SeriesFiling] could not save the series rule:', async () => {
        const filed = await putCollectionRule({ kind: 'calendar_series', value: seriesId, projectId: collection.id })
        const reading = refresh()
        const body = filed > 0 ? t('v2HomeSeriesFiled', { count: filed }) : undefined
        notify('success', t('v2HomeSeriesOn', { collection: collection.name }), { body })
        await reading
      }),
    stop: (seriesId: string) =>
      change('[SeriesFiling] could not remove the series rule:', async () => {
        await deleteCollectionRule({ kind: 'calendar_series', value: seriesId })
        const reading = refresh()
        notify('success', t('v2HomeSeriesOff'))
        await reading
      }),
  }
}
