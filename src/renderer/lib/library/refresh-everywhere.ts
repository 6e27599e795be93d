import { queryClient } from '@renderer/lib/query-client'
import { channelToOtherWindows } from '@renderer/lib/session/other-windows'
import type { Unsubscribe } from '@shared/events'
import type { InvalidateOptions, QueryKey } from '@tanstack/react-query'

interface Changed {
  keys: readonly QueryKey[]
  options?: InvalidateOptions
}

const otherWindows = channelToOtherWindows<Changed>('quorvel-changed-lists')

/** After a change in the account, of which the main process hears nothing: every window reads again what shows it. */
export function refreshEverywhere(keys: readonly QueryKey[], options?: InvalidateOptions): void {
  refreshHere({ keys, options })
  otherWindows.broadcast({ keys, options })
}

export function followRefreshes(): Unsubscribe {
  return otherWindows.listen(refreshHere)
}

function refreshHere({ keys, options }: Changed): void {
  for (const queryKey of keys) void queryClient.invalidateQueries({ queryKey }, options)
}
