/**
 * One wrapper for each shape of reply. Each turns a failure (invalid arguments, no signed-in user, an exception) into
 * a value of that shape. A handler without a wrapper rejects instead.
 */
import { AppError, errorMessage } from '@shared/errors'
import { type IpcErrorCode, NO_USER, refusal } from '@shared/results'
import { type Run, withFailureReply } from './serve'

/** What a handler returns for a reply: a success without its flag, or a failure as it stands. */
type Outcome<Reply, Flag extends string> = Reply extends { [Key in Flag]: true }
  ? keyof Reply extends Flag
    ? // biome-ignore lint/suspicious/noConfusingVoidType: a handler without data need not return anything
      void
    : Omit<Reply, Flag>
  : Reply

/** A plain value, which is `fallback` after any failure. */
export function valueOr<Args extends unknown[], Reply>(
  fallback: NoInfer<Reply>,
  run: Run<Args, NoInfer<Reply>>,
): Run<Args, Reply> {
  return withFailureReply(run, () => fallback)
}

/** An `IpcResult`. An `AppError` with the code `NOT_FOUND` keeps it. Unexpected errors get `failureCode`; without one they reject. */
export function okReply<Args extends unknown[], Reply extends { ok: boolean }>(
  run: Run<Args, NoInfer<Outcome<Reply, 'ok'>>>,
  failureCode?: IpcErrorCode,
): Run<Args, Reply> {
  return withFailureReply<Args, Reply>(
    async (caller, ...args) => ({ ok: true, ...(await run(caller, ...args)) }) as Reply,
    (error) => {
      const code = isRefusal(error) ? error.code : failureCode
      if (!code) throw error
      return refusal(code, errorMessage(error)) as unknown as Reply
    },
  )
}

/** An `IpcSuccessResult`. `describe` adds fields to a failure, or replaces its text. */
export function successReply<Args extends unknown[], Reply extends { success: boolean }>(
  run: Run<Args, NoInfer<Outcome<Reply, 'success'>>>,
  describe?: (error: unknown) => NoInfer<Partial<Extract<Reply, { success: false }>>>,
): Run<Args, Reply> {
  return withFailureReply<Args, Reply>(
    async (caller, ...args) => ({ success: true, ...(await run(caller, ...args)) }) as Reply,
    (error) => ({ success: false, error: errorMessage(error), ...describe?.(error) }) as unknown as Reply,
  )
}

export function isNoUser(error: unknown): boolean {
  return error instanceof AppError && error.code === NO_USER.code
}

function isRefusal(error: unknown): error is AppError {
  return isNoUser(error) || (error instanceof AppError && (error.code === 'BAD_INPUT' || error.code === 'NOT_FOUND'))
}
