import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { cn } from '@renderer/components/ui/cn'
import { ENTRY_CLASSES } from '@renderer/components/ui/floating'
import { Input } from '@renderer/components/ui/Input'
import { Popover, PopoverContent, PopoverTrigger } from '@renderer/components/ui/Popover'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import type { AskScope } from '@renderer/lib/ai/ask-model'
import { collectionSwatch, SWATCH_CLASS } from '@renderer/lib/collections/colors'
import { useCollections } from '@renderer/lib/collections/queries'
import { useT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
import { useTranscripts } from '@renderer/lib/library/queries'
import { nameInList } from '@renderer/lib/reader/display-name'
import { contextBudget } from '@shared/ask/choose'
import { copiesOf } from '@shared/recordings/copies'
import { foldForSearch } from '@shared/text/search'
import { Check, ChevronDown, ChevronLeft, ChevronRight, Globe, Laptop, ListChecks } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { ScopeLabel } from './ScopeBar'
import { askWords } from './words'

const MOST_COLLECTIONS = 8
const MOST_ONLY_HERE = 5
const MOST_LISTED = 50

interface ScopePickerProps {
  scope: AskScope
  onChange(scope: AskScope): void
}

/** What the question is about: everything, a collection, some recordings, or one that is only here. */
export function ScopePicker({ scope, onChange }: ScopePickerProps) {
  const { t } = useT(askWords)
  const [isOpen, setIsOpen] = useState(false)
  const [isPicking, setIsPicking] = useState(false)
  const change = (next: AskScope) => {
    onChange(next)
    setIsOpen(false)
  }
  return (
    <Popover
      open={isOpen}
      onOpenChange={(open) => {
        setIsOpen(open)
        setIsPicking(false)
      }}
    >
      <PopoverTrigger asChild>
        <Button size="sm" title={t('v2AskScopeChange')} className="max-w-full">
          <ScopeLabel scope={scope} />
          <ChevronDown aria-hidden className="size-3.5 text-tx3" />
        </Button>
      </PopoverTrigger>
      <PopoverContent align="start" aria-label={t('v2AskScopeChange')} className="w-90 p-1.5">
        {isPicking ? (
          <SourcePicker
            picked={scope.kind === 'pick' ? scope.ids : []}
            onBack={() => setIsPicking(false)}
            onDone={(ids) => change(ids.length > 0 ? { kind: 'pick', ids } : { kind: 'everything' })}
          />
        ) : (
          <Scopes scope={scope} onChange={change} onPick={() => setIsPicking(true)} />
        )}
      </PopoverContent>
    </Popover>
  )
}

function Scopes({ scope, onChange, onPick }: ScopePickerProps & { onPick(): void }) {
  const { t } = useT(askWords)
  const [query, setQuery] = useState('')
  const matches = (name: string) => foldForSearch(name).includes(foldForSearch(query.trim()))
  const collections = useCollections()
    .collections.filter(({ name, archived_at, deleted_at }) => !archived_at && !deleted_at && matches(name))
    .slice(0, MOST_COLLECTIONS)
  const onlyHere = (useTranscripts().data ?? [])
    .filter((recording) => copiesOf(recording).onlyHere && recording.fileName && matches(recording.fileName))
    .slice(0, MOST_ONLY_HERE)
  const hasEverything = matches(t('v2AskScopeEverything'))

  return (
    <>
      <SearchField value={query} onChange={setQuery} />
      <div className="max-h-[min(60vh,420px)] overflow-y-auto">
        {hasEverything && (
          <Entry isChosen={scope.kind === 'everything'} onClick={() => onChange({ kind: 'everything' })}>
            <Globe aria-hidden className="size-4 text-tx2" />
            {t('v2AskScopeEverything')}
          </Entry>
        )}
        {collections.map(({ id, name, color, memberCount: count }) => (
          <Entry
            key={id}
            isChosen={scope.kind === 'collection' && scope.collectionId === id}
            onClick={() => onChange({ kind: 'collection', collectionId: id, name, color, count })}
          >
            <span className={cn('mx-1 size-2 shrink-0 rounded-[2px]', SWATCH_CLASS[collectionSwatch({ id, color })])} />
            <bdi className="truncate">{name}</bdi>
            <span className="ms-auto text-small text-tx3 tabular-nums">{count}</span>
          </Entry>
        ))}
        {onlyHere.length > 0 && <h3 className="px-2.5 pt-2 pb-1 text-note text-tx3">{t('v2AskScopeOnlyHere')}</h3>}
        {onlyHere.map((recording) => (
          <Entry
            key={recording.id}
            isChosen={scope.kind === 'local' && scope.transcriptId === recording.id}
            onClick={() => onChange({ kind: 'local', transcriptId: recording.id, title: nameInList(recording) })}
          >
            <Laptop aria-hidden className="size-4 shrink-0 text-tx2" />
            <bdi className="truncate">{nameInList(recording)}</bdi>
          </Entry>
        ))}
        {!hasEverything && collections.length + onlyHere.length === 0 && (
          <p className="px-2.5 py-3 text-small text-tx2">{t('v2AskScopeNothing')}</p>
        )}
      </div>
      <div className="mx-2.5 my-1.5 h-px bg-fill" />
      <Entry isChosen={false} onClick={onPick}>
        <ListChecks aria-hidden className="size-4 text-tx2" />
        {t('v2AskScopePick')}
        <ChevronRight aria-hidden className="ms-auto size-3.5 text-tx3 rtl:-scale-x-100" />
      </Entry>
    </>
  )
}

interface SourcePickerProps {
  picked: readonly string[]
  onBack(): void
  onDone(ids: string[]): void
}

/** Recordings of the account, with how much of them an answer can be read from. */
function SourcePicker({ picked, onBack, onDone }: SourcePickerProps) {
  const { t } = useT(askWords)
  const [query, setQuery] = useState('')
  const [ids, setIds] = useState(picked)
  const recordings = (useTranscripts().data ?? []).filter(canBeAsked)
  const searched = foldForSearch(query.trim())
  const listed = recordings.filter(({ fileName }) => foldForSearch(fileName).includes(searched)).slice(0, MOST_LISTED)
  const { effectiveMode, percentage } = contextBudget(recordings.filter(({ id }) => ids.includes(id)))
  const toggle = (id: string) => setIds(ids.includes(id) ? ids.filter((each) => each !== id) : [...ids, id])

  return (
    <>
      <SearchField value={query} onChange={setQuery} />
      <ul className="max-h-[min(30vh,280px)] overflow-y-auto">
        {listed.map((recording) => (
          <li key={recording.id}>
            {/* biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is inside */}
            <label className={cn(ENTRY_CLASSES, 'hover:bg-hover')}>
              <Checkbox checked={ids.includes(recording.id)} onCheckedChange={() => toggle(recording.id)} />
              <bdi className="truncate">{recording.fileName ? nameInList(recording) : t('v2AskUntitled')}</bdi>
            </label>
          </li>
        ))}
        {listed.length === 0 && <li className="px-2.5 py-3 text-small text-tx2">{t('v2AskScopeNothing')}</li>}
      </ul>
      <div className="flex flex-col gap-2 px-2.5 pt-3 pb-1.5">
        <p className="flex justify-between gap-3 text-small">
          <span className="font-label">{t('v2AskRecordingCount', { count: ids.length })}</span>
          <span className="text-tx2">{t(effectiveMode === 'full' ? 'v2AskReadWhole' : 'v2AskReadSearched')}</span>
        </p>
        <ProgressBar value={percentage} aria-hidden />
        <div className="mt-1 flex justify-between">
          <Button size="sm" variant="ghost" onClick={onBack}>
            <ChevronLeft aria-hidden className="size-3.5 rtl:-scale-x-100" />
            {t('v2AskScopeBack')}
          </Button>
          <Button size="sm" variant="main" onClick={() => onDone([...ids])}>
            {t('v2AskScopeDone')}
          </Button>
        </div>
      </div>
    </>
  )
}

function canBeAsked(recording: Transcript): boolean {
  const isPrivate = recording.syncScope === 'private' || recording.syncScope === 'local'
  return copiesOf(recording).inAccount !== null && !isPrivate && recording.status === 'completed'
}

function SearchField({ value, onChange }: { value: string; onChange(value: string): void }) {
  const { t } = useT(askWords)
  return (
    <Input
      type="search"
      aria-label={t('v2AskScopeSearch')}
      placeholder={t('v2AskScopeSearch')}
      value={value}
      onChange={({ target }) => onChange(target.value)}
      className="mb-1.5"
    />
  )
}

function Entry({ isChosen, onClick, children }: { isChosen: boolean; onClick(): void; children: ReactNode }) {
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      className={cn(ENTRY_CLASSES, 'w-full text-start hover:bg-hover aria-pressed:bg-here')}
      onClick={onClick}
    >
      {children}
      {isChosen && <Check aria-hidden className="ms-auto size-4 shrink-0" />}
    </button>
  )
}
