/** Makes a change of colours at once. Controls fade theirs, and would for a moment be unreadable on the new background. */
export function withoutTransitions(change: () => void): void {
  const root = document.documentElement
  root.dataset.changingLook = ''
  change()
  // Gives every control its new colours before transitions are allowed again.
  root.getBoundingClientRect()
  delete root.dataset.changingLook
}
