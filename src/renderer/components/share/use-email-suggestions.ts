/*
 * Drives a suggestion list from the keyboard while the focus stays in the address field. Arrow
 * keys open the list and move a mark through it, Enter hands the marked address to `onPick`, and
 * Escape closes it. The caller must pass key events to `onKeyDown` and treat a false result as its
 * own key.
 */
import { isComposing } from '@renderer/lib/keys'
import type { ShareSuggestion } from '@shared/cloud/sharing'
import { type KeyboardEvent, useState } from 'react'

/** Whether the list under an address field is open, and what its keys do. `onPick` gets the address. */
export function useEmailSuggestions(suggestions: readonly ShareSuggestion[], onPick: (email: string) => void) {
  const [isWanted, setWanted] = useState(false)
  const [markedEmail, setMarkedEmail] = useState<string | null>(null)
  const isOpen = isWanted && suggestions.length > 0
  // The mark is kept as an address, so it follows its suggestion when the list changes and becomes
  // -1 when that suggestion is gone.
  const marked = isOpen ? suggestions.findIndex(({ email }) => email === markedEmail) : -1

  function setOpen(open: boolean) {
    setWanted(open)
    setMarkedEmail(null)
  }

  /** True when the key was for the list. */
  function onKeyDown(event: KeyboardEvent): boolean {
    if (isComposing(event.nativeEvent)) return false
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step && suggestions.length > 0) {
      // With three suggestions and no mark, Down gives (-1 + 1) % 3 = 0, the first. Up starts from
      // 0 instead, and `at(-1)` is the last.
      const from = marked === -1 && step === -1 ? 0 : marked
      setWanted(true)
      setMarkedEmail(suggestions.at((from + step) % suggestions.length)?.email ?? null)
    } else if (event.key === 'Enter' && marked !== -1) {
      onPick(suggestions[marked]?.email ?? '')
    } else if (event.key === 'Escape' && isOpen) {
      setOpen(false)
    } else {
      return false
    }
    event.preventDefault()
    return true
  }

  return { isOpen, marked, setOpen, onKeyDown }
}
