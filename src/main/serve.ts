import { callOf, type Handlers, type Namespace } from '@bridge/operations'
import type { ShellPage } from '@shell/api'
import { getShell } from './shell'

type UntypedHandler = (caller: ShellPage, ...args: unknown[]) => unknown

/**
 * Serves one namespace of the bridge; a missing or mistyped handler does not compile. Types are gone at
 * run time, so a handler still checks every argument that becomes a path, a program or a query.
 */
export function serve<Space extends Namespace>(space: Space, handlers: NoInfer<Handlers<Space, ShellPage>>): void {
  for (const [name, entry] of Object.entries(space)) {
    const call = callOf(entry)
    const handler = (handlers as unknown as Record<string, UntypedHandler | undefined>)[name]
    if (call && handler) getShell().pages.handle(call.channel, handler)
  }
}
