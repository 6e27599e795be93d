/** The words in which a namespace of the bridge is declared, and the types that both sides derive from them. */
import type { Unsubscribe } from '@shared/events'
import type { LaunchValues } from '@shared/launch-values'

type AnyFunction = (...args: never[]) => unknown

/** Carries a declaration's types; never present at run time. */
declare const signature: unique symbol

export interface Call<Signature extends AnyFunction = AnyFunction> {
  readonly kind: 'request' | 'one-way'
  readonly channel: string
  readonly [signature]?: Signature
}

export type Request<Signature extends AnyFunction> = Call<Signature> & {
  readonly kind: 'request'
}

type OneWay<Signature extends AnyFunction> = Call<Signature> & {
  readonly kind: 'one-way'
}

/**
 * How a page removes a listener again.
 * - `disposer`: by the function it got back.
 * - `replace`: by the next listener, since a page has only one.
 * - `registry`: by the matching `off…` with the same callback.
 * - `additive`: together with all others, by a `removeListeners` function.
 * - `main-registered`: by the function it got back; the main process is told of both ends.
 */
type ListenerStyle = 'disposer' | 'replace' | 'registry' | 'additive' | 'main-registered'

export interface Push<Payload extends unknown[] = unknown[], Style extends ListenerStyle = ListenerStyle> {
  readonly kind: 'push'
  readonly channel: string
  readonly style: Style
  /** A second channel with the same meaning. */
  readonly alsoOn?: string
  /** The requests of the `main-registered` style. */
  readonly registration?: { subscribe: Call; unsubscribe: Call }
  readonly [signature]?: Payload
}

/** What a page-side function can use. */
export interface PageContext {
  launchValues: LaunchValues
  request(channel: string, ...args: unknown[]): Promise<unknown>
  nameFile(file: object): string
  takeFile(name: string): object | undefined
  listen<Payload extends unknown[]>(push: Push<Payload>, listener: (...payload: Payload) => void): Unsubscribe
  unlisten(push: Push, listener: AnyFunction): void
  unlistenAll(push: Push): void
  /** Clean-ups of this page that a later call asks for by a key. */
  keyed: Map<string, Unsubscribe>
}

/** A value or function that is made in the page. `calls` is what it sends, if anything. */
export interface Local<Value = unknown, Calls extends Call | undefined = Call | undefined> {
  readonly kind: 'local'
  readonly create: (page: PageContext) => Value
  readonly calls: Calls
}

export type Operation = Call | Push | Local

export interface Namespace {
  readonly [name: string]: Operation | Namespace
}

/** A request, declared by the signature of its handler: `request<(key: string) => boolean>('area:verb')`. */
export function request<Signature extends AnyFunction>(channel: string): Request<Signature> {
  return { kind: 'request', channel }
}

export function oneWay<Signature extends (...args: never[]) => void>(channel: string): OneWay<Signature> {
  return { kind: 'one-way', channel }
}

function pushOfStyle<Style extends ListenerStyle>(style: Style) {
  return <Payload extends unknown[] = [payload: unknown]>(
    channel: string,
    options?: Pick<Push, 'alsoOn' | 'registration'>,
  ): Push<Payload, Style> => ({ kind: 'push', channel, style, ...options })
}

/** What the main process pushes, declared by the arguments of its listener: `push.disposer<[route: string]>('area:event')`. */
export const push = {
  disposer: pushOfStyle('disposer'),
  replace: pushOfStyle('replace'),
  registry: pushOfStyle('registry'),
  additive: pushOfStyle('additive'),
  mainRegistered: pushOfStyle('main-registered'),
}

export function local<Value>(create: (page: PageContext) => Value): Local<Value, undefined> {
  return { kind: 'local', create, calls: undefined }
}

/** A page-side function in front of a call whose arguments travel in another form. */
export function adapted<Calls extends Call, Value>(
  calls: Calls,
  create: (call: PageSide<Calls>, page: PageContext) => Value,
): Local<Value, Calls> {
  const call = (page: PageContext) => ((...args: unknown[]) => page.request(calls.channel, ...args)) as PageSide<Calls>
  return { kind: 'local', create: (page) => create(call(page), page), calls }
}

/** The `off…` of a registry push. */
export function removeListener<Payload extends unknown[]>(of: Push<Payload, 'registry'>) {
  return local((page) => (listener: (...payload: Payload) => void) => page.unlisten(of, listener))
}

/** Removes all of the page's listeners of these pushes. */
export function removeListeners(...of: Push[]) {
  return local((page) => () => {
    for (const each of of) page.unlistenAll(each)
  })
}

export function isOperation(entry: Operation | Namespace): entry is Operation {
  return typeof entry.kind === 'string'
}

/** What a page sees of an operation or a namespace. */
export type PageSide<Entry> =
  Entry extends Request<infer Signature>
    ? (...args: Parameters<Signature>) => Promise<ReturnType<Signature>>
    : Entry extends OneWay<infer Signature>
      ? (...args: Parameters<Signature>) => void
      : Entry extends Push<infer Payload, infer Style>
        ? (listener: (...payload: Payload) => void) => Style extends 'disposer' | 'main-registered' ? Unsubscribe : void
        : Entry extends Local<infer Value>
          ? Value
          : { readonly [Name in keyof Entry]: PageSide<Entry[Name]> }

/** The call behind an entry, if there is one. */
export type CallOf<Entry> = Entry extends Call ? Entry : Entry extends Local<unknown, infer Calls> ? Calls : undefined

export type ArgsOf<Entry> = CallOf<Entry> extends Call<infer Signature> ? Parameters<Signature> : never

export type ReplyOf<Entry> = CallOf<Entry> extends Call<infer Signature> ? ReturnType<Signature> : never

/** The names in a namespace that the main process must serve. */
export type ServedName<Space> = {
  [Name in keyof Space]: CallOf<Space[Name]> extends Call ? Name : never
}[keyof Space]

export function callOf(entry: Operation | Namespace): Call | undefined {
  if (!isOperation(entry) || entry.kind === 'push') return undefined
  return entry.kind === 'local' ? entry.calls : entry
}
