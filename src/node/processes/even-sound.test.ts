/*
 * Copies sound with ffmpeg and `COPY_EVENLY` after delaying its packets by a formula over the
 * packet number N, in milliseconds, then compares the steps between packets before and after the
 * copy.
 */
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { OPUS, recordWebm } from '@test/fixtures/recorded-webm'
import { inBursts, soundSteps } from '@test/fixtures/sound-timing'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { COPY_EVENLY } from './even-sound'

const sum = (steps: number[]) => steps.reduce((total, step) => total + step, 0)

/** The steps between the packets of 12 seconds of sound that came late by `delay`, as recorded and as copied. */
function copyDelayed(delay: string) {
  const folder = temporaryFolder()
  const [recorded, even] = [join(folder, 'recorded.webm'), join(folder, 'even.webm')]
  writeFileSync(recorded, inBursts(recordWebm(['sine=duration=12'], OPUS), delay))
  execFileSync('ffmpeg', ['-v', 'error', '-i', recorded, '-c', 'copy', ...COPY_EVENLY, even])
  return { recorded: soundSteps(recorded), even: soundSteps(even) }
}

test('sound that a pause has left a little late is in step again soon, without an audible jump', () => {
  const { recorded, even } = copyDelayed('60*gte(N\\,150)')
  // The steps add up to the time from first packet to last, so this difference shows how far the
  // end has shifted. Ignoring the delay would leave it about 60 off.
  expect(Math.abs(sum(even) - sum(recorded))).toBeLessThan(25)
  expect([Math.min(...even), Math.max(...even)]).toEqual([expect.toSatisfy((step) => step >= 19), 21])
})

// Packet 150 is 20*50 = 1000 ms late and packet 199 only 20, so all fifty arrive when packet 200
// is due. The last column counts the steps over 25 ms that must remain.
test.each([
  ['came all at once after a second', 'between(N\\,150\\,199)*20*(200-N)', 0],
  ['came all at once but for a short pause', 'between(N\\,150\\,199)*20*(200-N)+60*between(N\\,170\\,202)', 0],
  ['was lost for a second', '1000*gte(N\\,150)', 1],
])('sound that %s is in step afterwards', (_, delay, gaps) => {
  const { recorded, even } = copyDelayed(delay)
  expect(Math.abs(sum(even) - sum(recorded))).toBeLessThan(40)
  expect(even.filter((step) => step > 25)).toHaveLength(gaps)
})
