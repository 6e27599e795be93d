import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '@renderer/components/ui/Dialog'
import { IconButton } from '@renderer/components/ui/IconButton'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { SearchField } from '@renderer/components/ui/SearchField'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { commonWords, listNames, type MessageKey, useT } from '@renderer/lib/i18n'
import { setTermPackWordHidden, useTermPack } from '@renderer/lib/vocabulary/term-packs'
import type { PackTerm, TermPackDetail, TermPackFamily } from '@shared/cloud/term-packs'
import { groupBy } from '@shared/group-by'
import { foldAccents } from '@shared/text/fold'
import { Eye, EyeOff } from 'lucide-react'
import { useRef, useState } from 'react'
import { packCategoryWords, termPackWords } from './words'

interface TermPackPreviewProps {
  /** It stays while the dialog closes, so that it fades out with its words. */
  family: TermPackFamily
  /** Of the recordings. */
  language: string
  open: boolean
  onOpenChange(open: boolean): void
}

/** The words of one pack. Those that the person does not want can be left out. */
export function TermPackPreview({ family, language, open, onOpenChange }: TermPackPreviewProps) {
  const { t } = useT(termPackWords)
  const common = useT(commonWords)
  const { data: pack, isError, refetch } = useTermPack(family.pack?.id, language)
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent aria-describedby={undefined} className="h-150 max-w-160">
        <DialogHeader>
          <DialogTitle>{t(family.family)}</DialogTitle>
        </DialogHeader>
        {pack ? (
          <PackWords key={pack.id} pack={pack} />
        ) : isError ? (
          <NotificationBanner
            intent="error"
            title={t('previewUnavailable')}
            action={{ label: common.t('tryAgain'), onClick: () => void refetch() }}
          />
        ) : (
          <Skeleton className="h-60" />
        )}
      </DialogContent>
    </Dialog>
  )
}

function PackWords({ pack }: { pack: TermPackDetail }) {
  const { t } = useT(termPackWords)
  const categoryName = useCategoryName()
  const [search, setSearch] = useState('')
  const [failedTerm, setFailedTerm] = useState<string>()
  const found = pack.terms.filter((term) => fits(term, search))
  const groups = [...groupBy(found, ({ category }) => category)]
  const { list, current, jumpTo, listProps } = useGroupInView()
  const shown = (groups.find(([category]) => category === current) ?? groups[0])?.[0]

  async function setHidden(term: string, hidden: boolean) {
    setFailedTerm(undefined)
    try {
      await setTermPackWordHidden(pack.id, term, hidden)
    } catch (error) {
      console.warn('[vocabulary] pack word not changed:', error)
      setFailedTerm(term)
    }
  }

  return (
    <>
      <div className="flex">
        <SearchField label={t('search')} value={search} onChange={setSearch} />
      </div>
      <fieldset aria-label={t('categories')} className="flex flex-wrap gap-1.5">
        {groups.map(([category, terms]) => (
          <Button
            key={category}
            size="sm"
            variant={category === shown ? 'soft' : 'ghost'}
            aria-pressed={category === shown}
            onClick={() => jumpTo(category)}
          >
            {categoryName(category)}
            <span className="text-tx3">{terms.length}</span>
          </Button>
        ))}
      </fieldset>
      {failedTerm && <NotificationBanner intent="error" title={t('hideFailed', { term: failedTerm })} />}
      <div ref={list} {...listProps} className="relative -me-3 min-h-40 flex-1 overflow-y-scroll pe-3">
        {groups.length === 0 && <p className="py-6 text-center text-tx2">{t('nothingFound')}</p>}
        {groups.map(([category, terms]) => (
          <section key={category} data-category={category} aria-label={categoryName(category)} className="pb-5">
            <h3 className="pb-1 font-strong text-small text-tx2">{categoryName(category)}</h3>
            <ul>
              {terms.map((term) => (
                <PackWord key={term.term} term={term} onHide={(hidden) => setHidden(term.term, hidden)} />
              ))}
            </ul>
          </section>
        ))}
        <PackSources pack={pack} />
      </div>
    </>
  )
}

function PackWord({ term: { term, explanation, hidden }, onHide }: { term: PackTerm; onHide(hidden: boolean): void }) {
  const { t } = useT(termPackWords)
  return (
    <li className="flex min-h-10 items-center gap-3">
      <p className="wrap-anywhere min-w-0 flex-1">
        <bdi className={cn('font-label', hidden && 'text-tx3 line-through')}>{term}</bdi>{' '}
        <span className="text-small text-tx2">{explanation}</span>
      </p>
      <IconButton size="sm" label={t(hidden ? 'show' : 'hide', { term })} onClick={() => onHide(!hidden)}>
        {hidden ? <EyeOff /> : <Eye />}
      </IconButton>
    </li>
  )
}

function PackSources({ pack: { sources, attribution, licenceNotes } }: { pack: TermPackDetail }) {
  const { t } = useT(termPackWords)
  const names = sources.map(({ name, licence }) => (licence ? `${name} (${licence})` : name))
  const notes = [names.length > 0 && t('sources', { names: listNames(names) }), ...attribution, licenceNotes]
  return notes.filter(Boolean).map((note) => (
    <p key={String(note)} className="wrap-anywhere text-note text-tx3">
      {note}
    </p>
  ))
}

/** The category at the top of the list, or the one that was chosen last, which may be too short to reach the top. */
function useGroupInView() {
  const list = useRef<HTMLDivElement>(null)
  const [current, setCurrent] = useState<string>()
  const hasJumped = useRef(false)

  function jumpTo(category: string) {
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
    hasJumped.current = true
    setCurrent(category)
    sectionsOf(list.current)
      .find((section) => section.dataset.category === category)
      ?.scrollIntoView({ block: 'start', behavior: isCalm ? 'auto' : 'smooth' })
  }

  function followScroll() {
    if (hasJumped.current) return
    const top = (list.current?.scrollTop ?? 0) + 8
    setCurrent(sectionsOf(list.current).findLast((section) => section.offsetTop <= top)?.dataset.category)
  }

  function forgetJump() {
    hasJumped.current = false
  }

  const listProps = {
    onScroll: followScroll,
    onWheel: forgetJump,
    onPointerDown: forgetJump,
    onKeyDown: forgetJump,
  }
  return { list, current, jumpTo, listProps }
}

function sectionsOf(list: HTMLElement | null): HTMLElement[] {
  return [...(list?.querySelectorAll<HTMLElement>('[data-category]') ?? [])]
}

function useCategoryName() {
  const { t } = useT(packCategoryWords)
  return (category: string) =>
    t(
      Object.hasOwn(packCategoryWords.messages, category)
        ? (category as MessageKey<typeof packCategoryWords>)
        : 'other',
    )
}

function fits({ term, explanation }: PackTerm, search: string): boolean {
  return foldAccents(`${term} ${explanation}`).includes(foldAccents(search.trim()))
}
