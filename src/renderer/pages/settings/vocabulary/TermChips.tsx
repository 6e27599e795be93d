import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { Sparkles, X } from 'lucide-react'
import { type MouseEvent, useState } from 'react'
import { vocabularyWords } from './words'

const FEW = 24

interface TermChipsProps {
  terms: readonly string[]
  isLearned(term: string): boolean
  /** Said of the term beside it. */
  noteOf?(term: string): string | undefined
  onRemove(term: string): unknown
}

/** Terms, each with its button to remove it. Of a long list only the first ones are shown until asked. */
export function TermChips({ terms, isLearned, noteOf, onRemove }: TermChipsProps) {
  const { t } = useT(vocabularyWords)
  const [showsAll, setShowsAll] = useState(false)
  if (terms.length === 0) return null

  function remove(term: string, { currentTarget }: MouseEvent) {
    const chip = currentTarget.closest('li')
    const next = chip?.nextElementSibling ?? chip?.previousElementSibling
    next?.querySelector('button')?.focus()
    onRemove(term)
  }

  return (
    <ul className="flex flex-wrap items-center gap-1.5">
      {terms.slice(0, showsAll ? undefined : FEW).map((term) => (
        <li
          key={term}
          title={noteOf?.(term)}
          className="flex min-h-7 min-w-0 items-center gap-1 rounded-chip bg-muted ps-2.5 pe-0.5"
        >
          {isLearned(term) && <Sparkles aria-hidden className="size-3.5 shrink-0 text-ai" />}
          <bdi className="wrap-anywhere">{term}</bdi>
          {noteOf?.(term) && <span className="sr-only">{noteOf(term)}</span>}
          <button
            type="button"
            aria-label={t('settingsDictRemove', { term })}
            onClick={(event) => remove(term, event)}
            className="grid size-6 shrink-0 place-items-center rounded-mark text-tx3 hover:text-tx"
          >
            <X className="size-3.5" />
          </button>
        </li>
      ))}
      {terms.length > FEW && (
        <li>
          <Button variant="ghost" size="sm" onClick={() => setShowsAll(!showsAll)}>
            {showsAll ? t('settingsDictFewer') : t('settingsDictMore', { count: terms.length - FEW })}
          </Button>
        </li>
      )}
    </ul>
  )
}
