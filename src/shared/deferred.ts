/**
 * Hands out a promise together with the function that fulfils it, so that other code can settle it
 * later.
 */
export interface Deferred<Value> {
  promise: Promise<Value>
  resolve(value: Value): void
}

export function deferred<Value = void>(): Deferred<Value> {
  let resolve: (value: Value) => void
  const promise = new Promise<Value>((resolvePromise) => {
    resolve = resolvePromise
  })
  return { promise, resolve: (value) => resolve(value) }
}
