/** The forms that open in a person's panel. Each closes once its change was made. */

import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { cn } from '@renderer/components/ui/cn'
import { ENTRY_CLASSES } from '@renderer/components/ui/floating'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { commonWords, useT } from '@renderer/lib/i18n'
import { isEnter, isEscape } from '@renderer/lib/keys'
import { matchesQuery } from '@renderer/lib/people/model'
import { usePeopleList } from '@renderer/lib/people/queries'
import type { PersonCompany, PersonDetail, PersonRef, PersonSummary } from '@shared/cloud/people'
import { collapseSpaces } from '@shared/summary/answer-text'
import { foldWords } from '@shared/text/fold'
import { type ReactNode, useId, useState } from 'react'
import { MergeTranscriptsOption } from './BulkMergeDialog'
import type { PeopleActions } from './use-people-actions'
import { peopleWords } from './words'

/**
 * Further matches are cut without a notice; typing more narrows the list until they come up.
 */
const OPTIONS_SHOWN = 6

/**
 * The caller owns the value and the rule for submitting; the form owns the field, the keys, the
 * busy state and the closing.
 */
interface PanelFormProps {
  label: string
  value: string
  type?: 'text' | 'email'
  submitLabel: string
  canSubmit: boolean
  error?: string | null
  onChange(value: string): void
  /** Resolves with whether the change was made. */
  onSubmit(): Promise<boolean>
  /** Enter, while nothing can be submitted yet. */
  onEnter?(): void
  onClose(): void
  /** Between the field and the buttons. */
  children?: ReactNode
}

/**
 * The common frame of the panel's forms: one field, optional content under it, then cancel and
 * submit. The field takes focus when the form opens and selects its text, so typing replaces the
 * old value.
 */
export function PanelForm(props: PanelFormProps) {
  const {
    label,
    value,
    type = 'text',
    submitLabel,
    canSubmit,
    error,
    onChange,
    onSubmit,
    onEnter,
    onClose,
    children,
  } = props
  const { t } = useT(commonWords)
  const id = useId()
  // Closes only when onSubmit resolves with true. After a failure the form stays open and the
  // typed text is kept.
  const [submit, isBusy] = useBusyAction(async () => {
    if (await onSubmit()) onClose()
  })
  return (
    <form
      className="flex flex-col gap-2.5"
      noValidate
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would load a page.
        event.preventDefault()
        // Tested here as well as on the button, so that no other way of submitting gets past it.
        if (canSubmit) void submit()
      }}
      onKeyDown={(event) => {
        // Listens on the form and not on the field, so Escape also closes it from the buttons or
        // the content in between.
        if (isEscape(event.nativeEvent)) {
          event.preventDefault()
          onClose()
        }
      }}
    >
      <Label htmlFor={id}>{label}</Label>
      <Input
        id={id}
        autoFocus
        autoComplete="off"
        type={type}
        value={value}
        dir="auto"
        aria-invalid={Boolean(error)}
        aria-describedby={error ? `${id}-error` : undefined}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={(event) => {
          // When submitting is possible, Enter is left to the browser, which submits the form.
          // Otherwise the default is stopped and the caller may use the key, as the merge form
          // does to pick a sole match.
          if (canSubmit || !isEnter(event.nativeEvent)) return
          event.preventDefault()
          onEnter?.()
        }}
      />
      {error && (
        <p id={`${id}-error`} role="alert" className="text-bad text-small">
          {error}
        </p>
      )}
      {children}
      <div className="flex justify-end gap-2">
        <Button variant="ghost" size="sm" onClick={onClose}>
          {t('cancel')}
        </Button>
        <Button type="submit" size="sm" loading={isBusy} disabled={!canSubmit}>
          {submitLabel}
        </Button>
      </div>
    </form>
  )
}

/**
 * Any record with a key and a name will do, and onPick gets back the full record, not just its
 * key.
 */
interface PickListProps<Option extends PersonRef> {
  options: readonly Option[]
  noteOf?(option: Option): ReactNode
  onPick(option: Option): unknown
}

/** What may be meant, under the field. */
export function PickList<Option extends PersonRef>({ options, noteOf, onPick }: PickListProps<Option>) {
  // The async wrapper takes on a promise returned by onPick, so the options stay disabled until a
  // save started by a pick has finished.
  const [pick, isBusy] = useBusyAction(async (option: Option) => onPick(option))
  if (options.length === 0) return null
  return (
    <ul className="-mx-2">
      {options.slice(0, OPTIONS_SHOWN).map((option) => (
        <li key={option.key}>
          <button
            type="button"
            disabled={isBusy}
            onClick={() => void pick(option)}
            className={cn(ENTRY_CLASSES, 'w-full text-start hover:bg-hover')}
          >
            <bdi className="min-w-0 flex-1 truncate">{option.name}</bdi>
            {noteOf && <span className="shrink-0 text-small text-tx3">{noteOf(option)}</span>}
          </button>
        </li>
      ))}
    </ul>
  )
}

interface PersonFormProps {
  person: PersonDetail
  actions: PeopleActions
  onClose(): void
}

/**
 * Folding serves only to test that the name has something left in it; what is saved is the typed
 * name with its spaces collapsed. Past transcripts are changed only if the box is ticked, and it
 * starts unticked.
 */
export function RenameForm({ person, actions, onClose }: PersonFormProps) {
  const { t } = useT(peopleWords)
  const id = useId()
  const [name, setName] = useState(person.name)
  const [isInTranscripts, setInTranscripts] = useState(false)
  return (
    <PanelForm
      label={t('renameLabel')}
      value={name}
      submitLabel={t('save')}
      canSubmit={foldWords(name) !== ''}
      onChange={setName}
      onSubmit={() => actions.doRename(person, collapseSpaces(name), isInTranscripts)}
      onClose={onClose}
    >
      <div className="flex items-start gap-2.5">
        <Checkbox id={id} checked={isInTranscripts} onCheckedChange={(checked) => setInTranscripts(checked === true)} />
        <Label htmlFor={id} className="font-text">
          {t('renameAlso')}
        </Label>
      </div>
    </PanelForm>
  )
}

/**
 * One field covers three outcomes: an emptied field sends null and takes the company away, a typed
 * name is sent as a name, and a picked company is sent by its key.
 */
export function CompanyForm({ person, companies, actions, onClose }: PersonFormProps & { companies: PersonCompany[] }) {
  const { t } = useT(peopleWords)
  const [typed, setTyped] = useState(person.company?.name ?? '')
  const name = collapseSpaces(typed)
  // An unchanged name searches for nothing, so opening the form offers the other companies instead
  // of an empty list.
  const query = name === person.company?.name ? '' : foldWords(name)
  // The current company is left out, as picking it would change nothing. Both sides are folded
  // before they are compared.
  const options = companies.filter(
    (company) => company.key !== person.company?.key && foldWords(company.name).includes(query),
  )
  // A pick saves right away without the save button, so it also has to close the form on success.
  async function pick({ key }: PersonCompany) {
    if (await actions.doSetCompany(person.key, { key })) onClose()
  }
  return (
    <PanelForm
      label={t('companyLabel', { name: person.name })}
      value={typed}
      submitLabel={t(name === '' ? 'companyNone' : 'save')}
      canSubmit={name === '' || foldWords(name) !== ''}
      onChange={setTyped}
      onSubmit={() => actions.doSetCompany(person.key, name === '' ? null : { name })}
      onClose={onClose}
    >
      <PickList options={options} onPick={pick} />
    </PanelForm>
  )
}

/** Another entry of the list that is this person too. */
export function MergeForm({ person, actions, onClose }: PersonFormProps) {
  // Merging takes two steps: choose somebody, then submit. The chosen entry goes into the person
  // whose panel is open, and that person's name is the one on the button. The text for "nobody"
  // waits until the list is fully loaded, since a match may still arrive.
  const { t } = useT(peopleWords)
  // The page may show one company, and has only as many rows as somebody has scrolled to.
  const list = usePeopleList('recent', { view: person.hidden ? 'hidden' : 'active', loadAll: true })
  const [typed, setTyped] = useState('')
  // The entry itself, not the typed text, decides what is merged, so two people with the same name
  // cannot be mixed up.
  const [picked, setPicked] = useState<PersonRef | null>(null)
  const [isInTranscripts, setInTranscripts] = useState(false)
  // Nobody can be merged with themselves, so the open person is taken out before the match.
  const options = list.people.filter((other) => other.key !== person.key && matchesQuery(other, typed))
  function pick(option: PersonSummary) {
    setPicked(option)
    setTyped(option.name)
  }
  return (
    <PanelForm
      label={t('mergeLabel', { name: person.name })}
      value={typed}
      submitLabel={t('mergeInto', { name: person.name })}
      canSubmit={picked !== null}
      onChange={(value) => {
        // Changing the text drops the choice, which disables submitting and brings the options
        // back. Otherwise the field could show one name while another person was merged.
        setTyped(value)
        setPicked(null)
      }}
      onSubmit={async () => picked !== null && actions.doMerge(picked, person, { alsoInTranscripts: isInTranscripts })}
      onEnter={() => {
        // Enter picks only when a single match is left; with none or several it does nothing. It
        // never merges by itself: a second Enter submits.
        const [only, ...others] = options
        if (only && others.length === 0) pick(only)
      }}
      onClose={onClose}
    >
      {picked ? (
        <MergeTranscriptsOption name={person.name} isTicked={isInTranscripts} onChange={setInTranscripts} />
      ) : (
        <PickList
          options={options}
          noteOf={({ recordingCount }) => t('meetings', { count: recordingCount })}
          onPick={pick}
        />
      )}
      {!picked && options.length === 0 && (list.error || !(list.isLoading || list.hasMore)) && (
        <p className="text-small text-tx2">{t(list.error ? 'failed' : 'mergeNobody')}</p>
      )}
    </PanelForm>
  )
}
