/*
 * Checks how serve() and the reply wrappers treat arguments, errors and a change of user. The same
 * work is offered on four channels, one for each shape of reply, and a test sends one value to
 * them all and compares the four outcomes in a fixed order: plain, value, ok, success.
 */
import { request } from '@bridge/operations'
import { forUser } from '@main/database/for-user'
import type { IpcResult, IpcSuccessResult } from '@shared/results'
import { ADA, BEN, openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, expectTypeOf, onTestFinished, test } from 'vitest'
import * as z from 'zod'
import { okReply, successReply, valueOr } from './replies'
import { type Handlers, serve } from './serve'
import { setCurrentUserId } from './session'

const row = z.object({ retries: z.number() })
type Row = z.infer<typeof row>

const shapes = {
  plain: request<(row: Row) => Row>('plain'),
  value: request<(row: Row) => Row | null>('value'),
  ok: request<(row: Row) => IpcResult<Row>>('ok'),
  success: request<(row: Row) => IpcSuccessResult<Row>>('success'),
}

/** Calls the same work in each shape of reply. */
function setUp(work: (row: Row) => Row | Promise<Row> = (row) => row) {
  const { page } = installFakeShell().openWindow()
  openTestDatabase()
  setCurrentUserId(ADA)
  onTestFinished(() => setCurrentUserId(null))
  const run = forUser<[Row], Row>((_db, _userId, row) => work(row))
  serve(shapes, {
    plain: { args: [row], run },
    value: { args: [row], run: valueOr(null, run) },
    ok: { args: [row], run: okReply(run, 'WRITE_FAILED') },
    success: { args: [row], run: successReply(run) },
  })
  return async (value: unknown) => {
    // The four calls start before any is awaited, so a test can still change the user while they
    // run.
    const replies = ['plain', 'value', 'ok', 'success'].map((channel) => page.call(channel, value))
    // Turns a rejection into a value, so that Promise.all does not stop at the first one and all
    // four can be compared.
    return Promise.all(replies.map((reply) => reply.catch(({ code, message }) => ({ rejected: code, message }))))
  }
}

/**
 * The plain channel rejects, the value channel gives its fallback null, and the success shape has
 * no place for a code. Null for the third argument means the rejection carries no code.
 */
const failures = (code: string, error: string, rejected: string | null = code) => [
  { rejected: rejected ?? undefined, message: error },
  null,
  { ok: false, code, error },
  { success: false, error },
]

test('a handler gets only the fields of its schema', async () => {
  const stored = { retries: 1 }
  // The extra user_id is gone from all four replies, so it did not reach the work.
  expect(await setUp()({ ...stored, user_id: BEN })).toEqual([
    stored,
    stored,
    { ok: true, ...stored },
    { success: true, ...stored },
  ])
})

test.each([
  [{ retries: 'many' }, 'Argument 1, field retries: Invalid input: expected number, received string'],
  [null, 'Argument 1: Invalid input: expected object, received null'],
])('%j is refused in the shape of each reply', async (value, error) => {
  expect(await setUp()(value)).toEqual(failures('BAD_INPUT', error))
})

test('an exception becomes the failure of each reply', async () => {
  const call = setUp(() => Promise.reject(new Error('disk full')))
  // The code comes from the second argument of okReply. The plain channel passes the error on
  // without one.
  expect(await call({ retries: 1 })).toEqual(failures('WRITE_FAILED', 'disk full', null))
})

test.each([null, BEN])('a reply is withheld when the user becomes %s during the work', async (nextUser) => {
  const call = setUp(async (row) => row)
  const replies = call({ retries: 1 })
  // Falls between the calls and their replies. Another user counts the same as none: the finished
  // row is not handed over.
  setCurrentUserId(nextUser)
  expect(await replies).toEqual(failures('NO_USER', 'No user signed in'))
})

// Checked by the type checker; at run time these lines compare nothing.
test('a call with arguments does not compile without a fitting schema for each', () => {
  type Plain = Handlers<typeof shapes>['plain']
  type Run = () => Row
  // A function may take fewer parameters than it is given, but the schema must still be listed,
  // and an empty, a string or an unknown schema does not fit.
  expectTypeOf<{ args: [typeof row]; run: Run }>().toExtend<Plain>()
  expectTypeOf<Run>().not.toExtend<Plain>()
  expectTypeOf<{ args: []; run: Run }>().not.toExtend<Plain>()
  expectTypeOf<{ args: [z.ZodString]; run: Run }>().not.toExtend<Plain>()
  expectTypeOf<{ args: [z.ZodUnknown]; run: Run }>().not.toExtend<Plain>()
})
