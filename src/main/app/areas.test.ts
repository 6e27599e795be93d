import { expect, onTestFinished, test, vi } from 'vitest'
import { Areas } from './areas'

test('an area that fails takes only the areas that need it along', () => {
  const areas = new Areas()
  const failed: string[] = []
  const events: string[] = []
  areas.on('failed', (name) => failed.push(name))
  const startNamed = (name: string) => ({ name, afterStartUp: () => void events.push(`${name} resumes`) })
  const startUser = ({ used }: { used: ReturnType<typeof startNamed> }) => startNamed(`user of ${used.name}`)

  const broken = areas.start('broken', (): ReturnType<typeof startNamed> => {
    throw new Error('no engine')
  })
  const sound = areas.start('sound', () => startNamed('sound'))
  const second = areas.start('second', startUser, { used: broken })
  areas.start('third', startUser, { used: second })
  areas.start('fourth', startUser, { used: sound })

  expect([failed, events]).toEqual([['broken', 'second', 'third'], []])
  areas.runAfterStartUp()
  expect(events).toEqual(['sound resumes', 'user of sound resumes'])
})

test('stops are awaited in reverse, and those that throw or hang hold up the rest only for a limited time', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const areas = new Areas()
  const stopped: string[] = []
  areas.add('first', () => void stopped.push('first'))
  for (let count = 0; count < 6; count++) areas.add('hanging', () => new Promise(() => {}))
  areas.add('throwing', () => {
    throw new Error('stuck')
  })
  areas.add('quick', () => void stopped.push('quick'))
  areas.add('slow', async () => {
    await new Promise((resolve) => setTimeout(resolve, 1_000))
    stopped.push('slow')
  })

  const stopping = areas.stop()
  await vi.advanceTimersByTimeAsync(12_000)
  expect(stopped).toEqual(['slow', 'quick', 'first'])
  await stopping
})
