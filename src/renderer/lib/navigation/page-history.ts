import { parsePath } from 'react-router'

type NavigationAction = 'PUSH' | 'REPLACE' | 'POP'

export type NavHistory = ReturnType<typeof createNavHistory>

/** The pages visited, by the router's history index. The browser does not tell whether there is a way back or on. */
export function createNavHistory() {
  /** Null for a page that was left before it was shown. */
  const paths = new Map<number, string | null>()
  let current = -1
  let last = -1

  return {
    record(at: number, path: string, action: NavigationAction): void {
      if (!Number.isInteger(at) || at < 0) return
      const isNew = action === 'PUSH' || (action === 'REPLACE' && at > current)
      if (isNew) {
        for (const index of paths.keys()) if (index > at) paths.delete(index)
        if (current >= 0) for (let skipped = current + 1; skipped < at; skipped++) paths.set(skipped, null)
      }
      last = isNew ? at : Math.max(last, at)
      paths.set(at, path)
      current = at
    },
    canGoBack: (at = current) => at > 0 && paths.has(at - 1),
    canGoForward: (at = current) => at >= 0 && at < last && paths.has(at + 1),
    nextIndex: () => current + 1,
    entryAt: (at: number) => paths.get(at) ?? null,
    reset(): void {
      paths.clear()
      current = -1
      last = -1
    },
  }
}

export const pageHistory = createNavHistory()

/** The router numbers its entries in the history's state. */
export function routerIndex(): number {
  return window.history.state?.idx ?? -1
}

/**
 * Whether the person is on the way to another page. The router keeps this one until that has loaded, and whatever happens
 * here meanwhile must not lead elsewhere.
 */
export function isLeavingPage(shownPathname: string): boolean {
  const { pathname = shownPathname } = parsePath(location.hash.slice(1))
  return pathname !== shownPathname
}

/** The page before this one, as far as this run of the application knows. */
export function previousAddress(): string | null {
  return pageHistory.entryAt(routerIndex() - 1)
}
