import type { DevToolsSession } from '@node/browser/devtools'
import { SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'

const TRACE_TIMEOUT_MS = 10 * SECOND
const TRACE = { includedCategories: ['disabled-by-default-devtools.timeline'], excludedCategories: ['*'] }

/** The browser takes one trace at a time. */
let lastReading: Promise<unknown> = Promise.resolve()

/** The browser tells which process draws a page only at the head of a trace, so we take an empty one. */
export function readProcessId(session: DevToolsSession, frameId: string): Promise<number | null> {
  const reading = lastReading.then(async () => {
    let processId: number | null = null
    const stopCollecting = session.on('Tracing.dataCollected', ({ value }) => {
      const frames = value.flatMap((event) => event.args?.data?.frames ?? [])
      processId ??= frames.find(({ frame }) => frame === frameId)?.processId ?? null
    })
    await settlesWithin(trace(session), TRACE_TIMEOUT_MS)
    stopCollecting()
    return processId
  })
  lastReading = reading
  return reading
}

async function trace(session: DevToolsSession): Promise<void> {
  await session.send('Tracing.start', { traceConfig: TRACE })
  const complete = new Promise<void>((resolve) => session.once('Tracing.tracingComplete', () => resolve()))
  await session.send('Tracing.end')
  await complete
}
