import { useFocusAfter } from '@renderer/components/page/use-focus-after'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { PhotoAvatar } from '@renderer/components/ui/PhotoAvatar'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useUpcomingEvents } from '@renderer/lib/calendar/home-data'
import { collectionSwatch, SWATCH_CLASS } from '@renderer/lib/collections/colors'
import { useT, withElementAfter } from '@renderer/lib/i18n'
import type { Collection, CollectionPageReply, CollectionRule } from '@shared/cloud/collections'
import type { ReactNode } from 'react'
import { collectionPeople, describeSlots, filedBySentences, initials, weeklyCounts } from './model'
import { useRulesOf, useStopRule } from './use-collection'
import { collectionsWords } from './words'

const AVATARS_SHOWN = 5
const TALLEST_BAR = 40
const SHORTEST_BAR = 8

interface CollectionSideProps {
  collection: Collection
  people: CollectionPageReply['people']
  addedByHand?: number
  /** When each of its recordings was made. */
  dates: readonly string[]
}

/** What is known about the collection, beside its recordings. */
export function CollectionSide({ collection, people, addedByHand, dates }: CollectionSideProps) {
  return (
    <div className="flex flex-col gap-7">
      <PeopleCard names={collectionPeople(people.map(({ name }) => name))} />
      <FiledByCard collection={collection} addedByHand={addedByHand} />
      <WeeksCard collection={collection} counts={weeklyCounts(dates, Date.now())} />
    </div>
  )
}

function SideCard({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-2 text-small text-tx2">
      <h2 className="font-strong text-tx text-ui">{title}</h2>
      {children}
    </section>
  )
}

function PeopleCard({ names }: { names: string[] }) {
  const { t, locale } = useT(collectionsWords)
  const shown = names.slice(0, AVATARS_SHOWN)
  const firstNames = shown.map((name) => name.split(' ')[0] ?? name)
  const rest = names.length - shown.length
  const list = new Intl.ListFormat(locale, { type: rest > 0 ? 'unit' : 'conjunction' }).format(firstNames)
  return (
    <SideCard title={t('v2CollectionsWho')}>
      {shown.length === 0 ? (
        <p>{t('v2CollectionsWhoNone')}</p>
      ) : (
        <>
          <div className="flex -space-x-1.5">
            {shown.map((name) => (
              <PhotoAvatar key={name} title={name} fallback={initials(name)} className="size-8.5 ring-2 ring-bg" />
            ))}
          </div>
          <p>{rest > 0 ? t('v2CollectionsWhoMore', { names: list, count: rest }) : list}</p>
        </>
      )}
    </SideCard>
  )
}

function FiledByCard({ collection, addedByHand }: { collection: Collection; addedByHand?: number }) {
  const { t } = useT(collectionsWords)
  const { seriesIds, titleRules } = useRulesOf(collection)
  return (
    <SideCard title={t('v2CollectionsFiledBy')}>
      {filedBySentences(collection, seriesIds.length, addedByHand).map(({ key, values }) => (
        <p key={key} className="wrap-anywhere">
          {key === 'v2CollectionsFiledSeries'
            ? withElementAfter(t(key, values), <NextOfSeries seriesIds={seriesIds} />)
            : t(key, values)}
        </p>
      ))}
      {titleRules.map((rule) => (
        <TitleRule key={rule.value} rule={rule} />
      ))}
    </SideCard>
  )
}

function NextOfSeries({ seriesIds }: { seriesIds: string[] }) {
  const { t, locale } = useT(collectionsWords)
  const meetings = useUpcomingEvents().events.data?.events ?? []
  const starts = meetings
    .filter(({ seriesId }) => seriesId && seriesIds.includes(seriesId))
    .map(({ startTime }) => new Date(startTime))
  return starts.length > 0 && t('v2CollectionsFiledNext', { times: describeSlots(starts, locale) })
}

function TitleRule({ rule }: { rule: CollectionRule }) {
  const { t } = useT(collectionsWords)
  const [stop, isStopping] = useBusyAction(useStopRule())
  useFocusAfter()
  const text = rule.value
  return (
    <p className="wrap-anywhere">
      {withElementAfter(
        t('v2CollectionsFiledTitle', { text }),
        <Button
          variant="link"
          loading={isStopping}
          className="text-small"
          aria-label={t('v2CollectionsStopRuleNamed', { text })}
          onClick={() => void stop(rule)}
        >
          {t('v2CollectionsStopRule')}
        </Button>,
      )}
    </p>
  )
}

function WeeksCard({ collection, counts }: { collection: Collection; counts: number[] }) {
  const { t } = useT(collectionsWords)
  const total = counts.reduce((sum, count) => sum + count, 0)
  const top = Math.max(1, ...counts)
  const label = t('v2CollectionsActivityLabel', { count: total, weeks: counts.length })
  return (
    <SideCard title={t('v2CollectionsLastWeeks')}>
      <div role="img" aria-label={label} title={label} className="flex h-10 items-end gap-1.25">
        {counts.map((count, week) => (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: a week is its place
            key={week}
            style={{ height: count > 0 ? Math.max(SHORTEST_BAR, Math.round((count / top) * TALLEST_BAR)) : 4 }}
            className={cn('w-4 rounded-[3px]', count > 0 ? SWATCH_CLASS[collectionSwatch(collection)] : 'bg-fill2')}
          />
        ))}
      </div>
      <p aria-hidden>{t('v2CollectionsCount', { count: total })}</p>
    </SideCard>
  )
}
