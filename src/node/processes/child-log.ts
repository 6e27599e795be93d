import type { Readable } from 'node:stream'
import { writeLog } from '@node/log'

const FORWARD_CAP_BYTES = 256 * 1024

/**
 * Forwards a child's output to our log, up to a cap for each stream, and drains the rest: the child never blocks on a
 * full pipe, and its flood never blocks us on ours.
 */
export function attachBoundedChildLogDrain(
  child: { stdout?: Readable | null; stderr?: Readable | null },
  tag: string,
  capBytes = FORWARD_CAP_BYTES,
): void {
  if (child.stdout) drain(child.stdout, capBytes, (line) => writeLog('info', `[${tag}] ${line}`))
  if (child.stderr) drain(child.stderr, capBytes, (line) => writeLog('error', `[${tag}:err] ${line}`))
}

function drain(stream: Readable, capBytes: number, forward: (line: string) => void): void {
  let forwarded = 0
  let dropped = 0
  let partialLine = ''

  stream.setEncoding('utf8')
  stream.on('data', (chunk: string) => {
    if (forwarded >= capBytes) {
      if (dropped === 0) {
        forward(`log forward cap (${capBytes} bytes) reached; further child output is drained but not forwarded.`)
      }
      dropped += Buffer.byteLength(chunk)
      return
    }
    forwarded += Buffer.byteLength(chunk)
    const lines = (partialLine + chunk).split(/\r?\n/)
    partialLine = lines.pop() ?? ''
    for (const line of lines) if (line) forward(line)
  })
  stream.on('end', () => {
    if (partialLine && forwarded < capBytes) forward(partialLine)
    if (dropped > 0) forward(`(${dropped} bytes of child output were drained without forwarding)`)
  })
  stream.on('error', () => {})
}
