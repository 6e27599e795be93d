/**
 * What the person types before the notes are there to take it: from Start, or the global shortcut, until the page of the
 * meeting is drawn. On a busy computer that takes seconds. A field of its own has the focus meanwhile, so that no page that
 * comes or goes takes it away, and input methods work.
 */
import { getT } from '@renderer/lib/i18n'
import { focusPage, PAGE_ID } from '@renderer/lib/navigation/page-focus'
import { earlyNotesWords } from './words'

interface EarlyNotes {
  field: HTMLTextAreaElement
  /** What had the focus before. */
  opener: Element | null
  /** An input method is in the middle of a word. */
  isComposing: boolean
}

let early: EarlyNotes | null = null

/** Does nothing when they are being caught already. */
export function catchEarlyNotes(): void {
  if (early) return
  const field = document.createElement('textarea')
  const notes: EarlyNotes = { field, opener: document.activeElement, isComposing: false }
  early = notes
  field.className = 'early-notes'
  field.ariaLabel = getT(earlyNotesWords).t('notesPlaceholder')
  // The style sheet knows by it whether there is any text.
  field.placeholder = ' '
  field.dir = 'auto'
  field.addEventListener('compositionstart', () => {
    notes.isComposing = true
  })
  field.addEventListener('compositionend', () => {
    notes.isComposing = false
  })
  // Inside the page, or a change of page would move the focus to the new one.
  const page = document.getElementById(PAGE_ID) ?? document.body
  page.append(field)
  // An open dialog would take the focus back, and with it what is typed next.
  field.addEventListener('focusin', (event) => event.stopPropagation())
  if (notes.opener instanceof HTMLElement) notes.opener.blur()
  field.focus({ preventScroll: true })
}

export function readEarlyNotes(): string {
  return early?.field.value ?? ''
}

/** For what takes the place of the notes: returns their text, and gives the focus back. */
export function endEarlyNotes(): string {
  if (!early) return ''
  const { field, opener } = early
  const hadFocus = document.activeElement === field
  early = null
  field.remove()
  if (hadFocus && opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true })
  if (hadFocus && document.activeElement === document.body) focusPage()
  return field.value
}

/**
 * For the notes' editor: `take` gets the text once no word is half composed, and whether the person is still typing it.
 * Returns a function that leaves the text to the next editor.
 */
export function takeEarlyNotes(take: (text: string, hasFocus: boolean) => void): () => void {
  const notes = early
  if (!notes) return () => {}
  const { field } = notes

  function finish(): void {
    if (early !== notes) return
    early = null
    take(field.value, document.activeElement === field)
    field.remove()
  }

  if (!notes.isComposing) finish()
  else field.addEventListener('compositionend', finish, { once: true })
  return () => field.removeEventListener('compositionend', finish)
}
