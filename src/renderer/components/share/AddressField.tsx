import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { filterShareSuggestions, useShareSuggestions } from '@renderer/lib/sharing/suggestions'
import { X } from 'lucide-react'
import { type KeyboardEvent, useId, useRef } from 'react'
import { EmailSuggestionList } from './EmailSuggestionList'
import type { Addresses } from './use-addresses'
import { useEmailSuggestions } from './use-email-suggestions'
import { shareWords } from './words'

/** Collects addresses. A space, a comma or Enter ends one. */
export function AddressField({ addresses, disabled }: { addresses: Addresses; disabled: boolean }) {
  const { t } = useT(shareWords)
  const id = useId()
  const input = useRef<HTMLInputElement>(null)
  const { chips, typed, error } = addresses
  const suggestions = filterShareSuggestions(useShareSuggestions(true), typed, chips)
  const list = useEmailSuggestions(suggestions, add)

  function add(email: string) {
    addresses.add(email)
    list.setOpen(false)
  }

  function onKeyDown(event: KeyboardEvent) {
    if (list.onKeyDown(event) || event.nativeEvent.isComposing) return
    if (['Enter', ',', ' '].includes(event.key)) {
      event.preventDefault()
      if (typed.trim()) add(typed)
    } else if (event.key === 'Backspace' && !typed && chips.length > 0) {
      addresses.remove(chips.at(-1) ?? '')
    }
  }

  return (
    <div className="relative min-w-0 flex-1">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the box is the field's own; a press on its edge goes to the input */}
      <div
        onMouseDown={(event) => {
          if (event.target !== event.currentTarget) return
          event.preventDefault()
          input.current?.focus()
        }}
        className={cn(
          'flex max-h-32 min-h-9 flex-wrap items-center gap-1 overflow-y-auto rounded-control bg-card px-1.5 py-1 inset-ring inset-ring-line2',
          'has-[input:focus]:inset-ring-[1.5px] has-[input:focus]:inset-ring-acctx has-[input:focus]:ring-3 has-[input:focus]:ring-accbg',
          error && 'inset-ring-[1.5px] inset-ring-bad',
        )}
      >
        {chips.map((email) => (
          <span
            key={email}
            className="inline-flex h-6.5 min-w-0 items-center gap-0.5 rounded-chip bg-fill ps-2 text-small"
          >
            <bdi className="truncate">{email}</bdi>
            <button
              type="button"
              aria-label={t('shareModalRemoveAddress', { email })}
              disabled={disabled}
              onClick={() => {
                addresses.remove(email)
                input.current?.focus()
              }}
              className="grid size-6 place-items-center rounded-chip text-tx3 hover:text-tx"
            >
              <X className="size-3.5" />
            </button>
          </span>
        ))}
        <input
          ref={input}
          type="text"
          inputMode="email"
          role="combobox"
          aria-label={t('shareModalEmails')}
          aria-expanded={list.isOpen}
          aria-controls={id}
          aria-autocomplete="list"
          aria-activedescendant={list.marked === -1 ? undefined : `${id}-${list.marked}`}
          aria-invalid={error !== null}
          aria-errormessage={`${id}-error`}
          autoComplete="off"
          spellCheck={false}
          disabled={disabled}
          placeholder={chips.length === 0 ? t('shareModalEmailsPlaceholder') : undefined}
          value={typed}
          onChange={(event) => {
            addresses.type(event.target.value)
            list.setOpen(true)
          }}
          onBlur={() => list.setOpen(false)}
          onKeyDown={onKeyDown}
          className="h-6.5 min-w-32 flex-1 bg-transparent px-1.5 text-ui outline-none placeholder:text-tx3"
        />
      </div>
      {list.isOpen && <EmailSuggestionList id={id} suggestions={suggestions} marked={list.marked} onPick={add} />}
      <p id={`${id}-error`} role="alert" className="mt-1.5 text-bad text-small empty:mt-0">
        {error}
      </p>
    </div>
  )
}
