import { onSignOutCleanup } from './user-keys'

/** The same arguments get the same result again, so that a page opened anew need not work out 10,000 rows once more. */
export function keepLast<Args extends unknown[], Result>(work: (...args: Args) => Result): (...args: Args) => Result {
  let last: { args: Args; result: Result } | null = null
  onSignOutCleanup(() => {
    last = null
  })
  return (...args) => {
    if (!last || last.args.length !== args.length || last.args.some((arg, index) => arg !== args[index])) {
      last = { args, result: work(...args) }
    }
    return last.result
  }
}
