/** The main process's end of the bridge: validates the arguments of each call and runs its handler. */

import { type ArgsOf, type Call, callOf, type Namespace, type ReplyOf, type ServedName } from '@bridge/operations'
import { createLogger } from '@node/log'
import { AppError, errorCode } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import { NO_USER } from '@shared/results'
import type { ShellPage } from '@shell/api'
import type * as z from 'zod'
import { combineStops } from './lifecycle'
import { getShell } from './shell'

export type Run<Args extends unknown[], Reply> = (caller: ShellPage, ...args: Args) => Reply | Promise<Reply>

interface ValidatedRun<Args extends unknown[], Reply> {
  /** One schema for each argument, in order. */
  args: { [Index in keyof Args]-?: z.ZodType<Args[Index]> }
  run: Run<Args, Reply>
  /** The reply to invalid arguments, where it is not that of any other failure. */
  refuse?: (caller: ShellPage) => Reply
}

/** A union, not a conditional type: only so do the wrappers inside `run` infer their types from the contract. */
type Handler<Args extends unknown[], Reply> =
  ValidatedRun<Args, Reply> | (Args['length'] extends 0 ? Run<[], Reply> : never)

export type Handlers<Space> = { [Name in ServedName<Space>]: Handler<ArgsOf<Space[Name]>, ReplyOf<Space[Name]>> }

type AnyHandler = ValidatedRun<unknown[], unknown>

const log = createLogger('IPC')

const failureReplies = new WeakMap<object, (error: unknown) => unknown>()
const ZOD_MESSAGE = /^(Invalid \w+(:|$)|Too (big|small):|Unrecognized key)/

/**
 * Serves one namespace and returns the function that stops serving it. A missing handler, a call with arguments but
 * no schemas, and a schema of the wrong type do not compile. A request with invalid arguments fails with the code
 * `BAD_INPUT`; a one-way message is logged and dropped.
 */
export function serve<Space extends Namespace>(space: Space, handlers: NoInfer<Handlers<Space>>): Unsubscribe {
  const stops = Object.entries(space).flatMap(([name, entry]) => {
    const call = callOf(entry)
    const given = (handlers as unknown as Record<string, AnyHandler | AnyHandler['run'] | undefined>)[name]
    if (!call || !given) return []
    const handler = 'args' in given ? given : { args: [], run: given }
    return getShell().pages.handle(call.channel, (caller, ...values) => dispatch(call, handler, caller, values))
  })
  return combineStops(...stops)
}

/** For the wrappers of `replies.ts`: when the call fails, `toReply` makes a reply of the error, or throws it again. */
export function withFailureReply<Args extends unknown[], Reply>(
  run: Run<Args, NoInfer<Reply>>,
  toReply: (error: unknown) => NoInfer<Reply>,
): Run<Args, Reply> {
  const handler: Run<Args, Reply> = (caller, ...args) => run(caller, ...args)
  failureReplies.set(handler, toReply)
  return handler
}

/** Nothing is awaited before the handler starts, so the calls of one page keep their order. */
async function dispatch(
  { channel, kind }: Call,
  handler: AnyHandler,
  caller: ShellPage,
  values: unknown[],
): Promise<unknown> {
  const { run } = handler
  const toReply = failureReplies.get(run)
  try {
    const args = parseArguments(handler.args, values)
    if (Array.isArray(args)) return await run(caller, ...args)
    if (kind === 'request' && !handler.refuse) throw args
    log.warn(`${channel} refused: ${args.message}`)
    return handler.refuse?.(caller)
  } catch (error) {
    if (!toReply) throw error
    const reply = toReply(error)
    if (errorCode(error) !== NO_USER.code) log.error(`${channel} failed:`, error)
    return reply
  }
}

function parseArguments(schemas: z.ZodType[], values: unknown[]): unknown[] | AppError {
  const args: unknown[] = []
  for (const [index, schema] of schemas.entries()) {
    const result = schema.safeParse(values[index])
    if (!result.success) return new AppError('BAD_INPUT', describeIssue(index, result.error))
    args.push(result.data)
  }
  return args
}

/** A message that the schema sets is used as it stands; zod's own is preceded by the place of the wrong value. */
function describeIssue(index: number, { issues: [issue] }: z.ZodError): string {
  const { message = '', path = [] } = issue ?? {}
  if (!ZOD_MESSAGE.test(message)) return message
  const field = path.length > 0 ? `, field ${path.join('.')}` : ''
  return `Argument ${index + 1}${field}: ${message}`
}
