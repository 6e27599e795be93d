/** What it costs to look for calls while there is none. On Linux; elsewhere the systems' own programs do the looking. */
import { spawn } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { MeetingDetector } from '@main/meeting/detection/detector'
import { POLL_INTERVAL_MS } from '@main/meeting/detection/service'
import type { Figure } from './figures'

const LOOKS = 200
/** A desktop on which much is open. */
const PROCESSES = 600

export default async function (): Promise<Figure[]> {
  const running = readdirSync('/proc').filter((entry) => /^\d/.test(entry)).length
  const others = Array.from({ length: Math.max(0, PROCESSES - running) }, () => spawn('sleep', ['600']))
  try {
    const before = process.cpuUsage()
    for (let look = 0; look < LOOKS; look++) {
      // A new one each time, since one alone looks only every ten seconds.
      await new MeetingDetector({ platform: 'linux', isPaused: () => false }).detectRunningMeetingApps()
    }
    const { user, system } = process.cpuUsage(before)
    const msPerLook = (user + system) / 1000 / LOOKS
    return [
      {
        name: 'looking for calls while there is none',
        value: (100 * msPerLook) / POLL_INTERVAL_MS,
        unit: '% of a core',
        atMost: 0.5,
        detail: `${msPerLook.toFixed(1)} ms for each look at ${PROCESSES} processes`,
      },
    ]
  } finally {
    for (const other of others) other.kill()
  }
}
