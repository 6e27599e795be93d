/** The start screen and the page of the meeting each have a field for the title. */
import { isFocusUnplaced } from '@renderer/lib/navigation/page-focus'
import { useStartScreenStore } from './start-screen-store'

let shown: HTMLInputElement | null = null
/** Where the person is typing, while one field takes the place of the other. */
let cursor: number | null = null

/** The `ref` of both. Whoever is typing in the one goes on in the other. */
export function titleFieldRef(field: HTMLInputElement): () => void {
  shown = field
  if (cursor !== null) {
    field.focus({ preventScroll: true })
    field.setSelectionRange(cursor, cursor)
  }
  return () => {
    shown = null
    if (document.activeElement !== field) return
    cursor = field.selectionStart
    queueMicrotask(() => {
      cursor = null
    })
  }
}

/** For what was typed before the start screen was there. */
export function typeIntoStartTitle(text: string): void {
  if (text.trim()) {
    // There may be a title already, of the meeting that the calendar has now.
    useStartScreenStore.setState(({ title }) => ({ title: `${title} ${text}`.replace(/\s+/g, ' ').trimStart() }))
  }
  // One that comes later takes the focus itself.
  if (isFocusUnplaced()) shown?.focus({ preventScroll: true })
}

/** The start screen gives its title the focus. Where nobody types there, the notes of the meeting may have it. */
export function leaveEmptyTitle(): void {
  if (shown?.value === '' && document.activeElement === shown) shown.blur()
}
