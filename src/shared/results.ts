export type IpcErrorCode =
  | 'NO_USER'
  | 'BAD_INPUT'
  | 'INVALID_INPUT'
  | 'NOT_FOUND'
  | 'BUSY'
  | 'OFFLINE'
  | 'QUERY_FAILED'
  | 'READ_FAILED'
  | 'WRITE_FAILED'
  | 'DB_NOT_AVAILABLE'

export interface IpcFailure<Code extends string = IpcErrorCode> {
  ok: false
  code: Code
  error: string
}

/** The reply of a main-process operation. An expected failure is a value; only a surprise rejects. */
export type IpcResult<Data = unknown, Code extends string = never> =
  ({ ok: true } & Data) | IpcFailure<IpcErrorCode | Code>

/** The reply of the operations that return `success`. */
export type IpcSuccessResult<Data = unknown, Failure = unknown> =
  ({ success: true } & Data) | ({ success: false; error: string } & Failure)

export function refusal<Code extends string>(code: Code, error: string): IpcFailure<Code> {
  return { ok: false, code, error }
}

export const NO_USER = refusal('NO_USER', 'No user signed in')
