import { deferred } from '@shared/deferred'
import { expect, test } from 'vitest'
import type { CaptureAnswer } from '../injected/protocol'
import type { X11Window } from '../x11/window'
import { CaptureGrants } from './grants'
import type { SystemWindows } from './sources'

test("a film begins when nothing of the browser's own is left in its picture", async () => {
  const grants = new CaptureGrants(
    () => null,
    () => expect.unreachable(),
  )
  const x11 = { id: 5, freezePicture: async () => () => {} } as unknown as X11Window
  const delays: unknown[] = []
  for (const id of ['window:5:0', 'window:6:0', 'screen:0:0']) {
    const source = { id, name: '', displayId: null }
    await grants.grant(source, { x11, hasFocus: async () => true }, async (_, { delayMs = 0 }: CaptureAnswer = {}) => {
      delays.push(delayMs)
      return true
    })
  }
  const some = expect.toSatisfy((delay) => delay > 0)
  expect(delays).toEqual([some, 0, some])
})

test('a window keeps its mark until a busy browser has found it, while the page is shown again', async () => {
  const steps: string[] = []
  const shown = deferred()
  const desktop = { markForCapture: async () => async () => steps.push('unmarked') } as unknown as SystemWindows
  const grants = new CaptureGrants(
    () => desktop,
    () => expect.unreachable(),
  )
  const x11 = { id: 5, freezePicture: async () => shown.resolve } as unknown as X11Window
  await grants.grant({ id: 'window:6:0', name: '', displayId: null }, { x11, hasFocus: async () => true }, async () => {
    await shown.promise
    steps.push('captured')
    return true
  })
  expect(steps).toEqual(['captured', 'unmarked'])
})
