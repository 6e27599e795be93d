import { ListAndPanel, usePageRoom } from '@renderer/components/page/ListAndPanel'
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { SelectionDock } from '@renderer/components/page/SelectionDock'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { SearchField } from '@renderer/components/ui/SearchField'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { friendlyErrorMessage } from '@renderer/lib/errors'
import { commonWords, useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { matchesQuery } from '@renderer/lib/people/model'
import { usePeopleList, useTidySuggestions } from '@renderer/lib/people/queries'
import type { PeopleSort, PersonCompany, PersonSummary } from '@shared/cloud/people'
import { collapseSpaces } from '@shared/summary/answer-text'
import { foldWords } from '@shared/text/fold'
import { ArrowLeft, CloudOff, Eye, EyeOff, GitMerge, Sparkles } from 'lucide-react'
import { useCallback, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { BulkMergeDialog } from './BulkMergeDialog'
import { PeopleList } from './PeopleList'
import { PersonActivityColumn } from './PersonActivity'
import { PanelForm } from './PersonForms'
import { PersonPanel } from './PersonPanel'
import { TidyUpCard } from './TidyUpCard'
import { type PeopleActions, usePeopleActions } from './use-people-actions'
import { peoplePageWords, peopleWords } from './words'

export default function PeoplePage() {
  const { t } = useT(peopleWords)
  const page = useT(peoplePageWords)
  const room = usePageRoom()
  const address = usePeopleAddress()
  const { sort, company, isHidden, isTidying } = address
  const [search, setSearch] = useState('')
  const query = useDeferredValue(search)
  const view = isHidden ? 'hidden' : 'active'
  const listName = `people ${sort} ${view} ${company}`
  const list = usePeopleList(sort, { company, view, loadAll: query.trim() !== '' })
  const { people, companies } = list
  const shown = useMemo(() => people.filter((person) => matchesQuery(person, query)), [people, query])
  const selection = useSelection(shown, view)
  const actions = usePeopleActions(address.select)
  const tidy = useTidySuggestions().data ?? []
  const first = useFirstOf(people)

  const isPicked = address.person !== null || isTidying
  const openKey = isTidying ? null : (address.person ?? (room.isNarrow ? null : first))
  const isPanelAlone = room.isNarrow && isPicked
  const openCompany = company ? (companies.find(({ key }) => key === company) ?? { key: company, name: company }) : null
  function subtitle() {
    if (list.matching === 0) return null
    if (openCompany) return t('countOfCompany', { count: list.matching, company: openCompany.name })
    return t(isHidden ? 'countHidden' : 'count', { count: list.matching })
  }

  const rows = (
    <>
      {(openCompany || isHidden) && <ViewBar key={company} company={openCompany} actions={actions} />}
      {people.length > 0 && (
        <div className="flex flex-wrap items-center gap-3 pb-3">
          <SearchField label={t('search')} value={search} onChange={setSearch} />
          <SortToolbar sort={sort} onSort={address.setSort} />
        </div>
      )}
      {!isHidden && !company && search === '' && tidy.length > 0 && (
        <TidyRow count={tidy.length} isOpen={isTidying} href={address.hrefOf({ tidy: '1', person: null })} />
      )}
      <ListState list={list} search={query} isHidden={isHidden} hasRows={shown.length > 0} />
      {shown.length > 0 && (
        <PeopleList
          // Another order starts at its top.
          key={listName}
          name={listName}
          people={shown}
          sort={sort}
          openKey={openKey}
          picked={selection.keys}
          hrefOf={address.personHref}
          onSort={address.setSort}
          onPick={selection.pick}
          canLoadMore={list.canLoadMore}
          onLoadMore={() => void list.loadMore()}
        />
      )}
    </>
  )
  const panel = isTidying ? (
    <TidyUpCard suggestions={tidy} actions={actions} />
  ) : (
    openKey !== null && (
      <PersonPanel
        personKey={openKey}
        people={people}
        companies={companies}
        actions={actions}
        companyHref={address.companyHref}
        hasActivity={!room.isWide}
      />
    )
  )

  return (
    <PageTemplate
      fillsHeight
      maxWidth="window"
      noHeader={isPanelAlone}
      title={page.t('v2ShellPeople')}
      subtitle={subtitle()}
      actions={
        list.hiddenCount > 0 &&
        !isHidden && (
          <Button asChild variant="ghost">
            <Link to="/people?view=hidden">{t('showHidden', { count: list.hiddenCount })}</Link>
          </Button>
        )
      }
    >
      <ListAndPanel
        room={room}
        list={rows}
        panel={panel}
        panelLabel={people.find(({ key }) => key === openKey)?.name ?? page.t('v2ShellPeople')}
        third={openKey !== null && <PersonActivityColumn personKey={openKey} />}
        isPicked={isPicked}
        back={{ label: page.t('v2ShellPeople'), onBack: () => address.go({ person: null, tidy: null }) }}
      />
      {selection.people.length > 0 && !isPanelAlone && <SelectionBar selection={selection} actions={actions} />}
    </PageTemplate>
  )
}

type AddressChanges = Partial<Record<'person' | 'company' | 'tidy' | 'sort' | 'view', string | null>>

const SORTS: readonly string[] = ['most', 'least', 'az'] satisfies PeopleSort[]

/** What the page shows stands in its address, so that a link, a reload and Back lead there. */
function usePeopleAddress() {
  const [params] = useSearchParams()
  const goTo = useGoTo()
  const search = params.toString()
  const hrefOf = useCallback(
    (changes: AddressChanges) => {
      const next = new URLSearchParams(search)
      for (const [name, value] of Object.entries(changes)) {
        if (value) next.set(name, value)
        else next.delete(name)
      }
      const query = next.toString().replaceAll('+', '%20')
      return query ? `/people?${query}` : '/people'
    },
    [search],
  )
  const sort = params.get('sort') ?? ''
  const isTidying = params.has('tidy')
  const go = (changes: AddressChanges) => goTo(hrefOf(changes), { replace: true })
  /** After a change. Whoever tidies up stays there, and whoever has left the page is not called back. */
  const select = (key: string) => !isTidying && go({ person: key })
  const latestSelect = useRef<typeof select>(null)
  useEffect(() => {
    latestSelect.current = select
    return () => {
      latestSelect.current = null
    }
  })
  return {
    person: params.get('person'),
    company: params.get('company'),
    sort: SORTS.includes(sort) ? (sort as PeopleSort) : ('recent' as const),
    isHidden: params.get('view') === 'hidden',
    isTidying,
    hrefOf,
    go,
    personHref: useCallback((key: string) => hrefOf({ person: key, tidy: null }), [hrefOf]),
    companyHref: (key: string) => `/people?company=${encodeURIComponent(key)}`,
    setSort: (next: PeopleSort) => go({ sort: next === 'recent' ? null : next }),
    select: useCallback((key: string) => void latestSelect.current?.(key), []),
  }
}

/** Beside the list somebody is always open: until one is picked, whoever was at its top when it was first shown. */
function useFirstOf(people: readonly PersonSummary[]): string | null {
  const [first, setFirst] = useState<string | null>(null)
  const isListed = people.some(({ key }) => key === first)
  const shown = isListed ? first : (people[0]?.key ?? null)
  if (shown !== first) setFirst(shown)
  return shown
}

/**
 * Only those in view count: whoever a search has hidden is neither merged nor hidden with the others. Whoever was picked
 * among the active is not picked among the hidden.
 */
function useSelection(shown: readonly PersonSummary[], view: string) {
  const [keys, setKeys] = useState<ReadonlySet<string>>(() => new Set())
  const [pickedIn, setPickedIn] = useState(view)
  if (pickedIn !== view) {
    setPickedIn(view)
    setKeys(new Set())
  }
  return {
    keys,
    people: useMemo(() => shown.filter(({ key }) => keys.has(key)), [shown, keys]),
    pick: useCallback((key: string, isPicked: boolean) => {
      setKeys((before) => new Set(isPicked ? [...before, key] : [...before].filter((each) => each !== key)))
    }, []),
    clear: useCallback(() => setKeys(new Set()), []),
  }
}

function SortToolbar({ sort, onSort }: { sort: PeopleSort; onSort(sort: PeopleSort): void }) {
  const { t } = useT(peopleWords)
  return (
    <SegmentedControl
      aria-label={t('sortLabel')}
      value={sort === 'least' ? 'most' : sort}
      onValueChange={onSort}
      className="ms-auto"
    >
      <Segment value="recent">{t('sortRecent')}</Segment>
      <Segment value="most">{t('sortMost')}</Segment>
      <Segment value="az">{t('sortNames')}</Segment>
    </SegmentedControl>
  )
}

/** Recordings are found by their guests' addresses, and a company that was typed has none. */
function isMailDomain(companyKey: string): boolean {
  return companyKey.includes('.')
}

/** The way back from a part of the list, and what can be done with a company. */
function ViewBar({ company, actions }: { company: PersonCompany | null; actions: PeopleActions }) {
  const { t } = useT(peopleWords)
  const [name, setName] = useState<string | null>(null)
  const renameButton = useRef<HTMLButtonElement>(null)
  function closeForm() {
    setName(null)
    requestAnimationFrame(() => takeLostFocus(renameButton.current))
  }
  return (
    <div className="-ms-3 mb-3">
      <div className="flex flex-wrap">
        <Button asChild variant="ghost">
          <Link to="/people">
            <ArrowLeft className="rtl:-scale-x-100" />
            {t('backToAll')}
          </Link>
        </Button>
        {company && (
          <>
            {isMailDomain(company.key) && (
              <Button asChild variant="ghost" className="max-w-full">
                <Link to={`${PLACES.all.href}?company=${encodeURIComponent(company.key)}`}>
                  <span className="truncate">{t('meetingsWith', { company: company.name })}</span>
                </Link>
              </Button>
            )}
            <Button ref={renameButton} variant="ghost" onClick={() => setName(company.name)}>
              {t('renameCompany')}
            </Button>
          </>
        )}
      </div>
      {company && name !== null && (
        <div className="ms-3 mt-2 max-w-90">
          <PanelForm
            label={t('renameCompanyLabel', { company: company.name })}
            value={name}
            submitLabel={t('save')}
            canSubmit={foldWords(name) !== ''}
            onChange={setName}
            onSubmit={() => actions.doRenameCompany(company, collapseSpaces(name))}
            onClose={closeForm}
          />
        </div>
      )}
    </div>
  )
}

function TidyRow({ count, isOpen, href }: { count: number; isOpen: boolean; href: string }) {
  const { t } = useT(peopleWords)
  return (
    <Link
      to={href}
      aria-current={isOpen || undefined}
      className={cn(
        '-mx-3 mb-2 flex h-14 shrink-0 items-center gap-3.5 rounded-row px-3 hover:bg-hover',
        isOpen && 'bg-here',
      )}
    >
      <span className="grid size-9 place-items-center rounded-round bg-aibg text-aitx">
        <Sparkles />
      </span>
      <span className="min-w-0">
        <span className="block font-label">{t('tidyTitle', { count })}</span>
        <span className="block truncate text-small text-tx2">{t('tidyRow')}</span>
      </span>
    </Link>
  )
}

interface ListStateProps {
  list: ReturnType<typeof usePeopleList>
  search: string
  isHidden: boolean
  hasRows: boolean
}

/** What stands in place of the rows, or above them when they may be out of date. */
function ListState({ list, search, isHidden, hasRows }: ListStateProps) {
  const { t } = useT(peopleWords)
  const common = useT(commonWords)
  const tryAgain = { label: common.t('tryAgain'), onClick: () => void list.refetch(), loading: list.isFetching }
  if (hasRows) {
    return (
      list.error && (
        <NotificationBanner intent="info" icon={CloudOff} title={t('stale')} action={tryAgain} className="mb-2" />
      )
    )
  }
  if (list.isLoading || (search && list.hasMore && !list.error)) return <RowPlaceholders />
  const centred = 'my-auto pb-[12%]'
  if (list.error) {
    return (
      <EmptyState
        role="alert"
        title={t('failed')}
        description={friendlyErrorMessage(list.error)}
        action={
          <Button loading={tryAgain.loading} onClick={tryAgain.onClick}>
            {tryAgain.label}
          </Button>
        }
        className={centred}
      />
    )
  }
  if (search.trim())
    return <EmptyState role="status" title={t('emptySearch', { search: search.trim() })} className={centred} />
  if (isHidden) return <EmptyState title={t('emptyHidden')} className={centred} />
  const record = (
    <Button asChild>
      <Link to={PLACES.record.href}>{t('emptyAction')}</Link>
    </Button>
  )
  return <EmptyState accent title={t('emptyTitle')} description={t('emptyBody')} action={record} className={centred} />
}

function RowPlaceholders() {
  const { t } = useT(commonWords)
  return (
    <div role="status" aria-label={t('loading')} className="overflow-hidden pt-9">
      {['w-40', 'w-32', 'w-48', 'w-36', 'w-44', 'w-28'].map((width) => (
        <div key={width} className="flex h-14.25 items-center gap-3.5">
          <Skeleton className="size-9 rounded-round" />
          <Skeleton className={width} />
        </div>
      ))}
    </div>
  )
}

interface SelectionBarProps {
  selection: ReturnType<typeof useSelection>
  actions: PeopleActions
}

function SelectionBar({ selection: { people, clear }, actions }: SelectionBarProps) {
  const { t } = useT(peopleWords)
  const [isMerging, setMerging] = useState(false)
  const isHidden = people.every(({ hidden, notPerson }) => hidden || notPerson)
  async function changeVisibility(hidden: boolean) {
    if (await actions.doVisibility(people, { hidden, notPerson: false })) clear()
  }
  return (
    <>
      <SelectionDock
        label={t('selectedPeople')}
        count={t('selected', { count: people.length })}
        clearLabel={t('clearSelection')}
        onClear={clear}
      >
        {people.length > 1 && (
          <Button variant="ghost" onClick={() => setMerging(true)}>
            <GitMerge />
            {t('merge')}
          </Button>
        )}
        <Button variant="ghost" onClick={() => changeVisibility(!isHidden)}>
          {isHidden ? <Eye /> : <EyeOff />}
          {t(isHidden ? 'show' : 'hide')}
        </Button>
      </SelectionDock>
      {isMerging && (
        <BulkMergeDialog
          people={people}
          onMerge={async (into, options) => {
            await actions.doBulkMerge(people, into, options)
            clear()
          }}
          onClose={() => setMerging(false)}
        />
      )}
    </>
  )
}
