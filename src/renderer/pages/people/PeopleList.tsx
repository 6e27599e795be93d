import { ROW_TITLE_CLASSES, useRowList } from '@renderer/components/library/use-row-list'
import { CollectionChip } from '@renderer/components/page/CollectionChip'
import { Badge } from '@renderer/components/ui/Badge'
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { cn } from '@renderer/components/ui/cn'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '@renderer/components/ui/DropdownMenu'
import { useMenuItems } from '@renderer/components/ui/menu-items'
import { dayLabel } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { useVoiceProfiles } from '@renderer/lib/voice/queries'
import type { PeopleSort, PersonSummary } from '@shared/cloud/people'
import { ArrowDown, ArrowUp, Ellipsis, Link2, Mail, Mic } from 'lucide-react'
import { memo, useEffect, useEffectEvent } from 'react'
import { Link } from 'react-router'
import { canEmailRequest } from './AskVoiceDialog'
import { PersonAvatar } from './PersonAvatar'
import { voiceAskWords } from './voice-words'
import { peoplePageWords, peopleWords } from './words'

const ROW_HEIGHT = 57
/** The next people are fetched before the last ones are in view. */
const ROWS_AHEAD = 30

type Column = 'name' | 'meetings' | 'lastMet'

const COLUMN_OF: Record<PeopleSort, Column> = { recent: 'lastMet', most: 'meetings', least: 'meetings', az: 'name' }
const FIRST_SORT_OF: Record<Column, PeopleSort> = { lastMet: 'recent', meetings: 'most', name: 'az' }
const SORT_DIRECTION = { recent: 'descending', most: 'descending', least: 'ascending', az: 'ascending' } as const

const MEETINGS_CLASSES = 'w-18 shrink-0 text-end text-small tabular-nums'
const LAST_MET_CLASSES = 'w-24 shrink-0 text-end text-small tabular-nums'
const CHIPS_CLASSES = '@6xl/page:flex hidden w-44 shrink-0 items-center gap-2'

interface PeopleListProps {
  people: PersonSummary[]
  /** Back to the list of this name returns to the same place. */
  name: string
  sort: PeopleSort
  openKey: string | null
  /** The keys of those that are ticked. */
  picked: ReadonlySet<string>
  hrefOf(key: string): string
  onSort(sort: PeopleSort): void
  onPick(key: string, isPicked: boolean): void
  /** Absent while nobody may be asked for their voice. */
  onAskVoice?(person: PersonSummary): void
  /** There are more people than these. */
  canLoadMore: boolean
  onLoadMore(): void
}

export function PeopleList(props: PeopleListProps) {
  const { people, name, sort, openKey, picked, hrefOf, onSort, onPick, onAskVoice } = props
  const { canLoadMore, onLoadMore } = props
  const { t } = useT(peopleWords)
  const { list, activeIndex, activate, scrollerProps, onKeyDown } = useRowList({
    name,
    lines: people,
    heightOf: () => ROW_HEIGHT,
    hasBar: picked.size > 0,
  })
  const isMoreWanted = canLoadMore && (list.range?.endIndex ?? 0) > people.length - ROWS_AHEAD
  const loadMore = useEffectEvent(onLoadMore)
  useEffect(() => {
    if (isMoreWanted) loadMore()
  }, [isMoreWanted])

  const header = { sort, onSort }
  return (
    <div {...scrollerProps} className="-mx-3 min-h-0 flex-1 scroll-pt-11 scroll-pb-2 overflow-y-auto">
      <table aria-label={t('tableLabel')} aria-rowcount={people.length + 1} className="block">
        <thead className="sticky top-0 z-2 block bg-bg">
          <tr className="flex h-9 items-center gap-3.5 px-3 text-small text-tx2 *:font-text">
            <SortHeader {...header} column="name" label={t('columnName')} className="min-w-0 flex-1 text-start" />
            <th scope="col" className={CHIPS_CLASSES}>
              <span className="sr-only">{t('columnCollections')}</span>
            </th>
            <SortHeader {...header} column="meetings" label={t('columnMeetings')} className={MEETINGS_CLASSES} />
            <SortHeader {...header} column="lastMet" label={t('columnLastMet')} className={LAST_MET_CLASSES} />
          </tr>
        </thead>
        <tbody className="relative block" style={{ height: list.getTotalSize() }} onKeyDown={onKeyDown}>
          {list.getVirtualItems().map(({ key, index, start }) => {
            const person = people[index]
            return (
              person && (
                <PersonRow
                  key={key}
                  top={start}
                  rowIndex={index + 2}
                  person={person}
                  href={hrefOf(person.key)}
                  isOpen={person.key === openKey}
                  isActive={index === activeIndex}
                  isPicked={picked.has(person.key)}
                  isPicking={picked.size > 0}
                  onActivate={activate}
                  onPick={onPick}
                  onAskVoice={onAskVoice}
                />
              )
            )
          })}
        </tbody>
      </table>
    </div>
  )
}

interface SortHeaderProps {
  column: Column
  label: string
  sort: PeopleSort
  className: string
  onSort(sort: PeopleSort): void
}

/** The header of the column that the list follows turns its order round, where the service knows both. */
function SortHeader({ column, label, sort, className, onSort }: SortHeaderProps) {
  const isCurrent = COLUMN_OF[sort] === column
  const Arrow = isCurrent && SORT_DIRECTION[sort] === 'ascending' ? ArrowUp : ArrowDown
  return (
    <th scope="col" aria-sort={isCurrent ? SORT_DIRECTION[sort] : 'none'} className={className}>
      <button
        type="button"
        onClick={() => onSort(sort === 'most' && isCurrent ? 'least' : FIRST_SORT_OF[column])}
        className={cn('rounded-mark text-inherit leading-tight hover:text-tx', isCurrent && 'font-label text-tx')}
      >
        {label}
        {isCurrent && <Arrow aria-hidden className="ms-0.5 inline size-3 align-[-1px]" />}
      </button>
    </th>
  )
}

interface PersonRowProps {
  person: PersonSummary
  href: string
  /** In pixels. */
  top: number
  rowIndex: number
  isOpen: boolean
  /** The one row that Tab reaches. */
  isActive: boolean
  isPicked: boolean
  isPicking: boolean
  onActivate(key: string): void
  onPick(key: string, isPicked: boolean): void
  onAskVoice?(person: PersonSummary): void
}

const PersonRow = memo(function PersonRow(props: PersonRowProps) {
  const { person, href, top, rowIndex, isOpen, isActive, isPicked, isPicking, onActivate, onPick, onAskVoice } = props
  const { t, locale } = useT(peopleWords)
  const { key, name, company, collections, recordingCount, lastMetAt } = person
  const reach = { tabIndex: isActive ? 0 : -1, onFocus: () => onActivate(key) }
  const hasMenu = onAskVoice !== undefined && person.voice?.status !== 'approved' && !person.notPerson
  return (
    <tr
      aria-rowindex={rowIndex}
      style={{ top, height: ROW_HEIGHT }}
      className={cn(
        'group/row absolute inset-x-0 flex items-center gap-3.5 rounded-row px-3 hover:bg-hover has-focus-visible:bg-hover',
        (isOpen || isPicked) && 'bg-here hover:bg-here has-focus-visible:bg-here',
      )}
    >
      <td className="min-w-0 flex-1 ps-12.5">
        <PersonAvatar
          person={person}
          className={cn(
            'absolute inset-y-0 start-3 my-auto group-hover/row:opacity-0 group-has-[button:focus-visible]/row:opacity-0',
            isPicking && 'opacity-0',
          )}
        />
        <Checkbox
          checked={isPicked}
          aria-label={t('select', { name })}
          onCheckedChange={(checked) => onPick(key, checked === true)}
          {...reach}
          className={cn(
            'absolute inset-y-0 start-5.25 z-1 my-auto after:-inset-2.5',
            !isPicking && 'opacity-0 focus-visible:opacity-100 group-hover/row:opacity-100',
          )}
        />
        <span className="flex items-center gap-2">
          <Link
            to={href}
            draggable={false}
            data-row-title
            title={name}
            aria-current={isOpen || undefined}
            {...reach}
            onKeyDown={(event) => {
              if (event.key !== ' ') return
              event.preventDefault()
              onPick(key, !isPicked)
            }}
            // A long name is cut at its own end.
            dir="auto"
            className={cn('min-w-0 truncate', ROW_TITLE_CLASSES)}
          >
            {name}
          </Link>
          <PersonBadges person={person} />
        </span>
        <span className={cn('flex text-small', isOpen || isPicked || company ? 'text-tx2' : 'text-tx3')}>
          <bdi className="truncate">{company?.name ?? t('noCompany')}</bdi>
        </span>
      </td>
      <td className={CHIPS_CLASSES}>
        <RowCollections collections={collections} />
      </td>
      <td className={cn(MEETINGS_CLASSES, 'text-tx2')}>{recordingCount.toLocaleString(locale)}</td>
      <td className={cn(LAST_MET_CLASSES, 'text-tx2')}>
        <span
          className={cn(
            'block truncate',
            hasMenu &&
              'group-hover/row:opacity-0 group-has-[[data-row-menu]:is(:focus-visible,[aria-expanded=true])]/row:opacity-0',
          )}
        >
          {dayLabel(lastMetAt, locale)}
        </span>
        {hasMenu && <VoiceMenu person={person} onAsk={() => onAskVoice(person)} reach={reach} />}
      </td>
    </tr>
  )
})

interface VoiceMenuProps {
  person: PersonSummary
  onAsk(): void
  reach: { tabIndex: number; onFocus(): void }
}

/** Takes the place of the date while the row is pointed at. */
function VoiceMenu({ person, onAsk, reach }: VoiceMenuProps) {
  const { t } = useT(peopleWords)
  const ask = useT(voiceAskWords)
  const { data: profiles } = useVoiceProfiles()
  const menu = useMenuItems()
  const isAsked = person.voice?.status === 'asked'
  const items = isAsked
    ? [
        { label: ask.t('copyNewLink'), icon: Link2, onClick: onAsk },
        ...(canEmailRequest(profiles, person) ? [{ label: ask.t('emailAgain'), icon: Mail, onClick: onAsk }] : []),
      ]
    : [{ label: ask.t(person.voice ? 'askAgain' : 'ask'), icon: Mic, onClick: onAsk }]
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          data-row-menu
          variant="ghost"
          size="icon-sm"
          aria-label={t('actionsFor', { name: person.name })}
          {...reach}
          className="absolute inset-y-0 end-2 z-1 my-auto opacity-0 focus-visible:opacity-100 group-hover/row:opacity-100 aria-expanded:opacity-100"
        >
          <Ellipsis />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" onCloseAutoFocus={menu.onCloseAutoFocus}>
        {menu.drawItems(items)}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

export function PersonBadges({ person: { hidden, notPerson, voice } }: { person: PersonSummary }) {
  const { t } = useT(peopleWords)
  return (
    <>
      {voice?.status === 'approved' && (
        <span className="inline-flex shrink-0 items-center gap-1 font-text text-small text-tx2">
          <Mic className="size-3" />
          {t('voiceBadge')}
        </span>
      )}
      {(hidden || notPerson) && <Badge variant="secondary">{t(notPerson ? 'notPersonBadge' : 'hiddenBadge')}</Badge>}
    </>
  )
}

function RowCollections({ collections: [first, ...others] }: Pick<PersonSummary, 'collections'>) {
  const { t } = useT(peoplePageWords)
  if (!first) return null
  return (
    <>
      <CollectionChip collection={first} />
      {others.length > 0 && (
        <span className="text-small text-tx3">{t('v2SearchMoreCollections', { count: others.length })}</span>
      )}
    </>
  )
}
