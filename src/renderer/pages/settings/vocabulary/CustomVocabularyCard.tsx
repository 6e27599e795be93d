import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Input } from '@renderer/components/ui/Input'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { commonWords, useT } from '@renderer/lib/i18n'
import {
  addLeftoverTerms,
  addListToAccountDictionary,
  addToAccountDictionary,
  answerLearnedTerm,
  forgetLeftoverTerms,
  isLearnedTerm,
  removeFromAccountDictionary,
  useAccountVocabulary,
  useLeftoverTerms,
} from '@renderer/lib/vocabulary/account-vocabulary'
import { decodeTermFile, downloadTerms, splitTermList } from '@renderer/lib/vocabulary/term-list'
import type { AccountVocabulary } from '@shared/cloud/vocabulary'
import { joinSentences } from '@shared/text/sentences'
import { Download, Upload } from 'lucide-react'
import { type ChangeEvent, type ClipboardEvent, type FormEvent, useId, useRef, useState } from 'react'
import { SettingsCard } from '../SettingsCard'
import { TermChips } from './TermChips'
import { vocabularyWords } from './words'

/** The personal dictionary. `own` leaves out what was learned, where that has a card of its own. */
export function CustomVocabularyCard({ variant }: { variant?: 'own' }) {
  const { t } = useT(vocabularyWords)
  const common = useT(commonWords)
  const { data: vocabulary, isError, refetch } = useAccountVocabulary()
  if (!vocabulary) {
    const retry = isError && <Button onClick={() => refetch()}>{common.t('tryAgain')}</Button>
    return (
      <SettingsCard
        title={t('settingsDictTitle')}
        note={t(isError ? 'settingsDictUnavailable' : 'settingsDictNote')}
        control={retry}
      >
        {!isError && <Skeleton className="h-20" />}
      </SettingsCard>
    )
  }
  return <Dictionary vocabulary={vocabulary} variant={variant} />
}

interface Told {
  text: string
  isProblem?: boolean
}

function Dictionary({ vocabulary, variant }: { vocabulary: AccountVocabulary; variant?: 'own' }) {
  const { t } = useT(vocabularyWords)
  const [typed, setTyped] = useState('')
  const [told, setTold] = useState<Told>()
  const fileInput = useRef<HTMLInputElement>(null)
  const toldId = useId()
  const isLearned = (term: string) => isLearnedTerm(vocabulary, term)
  const terms = variant === 'own' ? vocabulary.terms.filter((term) => !isLearned(term)) : vocabulary.terms

  function tellProblem(text: string) {
    setTold({ text, isProblem: true })
  }

  /** Undefined when it could not be saved. */
  async function save<Outcome>(change: () => Promise<Outcome>): Promise<Outcome | undefined> {
    setTold(undefined)
    try {
      return await change()
    } catch (error) {
      console.warn('[vocabulary] not saved:', error)
      tellProblem(t('settingsDictSaveFailed'))
      return undefined
    }
  }

  /** The next word may have been typed while this one was being saved. */
  const clearSaved = () => setTyped((now) => (now === typed ? '' : now))

  async function addTerm(term: string) {
    const outcome = await save(() => addToAccountDictionary(term))
    if (outcome === 'added' || outcome === 'already') clearSaved()
    if (outcome === 'already') tellProblem(t('settingsVocabDuplicate', { term }))
    if (outcome === 'full') tellProblem(t('settingsVocabMax', { max: vocabulary.maxTerms }))
    if (outcome === 'tooLong') tellProblem(t('settingsVocabTooLong', { max: vocabulary.maxTermChars }))
  }

  async function addList(add: () => Promise<{ added: number; skipped: number }>) {
    const outcome = await save(add)
    if (!outcome) return false
    const { added, skipped } = outcome
    setTold({
      text: joinSentences(
        t('settingsDictAdded', { count: added }),
        skipped > 0 && t('settingsDictSkipped', { count: skipped }),
      ),
    })
    return true
  }

  const [submit, isAdding] = useBusyAction(async () => {
    const pieces = splitTermList(typed)
    const [term] = pieces
    if (pieces.length > 1) {
      if (await addList(() => addListToAccountDictionary(pieces))) clearSaved()
    } else if (term) await addTerm(term)
  })

  /** A field has only one line, and would run the lines of a list together. */
  function paste(event: ClipboardEvent) {
    const text = event.clipboardData.getData('text/plain')
    if (!/[\r\n]/.test(text.trim())) return
    event.preventDefault()
    void addList(() => addListToAccountDictionary(splitTermList(text)))
  }

  async function importFile({ target }: ChangeEvent<HTMLInputElement>) {
    const file = target.files?.[0]
    // Otherwise the same file could not be chosen twice in a row.
    target.value = ''
    if (!file) return
    const isCsv = /\.csv$/i.test(file.name) || file.type === 'text/csv'
    const bytes = await file.arrayBuffer().catch(() => null)
    if (bytes) await addList(() => addListToAccountDictionary(splitTermList(decodeTermFile(bytes), isCsv)))
    else tellProblem(t('settingsDictReadFailed'))
  }

  function remove(term: string) {
    return save(() => (isLearned(term) ? answerLearnedTerm(term, 'undo') : removeFromAccountDictionary(term)))
  }

  return (
    <SettingsCard
      title={t('settingsDictTitle')}
      note={t('settingsDictNote')}
      control={
        <div className="flex gap-1">
          <IconButton label={t('settingsDictImport')} onClick={() => fileInput.current?.click()}>
            <Upload />
          </IconButton>
          <IconButton
            label={t('settingsDictSaveAs')}
            disabled={terms.length === 0}
            onClick={() => downloadTerms(vocabulary.terms)}
          >
            <Download />
          </IconButton>
          <input ref={fileInput} type="file" hidden accept=".txt,.csv,text/plain,text/csv" onChange={importFile} />
        </div>
      }
    >
      <form
        className="flex gap-2"
        onSubmit={(event: FormEvent) => {
          event.preventDefault()
          void submit()
        }}
      >
        <Input
          dir="auto"
          aria-label={t('settingsDictField')}
          placeholder={t('settingsDictField')}
          aria-invalid={told?.isProblem}
          aria-describedby={toldId}
          value={typed}
          onPaste={paste}
          onChange={({ target }) => {
            setTyped(target.value)
            setTold(undefined)
          }}
        />
        <Button type="submit" loading={isAdding}>
          {t('settingsDictAdd')}
        </Button>
      </form>
      <p
        id={toldId}
        role="status"
        className={told?.isProblem ? 'text-bad text-small' : 'text-small text-tx2'}
        hidden={!told}
      >
        {told?.text}
      </p>
      <LeftoverTerms onAdd={() => addList(addLeftoverTerms)} />
      <TermChips
        // The newest first: whoever adds a word sees it arrive.
        terms={terms.toReversed()}
        isLearned={isLearned}
        onRemove={remove}
      />
    </SettingsCard>
  )
}

/** Words that this computer had before it followed the account, and that the account had no room for. */
function LeftoverTerms({ onAdd }: { onAdd(): Promise<unknown> }) {
  const { t } = useT(vocabularyWords)
  const { length: count } = useLeftoverTerms()
  const [add, isAdding] = useBusyAction(onAdd)
  if (count === 0) return null
  return (
    <NotificationBanner
      intent="info"
      title={t('settingsDictLeftover', { count })}
      body={t('settingsDictLeftoverForget')}
      action={{ label: t('settingsDictLeftoverAdd'), onClick: add, loading: isAdding }}
      onDismiss={() => void forgetLeftoverTerms()}
    />
  )
}
