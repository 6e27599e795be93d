/*
 * Shows a small field in which a speaker gets a name, either typed or picked from the people
 * offered below it. What is typed goes through `type`, which also tells the parent. Enter, the
 * check button and a picked person all meet in `save`, while Escape, the cross and a successful
 * save end in `close`. `state` guards that path: while it is 'saving', further saves are ignored
 * and the offered people cannot be clicked. A failed save leaves the form open with a message.
 */
import { IconButton } from '@renderer/components/ui/IconButton'
import { Input } from '@renderer/components/ui/Input'
import { commonWords, useT } from '@renderer/lib/i18n'
import { isEnter, isEscape } from '@renderer/lib/keys'
import { type Invited, meetingOptions, type NamedInvited } from '@renderer/lib/people/model'
import { Check, X } from 'lucide-react'
import { useId, useState } from 'react'
import { textWords } from './words'

interface RenameSpeakerFormProps {
  name?: string
  /** What the field starts with, if that is not `name`. */
  draft?: string
  /** Of the field. */
  label?: string
  placeholder?: string
  /** Offered while a name is typed. */
  people?: readonly Invited[]
  /** Resolves with false when the name was not saved: the typed name then stays. The address is that of a picked person. */
  onSave(name: string, email?: string | null): Promise<boolean | undefined>
  /** What stands in the field, when that changes. */
  onType?(text: string): void
  /** Without it the field stays where it is, and does not take the focus. */
  onClose?(): void
}

export function RenameSpeakerForm({
  name = '',
  draft = name,
  label,
  placeholder,
  people = [],
  onSave,
  onType,
  onClose,
}: RenameSpeakerFormProps) {
  const { t } = useT(textWords)
  const common = useT(commonWords)
  // `draft` counts only at the first render; a later change of the prop does not reach the field.
  const [typed, setTyped] = useState(draft)
  // Typing does not clear 'failed': the message stays until the next save sets 'saving'.
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle')

  function type(text: string) {
    setTyped(text)
    onType?.(text)
  }

  // Goes back to `name`, not to `draft`, and tells the parent through `type`. That matters where
  // there is no `onClose`, because the field then stays on the page.
  function close() {
    type(name)
    onClose?.()
  }

  // Without an argument it saves the typed text with no address; a picked person brings both. The
  // name is trimmed, so ' Ann ' is saved as 'Ann', and a blank one closes the form without calling
  // `onSave`.
  async function save(person: Invited = { name: typed, email: null }) {
    const chosen = person.name?.trim()
    if (state === 'saving') return
    if (!chosen) return close()
    setTyped(chosen)
    setState('saving')
    // A rejected promise counts as false. Only false means failure: undefined, which `onSave` may
    // also resolve with, closes the form like true.
    const isSaved = await onSave(chosen, person.email).catch(() => false)
    setState(isSaved === false ? 'failed' : 'idle')
    if (isSaved !== false) close()
  }

  return (
    <div className="my-1 flex flex-wrap items-center gap-1">
      <Input
        autoFocus={Boolean(onClose)}
        value={typed}
        aria-label={label ?? t('readerSpeakerName')}
        placeholder={placeholder}
        aria-invalid={state === 'failed'}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => type(target.value)}
        onKeyDown={(event) => {
          if (isEnter(event.nativeEvent)) void save()
          if (isEscape(event.nativeEvent)) close()
          // Keeps typing from key handlers further up, such as `moveBetweenParagraphs` on the
          // element around the transcript rows.
          event.stopPropagation()
        }}
        className="w-32 max-w-56 flex-1"
      />
      {(onClose || typed) && (
        <>
          <IconButton size="sm" label={t('readerSaveName')} loading={state === 'saving'} onClick={() => void save()}>
            <Check />
          </IconButton>
          <IconButton size="sm" label={common.t('cancel')} onClick={close}>
            <X />
          </IconButton>
        </>
      )}
      {(onClose || typed.trim()) && (
        <OptionsList
          options={meetingOptions(people, typed, name || null)}
          disabled={state === 'saving'}
          onPick={(person) => void save(person)}
        />
      )}
      {state === 'failed' && (
        <p role="alert" className="text-bad text-small">
          {t('readerRenameFailed')}
        </p>
      )}
    </div>
  )
}

interface OptionsListProps {
  options: readonly NamedInvited[]
  disabled: boolean
  onPick(person: NamedInvited): void
}

function OptionsList({ options, disabled, onPick }: OptionsListProps) {
  const { t } = useT(textWords)
  const id = useId()
  // Returns only after both hooks have run, since React needs the same hooks in the same order at
  // each render.
  if (options.length === 0) return null
  return (
    <div data-speaker-options className="basis-full">
      <p id={id} className="mt-1 text-note text-tx3">
        {t('v2ReaderSpeakerInMeeting')}
      </p>
      <ul aria-labelledby={id} className="-mx-2">
        {options.map((person) => (
          <li key={`${person.name} ${person.email}`}>
            <button
              type="button"
              disabled={disabled}
              aria-label={t('v2ReaderNameSpeakerAs', { name: person.name, email: person.email ?? '' }).trim()}
              // The field keeps the focus.
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => onPick(person)}
              className="block w-full rounded-control px-2 py-1 text-start hover:bg-hover disabled:opacity-50"
            >
              <bdi className="block truncate">{person.name}</bdi>
              {person.email && <bdi className="block truncate text-note text-tx3">{person.email}</bdi>}
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}
