import { contract } from '@bridge/contract'
import { callOf, isOperation, type Namespace, type Operation } from '@bridge/operations'
import { NO_HANDLER } from '@shared/page-transport'
import { expect, test } from 'vitest'
import { createUnservedDesktop, launchValues } from './desktop'

test('without the shell every request is refused, and every listener can be removed', async () => {
  const refused: string[] = []
  async function check(entry: Operation | Namespace, side: unknown, path: string): Promise<void> {
    if (!isOperation(entry)) {
      for (const [name, child] of Object.entries(entry))
        await check(child, Reflect.get(Object(side), name), `${path}.${name}`)
    } else if (entry.kind === 'push') {
      const remove = (side as (listener: () => void) => unknown)(() => {})
      expect(remove, path).toBeTypeOf('function')
    } else if (callOf(entry)) {
      await expect((side as () => Promise<unknown>)(), path).rejects.toMatchObject({ code: NO_HANDLER })
      refused.push(path)
    }
  }
  const desktop = createUnservedDesktop()
  await check(contract, desktop, 'desktop')

  expect(refused).toContain('desktop.offline.hub.transcribeFile')
  expect(desktop.offline.hub.onJobUpdate).toBe(desktop.offline.hub.onJobUpdate)
  expect(desktop.platform).toBe(launchValues.platform)
  expect(desktop.diagnostics.crashReportsEnabledAtLaunch).toBe(true)
})
