/*
 * Checks who ends up owning a graph that was opened ahead of a recording: the start that takes it,
 * or nobody, in which case it has to be closed. The opener is passed in, so fake graphs stand for
 * the devices and can be counted.
 */
import { FakeCaptureGraph } from '@test/pages/fake-capture-graph'
import { expect, test, vi } from 'vitest'
import { openCaptureAhead, takeCaptureGraph } from './open-ahead'

function fakeDevices() {
  const graphs: FakeCaptureGraph[] = []
  const open = vi.fn(async () => {
    const graph = new FakeCaptureGraph()
    graphs.push(graph)
    return graph
  })
  return { open, graphs }
}

test.each([
  { title: 'a start takes over what opens for it', take: { source: 'both' }, opened: 1 },
  { title: 'a start with another source opens its own', take: { source: 'microphone' }, opened: 2 },
  { title: 'so does one with another microphone', take: { source: 'both', micDeviceId: 'usb' }, opened: 2 },
  { title: 'a start that comes to nothing leaves no device open', take: null, opened: 1 },
] as const)('$title', async ({ take, opened }) => {
  const { open, graphs } = fakeDevices()
  const release = openCaptureAhead({ source: 'both' }, open)
  const taken = take && (await takeCaptureGraph(take, open))
  // Does nothing to a graph that was taken, since taking it clears the shared slot. With no take
  // it abandons the opening.
  release()
  // Counts graphs that are in use or closed, so one left open and unowned keeps this below
  // `opened`. Closing happens later, hence the poll.
  await expect.poll(() => graphs.filter((graph) => graph === taken || graph.isClosed).length).toBe(opened)
  expect(graphs.map((graph) => graph === taken && graph.isClosed)).toEqual(Array(opened).fill(false))
})

test('a start that is stopped gives up the devices that open for it', async () => {
  const open = vi.fn(({ signal }: { signal?: AbortSignal }) => {
    return new Promise<FakeCaptureGraph>((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
  })
  const start = new AbortController()
  openCaptureAhead({ source: 'both' }, open)
  const taking = takeCaptureGraph({ source: 'both', signal: start.signal }, open)
  // The opener is called only after the chosen microphone is looked up. Aborting earlier would
  // leave its listener waiting for an event that has passed.
  await expect.poll(() => open.mock.calls.length).toBe(1)
  start.abort(new Error('Stopped'))
  await expect(taking).rejects.toThrow('Stopped')
})
