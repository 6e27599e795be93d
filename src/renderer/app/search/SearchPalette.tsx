import { ErrorBoundary } from '@renderer/components/page/ErrorBoundary'
import { Dialog, DialogContent, DialogTitle } from '@renderer/components/ui/Dialog'
import { Kbd } from '@renderer/components/ui/Kbd'
import { useT } from '@renderer/lib/i18n'
import { isComposing } from '@renderer/lib/keys'
import { usePageFocusAfter } from '@renderer/lib/navigation/page-focus'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { Search } from 'lucide-react'
import { type KeyboardEvent, useId, useState } from 'react'
import { frameWords } from '../words'
import { type SearchResult, useSearchGroups } from './use-search-groups'

export function SearchPalette({ open, onClose }: { open: boolean; onClose(): void }) {
  const { t } = useT(frameWords)
  const goTo = useGoTo()
  const focus = usePageFocusAfter()

  function pick({ href }: SearchResult) {
    focus.leaveForPage()
    onClose()
    goTo(href)
  }

  return (
    <Dialog open={open} onOpenChange={onClose}>
      <DialogContent
        hideClose
        aria-describedby={undefined}
        onCloseAutoFocus={focus.onCloseAutoFocus}
        className="mt-[min(14vh,120px)] max-h-[min(70%,520px)] max-w-140 gap-0 overflow-hidden p-1.5"
      >
        <DialogTitle className="sr-only">{t('searchOpen')}</DialogTitle>
        <ErrorBoundary>
          <Palette onPick={pick} />
        </ErrorBoundary>
      </DialogContent>
    </Dialog>
  )
}

function Palette({ onPick }: { onPick(result: SearchResult): void }) {
  const { t } = useT(frameWords)
  const listId = useId()
  const [query, setQuery] = useState('')
  // By address, so that a list that arrives or changes never moves the mark to something else.
  const [markedHref, setMarkedHref] = useState<string | null>(null)
  const { groups, pending } = useSearchGroups(query)
  const results = groups.flatMap((group) => group.results)
  const marked = results.find(({ href }) => href === markedHref) ?? results[0]
  const idOf = (result: SearchResult) => `${listId}-${result.href}`

  function onKeyDown(event: KeyboardEvent) {
    if (!marked || isComposing(event.nativeEvent)) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    const next = step && results.at((results.indexOf(marked) + step) % results.length)
    if (next) {
      setMarkedHref(next.href)
      document.getElementById(idOf(next))?.scrollIntoView({ block: 'nearest' })
    } else if (event.key === 'Enter') {
      onPick(marked)
    } else {
      return
    }
    event.preventDefault()
  }

  return (
    <>
      <div className="flex h-12 shrink-0 items-center gap-3 px-3">
        <Search className="size-4.5 text-tx3" />
        <input
          role="combobox"
          aria-expanded={results.length > 0}
          aria-controls={listId}
          aria-autocomplete="list"
          aria-activedescendant={marked && idOf(marked)}
          aria-label={t('searchOpen')}
          placeholder={t('searchPlaceholder')}
          spellCheck={false}
          value={query}
          onChange={(event) => {
            setQuery(event.target.value)
            setMarkedHref(null)
          }}
          onKeyDown={onKeyDown}
          className="h-full min-w-0 flex-1 text-head outline-none placeholder:text-tx3"
        />
      </div>
      <div
        id={listId}
        role="listbox"
        tabIndex={-1}
        aria-label={t('searchOpen')}
        className="min-h-0 scroll-pt-8 overflow-y-auto outline-none"
      >
        {groups.map(({ title, results }) => (
          // biome-ignore lint/a11y/useSemanticElements: a group of options is no group of form fields
          <div key={title} role="group" aria-label={title}>
            <div aria-hidden className="px-3 pt-2 pb-1 text-note text-tx3">
              {title}
            </div>
            {results.map((result) => (
              <Option
                key={result.href}
                id={idOf(result)}
                result={result}
                isMarked={result === marked}
                onMark={() => setMarkedHref(result.href)}
                onPick={() => onPick(result)}
              />
            ))}
          </div>
        ))}
      </div>
      <p role="status" className="px-3 pt-2 pb-4 text-tx2 empty:p-0">
        {results.length === 0 && !pending && t('searchNothing')}
      </p>
    </>
  )
}

interface OptionProps {
  id: string
  result: SearchResult
  isMarked: boolean
  onMark(): void
  onPick(): void
}

function Option({ id, result: { icon: Icon, label, detail }, isMarked, onMark, onPick }: OptionProps) {
  const { t } = useT(frameWords)
  return (
    <button
      type="button"
      role="option"
      id={id}
      tabIndex={-1}
      aria-selected={isMarked}
      onPointerMove={onMark}
      onClick={onPick}
      className="flex h-9.5 w-full items-center gap-3 rounded-control px-3 aria-selected:bg-here"
    >
      <Icon className="text-tx3" />
      <bdi className="truncate">{label}</bdi>
      {detail && <bdi className="max-w-1/3 shrink-0 truncate text-small text-tx3">{detail}</bdi>}
      {isMarked && (
        <Kbd aria-hidden className="ms-auto">
          {t('searchEnter')}
        </Kbd>
      )}
    </button>
  )
}
