import { useSourceLabel } from '@renderer/components/library/rows'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { Input } from '@renderer/components/ui/Input'
import { liveCollections } from '@renderer/lib/collections/lists'
import { useCollections } from '@renderer/lib/collections/queries'
import { useT } from '@renderer/lib/i18n'
import { isEscape } from '@renderer/lib/keys'
import { type LibraryItem, peopleByCount } from '@renderer/lib/library-list/items'
import {
  KEPT_FILTERS,
  LIBRARY_LAYOUTS,
  type LibraryState,
  SOURCE_KINDS,
  STATUS_GROUPS,
} from '@renderer/lib/library-list/state'
import { usePeopleList } from '@renderer/lib/people/queries'
import { CalendarDays, Check, ChevronDown, List, Search, Table2, X } from 'lucide-react'
import { useState } from 'react'
import { libraryPageWords } from './words'

const LAYOUT_ICONS = { list: List, table: Table2, week: CalendarDays }

/** The others are found by typing their name into the search field. */
const MOST_PEOPLE = 40

interface LibraryFiltersProps {
  state: LibraryState
  change(changes: Partial<LibraryState>): void
  onText(text: string): void
  items: readonly LibraryItem[]
}

export function LibraryFilters({ state, change, onText, items }: LibraryFiltersProps) {
  const { t, locale } = useT(libraryPageWords)
  const sourceLabel = useSourceLabel()
  const { collections } = useCollections()
  const live = liveCollections(collections)
  // It may have been archived since it was chosen.
  const chosen = collections.filter((each) => each.id === state.collection && !live.includes(each))
  const any = { value: 'any', label: t('v2LibraryAny') }

  return (
    <div className="flex flex-wrap items-center gap-2 pb-2">
      <SearchField text={state.q} onText={onText} />
      <FilterChip
        label={t('v2LibraryFilterSource')}
        value={state.source}
        choices={() => [any, ...SOURCE_KINDS.map((source) => ({ value: source, label: sourceLabel(source) }))]}
        onChoose={(source) => change({ source: source as LibraryState['source'] })}
      />
      {!state.collectionScope && (
        <FilterChip
          label={t('v2LibraryFilterCollection')}
          value={state.collection}
          choices={() => [
            any,
            { value: 'none', label: t('v2LibraryNoCollection') },
            ...[...live, ...chosen].map(({ id, name }) => ({ value: id, label: name })),
          ]}
          onChoose={(collection) => change({ collection })}
        />
      )}
      <FilterChip
        label={t('v2LibraryFilterPerson')}
        value={state.person ?? 'any'}
        choices={() => [
          any,
          ...peopleByCount(items, locale)
            .slice(0, MOST_PEOPLE)
            .map(({ name }) => ({ value: name, label: name })),
        ]}
        onChoose={(name) => change({ person: name === 'any' ? null : name, otherNames: [] })}
      />
      <FilterChip
        label={t('v2LibraryFilterStatus')}
        value={state.status}
        choices={() => [
          any,
          ...STATUS_GROUPS.map((status) => ({ value: status, label: t('v2LibraryStatus', { status }) })),
        ]}
        onChoose={(status) => change({ status: status as LibraryState['status'] })}
      />
      <FilterChip
        label={t('v2LibraryFilterKept')}
        value={state.kept}
        choices={() => [any, ...KEPT_FILTERS.map((kept) => ({ value: kept, label: t('v2LibraryKept', { kept }) }))]}
        onChoose={(kept) => change({ kept: kept as LibraryState['kept'] })}
      />
      {state.company && <CompanyChip domain={state.company} onClear={() => change({ company: null })} />}
      <fieldset className="ms-auto flex rounded-[10px] bg-muted p-0.75" aria-label={t('v2LibraryLayouts')}>
        {LIBRARY_LAYOUTS.map((layout) => {
          const Icon = LAYOUT_ICONS[layout]
          const label = t('v2LibraryLayout', { layout })
          return (
            <button
              key={layout}
              type="button"
              title={label}
              aria-label={label}
              aria-pressed={state.layout === layout}
              onClick={() => change({ layout, week: null })}
              className="grid h-7.5 w-10 place-items-center rounded-chip text-tx2 transition hover:text-tx aria-pressed:bg-raise aria-pressed:text-tx aria-pressed:shadow-knob"
            >
              <Icon className="size-4" />
            </button>
          )
        })}
      </fieldset>
    </div>
  )
}

function SearchField({ text, onText }: { text: string; onText(text: string): void }) {
  const { t } = useT(libraryPageWords)
  return (
    <span className="relative w-59 max-w-full">
      <Search className="pointer-events-none absolute inset-s-3 top-2.5 size-4 text-tx3" />
      <Input
        type="search"
        value={text}
        placeholder={t('v2LibrarySearch')}
        aria-label={t('v2LibrarySearch')}
        onChange={({ currentTarget }) => onText(currentTarget.value)}
        onKeyDown={(event) => {
          if (!isEscape(event.nativeEvent) || !text) return
          event.stopPropagation()
          onText('')
        }}
        className="ps-9"
      />
    </span>
  )
}

function CompanyChip({ domain, onClear }: { domain: string; onClear(): void }) {
  const { t } = useT(libraryPageWords)
  const { companies } = usePeopleList('recent', { company: domain })
  return (
    <Button variant="outline" onClick={onClear} title={t('v2LibraryAllCompanies')}>
      <bdi>{companies.find(({ key }) => key === domain)?.name ?? domain}</bdi>
      <X className="size-3.5" />
    </Button>
  )
}

interface FilterChipProps {
  label: string
  /** `any` narrows nothing. */
  value: string
  choices(): { value: string; label: string }[]
  onChoose(value: string): void
}

function FilterChip({ label, value, choices, onChoose }: FilterChipProps) {
  const [isOpen, setIsOpen] = useState(false)
  const isOn = value !== 'any'
  // Thousands of names are only counted for an open menu, or for the name of what is chosen.
  const shown = isOpen || isOn ? choices() : []
  const chosen = shown.find((choice) => choice.value === value)?.label ?? value
  return (
    <DropdownMenu open={isOpen} onOpenChange={setIsOpen}>
      <DropdownMenuTrigger asChild>
        <Button
          variant="outline"
          data-filter={label}
          aria-label={isOn ? `${label}: ${chosen}` : undefined}
          className={cn('max-w-56 px-3', isOn && 'bg-here')}
        >
          {isOn && <Check className="size-3.5" />}
          <bdi className="truncate">{isOn ? chosen : label}</bdi>
          <ChevronDown className="size-3.5 text-tx3" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" className="max-h-96">
        {/* The menu also reports a click on what is chosen already, which may be a person with several names. */}
        <DropdownMenuRadioGroup value={value} onValueChange={(next) => next !== value && onChoose(next)}>
          {shown.map((choice) => (
            <DropdownMenuRadioItem key={choice.value} value={choice.value}>
              <bdi className="truncate">{choice.label}</bdi>
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
