/** For a control that takes the place of the one that was used, such as "Done" of "Edit". Give it as `ref`. */
export function takeLostFocus(next: { focus(): void } | null): void {
  if (document.activeElement === document.body) next?.focus()
}
