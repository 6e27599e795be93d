let quitting = false

/** True once the quit can no longer be cancelled: windows then close for good, and nothing new starts. */
export function isQuitting(): boolean {
  return quitting
}

export function setQuitting(value: boolean): void {
  quitting = value
}
