import { isOnStandIn } from '@renderer/lib/navigation/page-focus'

/** For a control that takes the place of the one that was used, such as "Done" of "Edit". Give it as `ref`. */
export function takeLostFocus(next: { focus(): void } | null): void {
  // A dialog has the focus itself once the control that had it is gone.
  if (isFocusLost() || document.activeElement?.matches('[role=dialog], [role=alertdialog]')) next?.focus()
}

/** What held the focus is gone or hidden, and the person has not moved on to something else. */
export function isFocusLost(): boolean {
  const held = document.activeElement
  // From what was hidden the browser takes the focus only later, on a busy computer several frames later.
  return held === document.body || held?.checkVisibility() === false || isOnStandIn()
}

/** For the `onCloseAutoFocus` of whatever floats: whoever moves on while it fades out keeps the focus. */
export function returnLostFocus(onCloseAutoFocus?: (event: Event) => void): (event: Event) => void {
  return (event) => {
    onCloseAutoFocus?.(event)
    if (!isFocusLost()) event.preventDefault()
  }
}
