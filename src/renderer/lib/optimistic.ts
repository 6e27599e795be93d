interface OptimisticWrite<Value, Result> {
  /** The one field as it shows now. */
  read(): Value
  show(value: Value): void
  value: Value
  save(): Promise<Result>
  /** Fetches the truth again after a failure. */
  reread?(): unknown
}

/**
 * Shows a change before it is saved. A failed save rejects, and takes the change back only while it still shows:
 * a later change of the same field is not undone by an earlier failure.
 */
export async function writeOptimistically<Value, Result>(write: OptimisticWrite<Value, Result>): Promise<Result> {
  const before = write.read()
  write.show(write.value)
  // A cache keeps a copy of a list.
  const shown = write.read()
  try {
    return await write.save()
  } catch (error) {
    if (Object.is(write.read(), shown)) write.show(before)
    write.reread?.()
    throw error
  }
}
