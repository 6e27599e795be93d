import { setTimeout as sleep } from 'node:timers/promises'
import type { Context, MiddlewareHandler, Next } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import type { ServiceEnv } from './router'

export type FaultEffect =
  /** That status, with an error body of the usual form unless one is given. */
  | { kind: 'status'; status: number; body?: unknown; headers?: Record<string, string> }
  /**
   * No reply until the fault is cleared; then the usual one. With `afterWork` the request has its effect at once, and
   * `onHang` is called after it. With `thenCut` the connection breaks instead, for a sender who has gone: the service would
   * otherwise take what is still in the socket, although nobody hears that it did.
   */
  | { kind: 'hang'; afterWork?: boolean; onHang?(): void; thenCut?: boolean }
  | { kind: 'slow'; ms: number }
  /**
   * The connection breaks; with `afterWork`, when the request has had its effect.
   * A browser silently repeats a request that broke on a reused connection, so give it more than one.
   */
  | { kind: 'cut'; afterWork?: boolean }
  /** The reply comes byte by byte, which cuts its letters. */
  | { kind: 'trickle' }
  /** Status 200 with a body that is not what was asked for. */
  | { kind: 'nonsense'; body?: string }

export type Fault = FaultEffect & {
  /** Text that the path and query contain, or a pattern that they match. Absent: every request. */
  path?: string | RegExp
  method?: string
  /** Lets this many requests pass first. */
  skip?: number
  /** For this many requests. Absent: until it is cleared. */
  times?: number
}

interface ArmedFault {
  fault: Fault
  toSkip: number
  remaining: number
  cleared: AbortController
}

/** Misbehaviour on command. No request can arm one: only who holds this object. */
export class Faults {
  readonly #armed = new Set<ArmedFault>()

  /** Returns the function that clears this fault. Of several that match a request, the oldest acts. */
  add(fault: Fault): () => void {
    const { skip: toSkip = 0, times: remaining = Number.POSITIVE_INFINITY } = fault
    const armed = { fault, toSkip, remaining, cleared: new AbortController() }
    this.#armed.add(armed)
    return () => this.#disarm(armed)
  }

  clear(): void {
    for (const armed of this.#armed) this.#disarm(armed)
  }

  readonly middleware: MiddlewareHandler<ServiceEnv> = (c, next) => {
    const isDue = (each: ArmedFault) => each.remaining > 0 && matches(each.fault, c) && each.toSkip-- <= 0
    const armed = [...this.#armed].find(isDue)
    if (!armed) return next()
    armed.remaining--
    return misbehave(armed, c, next)
  }

  #disarm(armed: ArmedFault): void {
    this.#armed.delete(armed)
    armed.cleared.abort()
  }
}

function matches({ method, path = '' }: Fault, c: Context<ServiceEnv>): boolean {
  if (method && method !== c.req.method) return false
  const target = c.env.incoming.url ?? ''
  return typeof path === 'string' ? target.includes(path) : path.test(target)
}

async function misbehave({ fault, cleared }: ArmedFault, c: Context<ServiceEnv>, next: Next) {
  const { socket } = c.env.incoming
  switch (fault.kind) {
    case 'status': {
      const body = fault.body ?? { error: 'The service failed on command', code: 'FAULT' }
      return c.json(body, fault.status as ContentfulStatusCode, fault.headers)
    }
    case 'nonsense':
      return c.body(fault.body ?? '<html>Sign in to use this network</html>', 200, {
        'Content-Type': 'application/json',
      })
    case 'cut':
      if (fault.afterWork) await next()
      socket.destroy()
      return c.body(null)
    case 'trickle':
      await next()
      c.res = new Response(c.res.body?.pipeThrough(byteByByte()), c.res)
      return c.res
    case 'hang':
    case 'slow':
      if (fault.kind === 'hang') {
        if (fault.afterWork) await next()
        fault.onHang?.()
      }
      await waitUnlessCleared(fault.kind === 'slow' ? fault.ms : FOR_EVER_MS, cleared.signal)
      if (fault.kind === 'hang' && fault.thenCut) socket.destroy()
      // Nobody waits for this reply any more; only the log of requests shows it.
      if (socket.destroyed) return c.finalized ? c.res : c.body(null, 503)
      if (!c.finalized) await next()
      return c.res
  }
}

function byteByByte(): TransformStream<Uint8Array, Uint8Array> {
  return new TransformStream({
    async transform(bytes, controller) {
      for (const byte of bytes) {
        controller.enqueue(Uint8Array.of(byte))
        await sleep()
      }
    },
  })
}

const FOR_EVER_MS = 2 ** 31 - 1

function waitUnlessCleared(ms: number, signal: AbortSignal): Promise<void> {
  return sleep(ms, undefined, { signal }).catch(() => undefined)
}
