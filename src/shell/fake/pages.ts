/*
 * Plays the main process for pages in memory: it holds the handlers for their calls, the routes
 * that serve them and a record of printed documents. A page that was given the `handlers` map
 * looks channels up at each call, so a handler counts from `handle` until its returned function
 * runs.
 */
import type { Unsubscribe } from '@shared/events'
import type { PdfOptions, ShellPage, ShellPages } from '../api'
import type { FakeHandlers } from './page'

type RouteHandler = (request: Request) => Response | Promise<Response>

export class FakePages implements ShellPages {
  readonly handlers: FakeHandlers = new Map()
  readonly printed: { html: string; options: PdfOptions }[] = []
  launchValues: unknown
  answerPrint: () => Uint8Array | Promise<Uint8Array> = () => new TextEncoder().encode('%PDF-1.7')
  readonly #routes = new Map<string, RouteHandler>()

  /** Asks the page server as a page would. */
  async fetch(path: string, init?: RequestInit): Promise<Response> {
    // The first registered prefix that fits wins, not the longest: with `/a` added before `/a/b`,
    // a request for `/a/b/c` goes to `/a`.
    const handler = [...this.#routes].find(([prefix]) => path.startsWith(prefix))?.[1]
    return handler?.(new Request(new URL(path, 'http://app.localhost'), init)) ?? new Response(null, { status: 404 })
  }

  handle(channel: string, handler: (caller: ShellPage, ...args: unknown[]) => unknown): Unsubscribe {
    if (this.handlers.has(channel)) throw new Error(`${channel} is served already`)
    this.handlers.set(channel, handler)
    return () => void this.handlers.delete(channel)
  }

  setLaunchValues(values: unknown): void {
    this.launchValues = values
  }

  route(prefix: string, handler: RouteHandler): Unsubscribe {
    this.#routes.set(prefix, handler)
    return () => void this.#routes.delete(prefix)
  }

  async printToPdf(html: string, options: PdfOptions): Promise<Uint8Array> {
    // Recorded before the answer is asked for, so a print that fails is listed too.
    this.printed.push({ html, options })
    return this.answerPrint()
  }
}
